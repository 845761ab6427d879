/*
 * Serves the three CLI channels: the guide text, account reads and order reconciliations. The last
 * two wait for the backend port, check the page's request, send it under a time limit and compare
 * the account in the answer with the one asked for. They differ in how they report trouble: a read
 * names the cause, whereas a reconciliation without a readable answer is called unconfirmed,
 * because it may have taken effect.
 */
import { join } from 'node:path'
import type { ApiEnvelope } from '@/common/envelope'
import type {
  LiveCliAccount,
  LiveCliPage,
  LiveCliQuery,
  LiveCliReconcileRequest,
  LiveCliReconciliationList,
} from '@/common/live-cli'
import { portOpens } from '../backend/port-access'
import type { Host } from '../host'
import { underWay } from './backend-commands'
import type { BridgeHandlers } from './handlers'
import { buildLiveCliGuide } from './live-cli-guide'
import { buildCliPageUrl, checkReconcileRequest } from './live-cli-requests'

const READ_LIMIT_MS = 8000
const RECONCILE_LIMIT_MS = 15_000
const UNREACHABLE = '无法连接本地交易服务，请确认实盘客户端已启动'
const UNCONFIRMED = '核验服务响应未确认，请刷新核验列表；重试会沿用原请求编号'
/** Identifies the requests to the backend as those of a person using the account pages. */
const ACTOR = { accept: 'application/json', 'X-Velko-Actor': 'HUMAN', 'X-Velko-Actor-Id': 'DESKTOP_ACCOUNT_VIEW' }

/** Reads and reconciliations of accounts that are traded through the CLI. */
export function liveCliHandlers(host: Host) {
  const { shell, settings, state } = host
  const origin = `http://127.0.0.1:${settings.ports.backend}`
  const resources = shell.app.resourcesPath

  // Turns a port that doesn't open into an error before any request is sent, so a reconciliation
  // stopped here is reported as unreachable and not as unconfirmed.
  async function ensurePortOpens(): Promise<void> {
    if (!(await portOpens(host, READ_LIMIT_MS))) throw new Error(UNREACHABLE)
  }

  // The promise given to underWay includes the wait for the port, not just the request itself.
  return {
    'live-cli:guide': () =>
      buildLiveCliGuide({
        platform: shell.platform,
        executable: shell.app.executablePath,
        cliDirectory: state.devMode ? join(resources, '..', 'cli') : join(resources, 'cli'),
        siteOrigin: settings.siteOrigin,
        cliPackage: settings.liveCliPackage,
      }),
    'live-cli:read': (_caller, query) => ensurePortOpens().then(() => readLiveCliPage(query, origin)),
    'live-cli:reconcile': (_caller, request) =>
      underWay(
        state,
        ensurePortOpens().then(() => reconcileLiveCliOrders(request, origin)),
      ),
  } satisfies BridgeHandlers
}

export async function readLiveCliPage(query: LiveCliQuery, origin: string): Promise<LiveCliPage> {
  const url = buildCliPageUrl(query, origin)
  const response = await requestJson(url, { headers: ACTOR }, READ_LIMIT_MS).catch((error) => {
    // AbortSignal.timeout rejects with an error named TimeoutError; other failures of fetch count
    // as unreachable.
    const late = error instanceof Error && error.name === 'TimeoutError'
    throw new Error(late ? '本地服务响应超时，请稍后刷新' : UNREACHABLE)
  })
  if (!response.body) throw new Error('本地服务返回格式异常，请稍后刷新')
  return dataOf<LiveCliPage>(response, query.realAccountId, 'CLI 账户数据暂不可用')
}

export async function reconcileLiveCliOrders(
  request: LiveCliReconcileRequest,
  origin: string,
): Promise<LiveCliReconciliationList | { account: LiveCliAccount }> {
  const { path, realAccountId, body } = checkReconcileRequest(request)
  // Only a decision has a body, so a list request becomes a GET and a resolve request a POST.
  const response = await requestJson(
    origin + path,
    {
      method: body ? 'POST' : 'GET',
      headers: { ...ACTOR, 'Content-Type': 'application/json' },
      body: body && JSON.stringify(body),
    },
    RECONCILE_LIMIT_MS,
  ).catch(() => {
    throw new Error(UNCONFIRMED)
  })
  // After an unreadable response the order's state is as unknown as after none.
  if (!response.body) throw new Error(UNCONFIRMED)
  // A readable refusal is a definite answer, so here the backend's message reaches the user.
  return dataOf(response, realAccountId, '历史订单核验失败')
}

interface BackendResponse {
  ok: boolean
  /** Undefined when the body is not a JSON object. */
  body: ApiEnvelope<{ account?: { realAccountId?: unknown } }> | undefined
}

async function requestJson(url: string, init: RequestInit, limitMs: number): Promise<BackendResponse> {
  // A redirect rejects instead of being followed. The time limit also covers reading the body, not
  // only the wait for the headers.
  const response = await fetch(url, { ...init, redirect: 'error', signal: AbortSignal.timeout(limitMs) })
  const text = await response.text()
  return { ok: response.ok, body: parseObject(text) }
}

function parseObject(text: string): BackendResponse['body'] {
  try {
    const value = JSON.parse(text)
    // JSON.parse also accepts null and bare values such as 3; they count as unreadable.
    return typeof value === 'object' && value !== null ? value : undefined
  } catch {
    return undefined
  }
}

function dataOf<Data>({ ok, body }: BackendResponse, realAccountId: number, failure: string): Data {
  // An empty message falls back to the general one, which is why this uses || and not ??.
  if (!ok || body?.code !== 0) throw new Error(body?.message || failure)
  // The id may come as '7' or 7. A missing account gives NaN, which equals nothing, and null gives
  // 0, which is below the smallest accepted id.
  if (Number(body.data?.account?.realAccountId) !== realAccountId) throw new Error('返回账号不一致，已停止展示')
  return body.data as Data
}
