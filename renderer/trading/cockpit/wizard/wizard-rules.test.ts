import { expect, test } from 'vitest'
import { readAllocationOptions } from '@/renderer/trading/api/real-account'
import { placeMenu } from '../controls/picker-menu'
import { wizardOption } from '../strategies/strategy-options'
import { allocationHint, CLI_NOTICE, createRequest, fieldProblem, formProblem, type WizardForm } from './wizard-rules'

const account = (fields: object) =>
  readAllocationOptions([{ id: 3, remainingAllocatableCapital: 1234.5, ...fields }])[0]
const VALID: WizardForm = {
  account: account({ allocationSnapshotAvailable: true }),
  name: ' 黑色趋势 ',
  capital: '1000',
  kind: 'workflow',
  option: wizardOption({ id: 'w1', strategyId: 's1', strategyVersionId: ' v1 ', name: '双均线', productId: '8' }),
  tradeMode: 'signal_only',
  isLoading: false,
  loadFailure: '',
}

test('the checks apply in order: mending one shows the next', () => {
  const form: WizardForm = { ...VALID, account: undefined, option: undefined, name: ' ', capital: '' }
  const steps: [Partial<WizardForm>, string | undefined][] = [
    [{ isLoading: true, loadFailure: '读不到' }, '选项正在加载，请稍候'],
    [{ isLoading: false }, '读不到'],
    [{ loadFailure: '' }, '请选择期货账号'],
    [{ account: account({ accountMode: 'DIRECT_CLI' }) }, CLI_NOTICE],
    [{ account: account({ allocationUnavailableReason: '没有资金镜像' }) }, '请输入资金单元名称'],
    [{ name: '甲' }, '请选择策略'],
    [{ option: wizardOption({ name: '乙', available: false }) }, '所选策略暂不支持'],
    [{ option: wizardOption({ name: '乙' }) }, '请输入分配资金'],
    [{ capital: '-1' }, '分配资金不能小于 0'],
    [{ capital: '1235' }, '暂未获取到账号资金，请到账户管理连接柜台，待资金同步完成后重试。'],
    [{ account: VALID.account }, '分配资金不能超过可填资金 1,234.50 元'],
    [{ account: account({}), capital: '0' }, '所选策略缺少工作流 ID，无法创建'],
    [{ kind: 'dialogue' }, '所选投研对话策略缺少版本 ID，无法创建'],
    [{ option: VALID.option }, undefined],
  ]
  expect(steps.map(([change]) => formProblem(Object.assign(form, change)))).toEqual(steps.map(([, text]) => text))
})

test('the hint offers no more than can be allocated', () => {
  const nearly1235 = account({ allocationSnapshotAvailable: true, remainingAllocatableCapital: 1234.996 })
  expect(allocationHint(nearly1235)).toContain('0～1,234.99 ')
})

test.each([
  [{ name: '', capital: '' }, 'name'],
  [{ capital: '10.5' }, 'capital'],
  [{ name: '  ' }, undefined],
])('the field at fault in %o', (change, field) => {
  expect(fieldProblem({ ...VALID, ...change })?.field).toBe(field)
})

test('the request binds the chosen kind, and trades for real only when asked', () => {
  const common = { modifyUser: '7', realAccountId: 3, assetUnitName: '黑色趋势', allocatedCapital: 1000 }
  expect(createRequest(VALID, '7')).toMatchObject({
    ...common,
    tradeMode: 'PAPER_TRADING',
    riskAcknowledged: false,
    workflowId: 'w1',
    productId: 8,
  })
  expect(createRequest({ ...VALID, kind: 'dialogue', tradeMode: 'auto_approved' }, '7')).toEqual({
    ...common,
    allocationMode: 'FIXED',
    dailyLossLimit: 0.03,
    marginRatioLimit: 0.6,
    tradeMode: 'REAL_TRADING',
    riskAcknowledged: true,
    strategySource: 'RESEARCH_CHAT',
    sourceVersionId: 'v1',
    sourceStrategyId: 's1',
  })
})

test.each([
  [100, { upward: false, maxHeight: 220 }],
  [300, { upward: true, maxHeight: 220 }],
  [200, { upward: false, maxHeight: 212 }],
])('the menu of a picker at %i in a form of 500', (top, placement) => {
  expect(placeMenu({ top, bottom: top + 40 }, { top: 0, bottom: 500 }, 400, 30)).toEqual(placement)
})
