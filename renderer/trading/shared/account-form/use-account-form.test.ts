/*
 * Drives the form's state directly, without rendering it: the rules of single fields, what
 * choosing a broker fills in, what is sent, and how a stored account is matched to the list. Every
 * test starts from a fresh form with the same three brokers. Its account fields are already valid,
 * so the result of validateForm depends on the broker alone.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { OTHER_BROKER, buildAccountPayload, fieldProblem, useAccountForm, type AccountField } from './use-account-form'
import type { Broker } from '@/renderer/trading/api/futures-records'

const line = (id: number, isDefault: boolean) => ({
  id,
  isp: 'telecom',
  siteLabel: '上海',
  isDefault,
  tradeFront: `tcp://10.0.0.${id}:41205`,
  marketFront: `tcp://10.0.0.${id}:41213`,
})
/**
 * One broker has its default line in second place, one has lines but no default, and one has no
 * lines and an empty AppID.
 */
const brokers: Broker[] = [
  {
    brokerCode: 'EAST',
    companyName: '东港期货',
    brokerId: '6090',
    defaultProductInfo: 'simnow_client_test',
    servers: [line(1, false), line(2, true)],
  },
  { brokerCode: 'NORTH', companyName: '北山期货', brokerId: '7010', servers: [line(3, false), line(4, false)] },
  { brokerCode: 'EMPTY', companyName: '临海期货', brokerId: '5110', defaultProductInfo: '', servers: [] },
]

let form: ReturnType<typeof useAccountForm>
beforeEach(() => {
  form = useAccountForm()
  form.brokers.value = brokers
  Object.assign(form.fields, { accountId: '88120037', password: 'secret', accountName: '主力' })
})

// An empty string means no problem. '账号a' breaks the digit rule as well, so its row also fixes
// which message comes first. The scheme may be in capitals, but needs something after it.
test.each<[AccountField, string, string]>([
  ['accountId', '  ', '请输入交易账号'],
  ['accountId', '8812a', '账号只能是数字'],
  ['accountId', '账号a', '不能输入中文'],
  ['accountName', '主力', ''],
  ['password', '密码', '不能输入中文'],
  ['tradeServerUrl', 'TCP://10.0.0.1:41205', ''],
  ['tradeServerUrl', 'tcp://', '地址必须以 tcp://、http:// 或 https:// 开头'],
  ['marketServerUrl', '10.0.0.1:41213', '地址必须以 tcp://、http:// 或 https:// 开头'],
])('%s %j: %j', (field, value, problem) => {
  Object.assign(form.fields, { [field]: value })
  expect(fieldProblem(form.fields, field)).toBe(problem)
})

describe('choosing a broker', () => {
  // The default line wins over the first (2, not 1), the first stands in when none is the default
  // (3), and without lines there is none. An absent or empty AppID of the broker leaves the typed
  // one alone.
  test.each([
    ['EAST', 2, 'simnow_client_test'],
    ['NORTH', 3, 'typed before'],
    ['EMPTY', null, 'typed before'],
  ])('%s selects line %s and the AppID %j', (code, serverId, productInfo) => {
    Object.assign(form.fields, { productInfo: 'typed before', authCode: 'old' })
    form.selectBroker(code)
    const { brokerId } = brokers.find(({ brokerCode }) => brokerCode === code)!
    const tradeServerUrl = serverId ? `tcp://10.0.0.${serverId}:41205` : ''
    expect(form.fields).toMatchObject({ brokerId, serverId, tradeServerUrl, productInfo, authCode: '' })
    // A broker without lines leaves the addresses empty, so the form is not valid. The other two
    // pass with an empty authCode, which a listed broker does not need.
    expect(form.validateForm()).toBe(serverId !== null)
  })

  test('choosing an unlisted broker resets the broker fields', () => {
    form.selectBroker('EAST')
    form.selectBroker(OTHER_BROKER)
    expect(form.fields).toMatchObject({ brokerId: '', companyName: '', tradeServerUrl: '', marketServerUrl: '' })
    expect(form.fields).toMatchObject({ serverId: null, productInfo: 'vko_corvane_1.0' })
    expect(form.validateForm()).toBe(false)
    // Going back must fill in again all that the unlisted choice emptied.
    form.selectBroker('EAST')
    expect(form.validateForm()).toBe(true)
  })
})

test('listed and unlisted brokers send different fields', () => {
  form.selectBroker('EAST')
  const listed = buildAccountPayload(form.fields)
  expect(listed).toMatchObject({ brokerCode: 'EAST', serverId: 2, companyName: '东港期货' })
  // The key itself must be absent, not just empty.
  expect(listed).not.toHaveProperty('authCode')

  form.selectBroker(OTHER_BROKER)
  form.fields.authCode = 'code'
  const other = buildAccountPayload(form.fields)
  expect(other).toMatchObject({ authCode: 'code' })
  expect(other).not.toHaveProperty('brokerCode')
  expect(other).not.toHaveProperty('serverId')
})

// The second row keeps the stored addresses although no line has them. In the third the addresses
// are those of a listed line, but the broker ID matches none, and the ID decides.
test.each([
  ['a listed broker and line', { brokerId: '6090', ...fronts(1) }, 'EAST', 1],
  ['a listed broker, unknown line', { brokerId: '6090', ...fronts(9) }, 'EAST', null],
  ['an unlisted broker', { brokerId: '1', ...fronts(1) }, OTHER_BROKER, null],
])('a stored account of %s', (_case, detail, brokerCode, serverId) => {
  // Unlike selectBroker, filling keeps the authCode. The missing name becomes empty instead of
  // keeping the one from beforeEach.
  form.fill({ accountId: '1', authCode: 'kept', ...detail })
  expect(form.fields).toMatchObject({ ...detail, brokerCode, serverId, authCode: 'kept', accountName: '' })
})

/**
 * The table above calls this while the module loads, which works because function declarations are
 * hoisted. The constant line is not, and must stay above that table.
 */
function fronts(id: number) {
  return { tradeServerUrl: line(id, false).tradeFront, marketServerUrl: line(id, false).marketFront }
}
