/*
 * Holds the state of a trading account form, checks it and turns it into the payload for the API.
 * Edits land in the shared reactive `fields`, and the chosen broker code decides which further
 * fields are required, reset or sent. `brokers` starts empty and is filled from outside;
 * `selectBroker` and `fill` look brokers up in it, so it has to be loaded before they are called.
 * Messages are kept per field in `problems`, and `validateForm` judges the form by that record.
 */
import { computed, reactive, ref } from 'vue'
import type { AccountDetail, Broker, BrokerServer, FutureAccountPayload } from '@/renderer/trading/api/futures-records'

/** The option "其他": an unlisted broker, whose details the user types. */
export const OTHER_BROKER = '__OTHER__'
export const APP_IDS = ['vko_corvane_1.0', 'simnow_client_test']

const emptyFields = () => ({
  accountId: '',
  password: '',
  accountName: '',
  companyName: '',
  productInfo: APP_IDS[0],
  brokerCode: '',
  serverId: null as number | null,
  brokerId: '',
  tradeServerUrl: '',
  marketServerUrl: '',
  authCode: '',
})

export type AccountFields = ReturnType<typeof emptyFields>
export type AccountField = keyof AccountFields

const OTHER_FIELDS = ['companyName', 'brokerId', 'tradeServerUrl', 'marketServerUrl', 'authCode'] as const

/**
 * Typed over every field, so a field added to `emptyFields` doesn't compile without a message
 * here.
 */
const REQUIRED: Record<AccountField, string> = {
  accountId: '请输入交易账号',
  password: '请输入交易密码',
  accountName: '请输入账号名称',
  productInfo: '请选择AppID',
  brokerCode: '请选择期货公司',
  serverId: '请选择接入线路',
  companyName: '请输入期货公司名称',
  brokerId: '请输入BrokerID',
  tradeServerUrl: '请输入交易地址',
  marketServerUrl: '请输入行情地址',
  authCode: '请输入认证码',
}

/** The validation message of a field; empty when it is valid. */
export function fieldProblem(fields: AccountFields, field: AccountField): string {
  // A `serverId` of null becomes an empty text and counts as missing, as does a text of nothing
  // but spaces.
  const text = String(fields[field] ?? '').trim()
  if (!text) return REQUIRED[field]
  const mayBeChinese = ['accountName', 'companyName', 'productInfo', 'brokerCode'].includes(field)
  if (!mayBeChinese && /[\u4e00-\u9fa5]/.test(text)) return '不能输入中文'
  if (field === 'accountId' && !/^\d+$/.test(text)) return '账号只能是数字'
  if ((field === 'tradeServerUrl' || field === 'marketServerUrl') && !/^(tcp|https?):\/\/./i.test(text)) {
    return '地址必须以 tcp://、http:// 或 https:// 开头'
  }
  return ''
}

/** A listed broker is sent as its code and access line, an unlisted one with its authentication code. */
export function buildAccountPayload(fields: AccountFields): FutureAccountPayload {
  const { accountId, password, accountName, companyName, productInfo, brokerCode, serverId, authCode } = fields
  const { brokerId, tradeServerUrl, marketServerUrl } = fields
  const account = { accountId, password, accountName, companyName, productInfo }
  const access = { brokerId, tradeServerUrl, marketServerUrl }
  if (brokerCode === OTHER_BROKER) return { ...account, ...access, authCode }
  // Spreading false adds nothing, so without a line the key `serverId` is absent rather than null.
  return { ...account, brokerCode, ...(serverId !== null && { serverId }), ...access }
}

/** The fields of the account dialog, their validation, and the values that depend on the chosen broker. */
export function useAccountForm() {
  const fields = reactive(emptyFields())
  const problems = reactive<Partial<Record<AccountField, string>>>({})
  const brokers = ref<Broker[]>([])
  const isOther = computed(() => fields.brokerCode === OTHER_BROKER)
  const broker = computed(() => brokers.value.find(({ brokerCode }) => brokerCode === fields.brokerCode))

  /** Called when the field is left, too. To strip spaces earlier would break into what an input method writes. */
  function validateField(field: AccountField) {
    if (field === 'accountId') fields.accountId = fields.accountId.replace(/\s/g, '')
    problems[field] = fieldProblem(fields, field)
  }

  function clearProblems(...cleared: AccountField[]) {
    for (const field of cleared) problems[field] = ''
  }

  function validateForm(): boolean {
    // An unlisted broker needs the typed details, a listed one only its access line.
    const [required, unused] = isOther.value
      ? [OTHER_FIELDS, ['serverId'] as const]
      : [['serverId'] as const, OTHER_FIELDS]
    const always = ['accountId', 'password', 'accountName', 'productInfo', 'brokerCode'] as const
    for (const field of [...always, ...required]) validateField(field)
    // A message left over from the other kind of broker would make the result false for a field
    // that no longer counts.
    clearProblems(...unused)
    return Object.values(problems).every((problem) => !problem)
  }

  // Without a line, the id becomes null and both addresses are emptied.
  function applyAccessLine(line: BrokerServer | undefined) {
    fields.serverId = line?.id ?? null
    fields.tradeServerUrl = line?.tradeFront ?? ''
    fields.marketServerUrl = line?.marketFront ?? ''
  }

  function selectBroker(code: string) {
    // Has to come first: `broker` and `isOther` are computed from it and read below.
    fields.brokerCode = code
    clearProblems('brokerCode', 'serverId', ...OTHER_FIELDS)
    const { companyName = '', brokerId = '', defaultProductInfo, servers = [] } = broker.value ?? {}
    Object.assign(fields, { companyName, brokerId, authCode: '' })
    // The default line, else the first; a broker without lines clears the line.
    applyAccessLine(servers.find(({ isDefault }) => isDefault) ?? servers[0])
    const appId = isOther.value ? APP_IDS[0] : defaultProductInfo
    // Without a default the present AppID stays, along with its message.
    if (!appId) return
    fields.productInfo = appId
    clearProblems('productInfo')
  }

  function selectAccessLine(id: string) {
    applyAccessLine(broker.value?.servers.find((line) => line.id === Number(id)))
    clearProblems('serverId')
  }

  /** Fills the form from a stored account, matching its broker by BrokerID and its line by front addresses. */
  function fill(detail: AccountDetail) {
    for (const field of ['accountId', 'password', 'accountName', ...OTHER_FIELDS] as const) {
      fields[field] = detail[field] ?? ''
    }
    fields.productInfo = detail.productInfo || APP_IDS[0]
    // Reads the `brokerId` copied above. While `brokers` is still empty nothing matches, and the
    // account is taken for one of an unlisted broker.
    const listed = brokers.value.find(({ brokerId }) => brokerId === fields.brokerId)
    const line = listed?.servers.find(
      ({ tradeFront, marketFront }) => tradeFront === fields.tradeServerUrl && marketFront === fields.marketServerUrl,
    )
    fields.brokerCode = listed?.brokerCode ?? OTHER_BROKER
    // The stored addresses stay even if no line has them; `validateForm` then asks for a line if
    // the broker is listed.
    fields.serverId = line?.id ?? null
  }

  return {
    fields,
    problems,
    brokers,
    isOther,
    broker,
    validateField,
    validateForm,
    selectBroker,
    selectAccessLine,
    fill,
  }
}
