import { expect, test } from 'vitest'
import { later, noResponse, ok, onPage, respond, toasts, writes } from '@/renderer/trading/testing/fake-backend'
import { useWizard } from './use-wizard'

test('a name that is edited while the unit is being created does not create a second one', async () => {
  respond('/allocationOptions', () => ok([{ id: 3, accountCode: '88120037', allocationSnapshotAvailable: true }]))
  respond('/workflows/list', () => ok([{ id: 'w1', name: '双均线' }]))
  respond('/withStrategy', () => new Promise(() => undefined))
  const wizard = onPage(() => useWizard({ preferredRealAccountId: 3, knownUnits: [], onCreated: () => undefined }))
  await later()
  wizard.chooseOption('w1')
  wizard.input.capital = '1000'
  for (const name of ['黑色', '黑色趋势']) {
    wizard.input.name = name
    void wizard.submit()
  }
  expect(wizard.problem.value).toBe('')
  expect(writes()).toMatchObject([[expect.anything(), { assetUnitName: '黑色' }]])
})

test('a unit of the same name for another account is created while the first one is in doubt', async () => {
  const accounts = [3, 4].map((id) => ({ id, accountCode: `8812003${id}`, allocationSnapshotAvailable: true }))
  respond('/allocationOptions', () => ok(accounts))
  respond('/workflows/list', () => ok([{ id: 'w1', name: '双均线' }]))
  respond('/withStrategy', noResponse)
  const wizard = onPage(() => useWizard({ preferredRealAccountId: 3, knownUnits: [], onCreated: () => undefined }))
  await later()
  wizard.chooseOption('w1')
  wizard.input.capital = '1000'
  void wizard.submit()
  await later(40_000)
  respond('/assetUnits', () => ok([{ assetUnitId: 9, assetUnitName: '双均线', realAccountId: 3 }]))
  respond('/withStrategy', () => ok(null))
  wizard.chooseAccount('4')
  await wizard.submit()
  expect(writes().map(([, sent]) => sent)).toMatchObject([{ realAccountId: 3 }, { realAccountId: 4 }])
  expect(toasts.at(-1)).toBe('success: 资金单元已创建')
})

test('a unit whose creation had no response is selected once the next press has found it', async () => {
  respond('/allocationOptions', () => ok([{ id: 3, accountCode: '88120037', allocationSnapshotAvailable: true }]))
  respond('/workflows/list', () => ok([{ id: 'w1', name: '双均线' }]))
  respond('/withStrategy', noResponse)
  const created: unknown[] = []
  const wizard = onPage(() =>
    useWizard({ preferredRealAccountId: 3, knownUnits: [], onCreated: (id) => void created.push(id) }),
  )
  await later()
  wizard.chooseOption('w1')
  Object.assign(wizard.input, { name: '跨期套利', capital: '1000' })
  void wizard.submit()
  await later(40_000)
  respond('/assetUnits', () => ok([{ assetUnitId: 9, assetUnitName: '跨期套利', realAccountId: 3 }]))
  await wizard.submit()
  expect({ created, sent: writes().length }).toEqual({ created: [9], sent: 1 })
})
