import { expect, test } from 'vitest'
import { later, ok, onPage, respond, writes } from '@/renderer/trading/testing/fake-backend'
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
