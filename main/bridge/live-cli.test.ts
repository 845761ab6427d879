/*
 * Tests the CLI account calls from the page's request to the returned data, and the guide text
 * with its shell commands. The global fetch is replaced by a stub in the request tests, so no
 * backend is needed and the exact address and body can be inspected. The guide test writes a small
 * launcher to a temporary folder and really runs the bash command, while the PowerShell command is
 * only parsed.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, describe, expect, test, vi } from 'vitest'
import type { LiveCliQuery, LiveCliReconcileRequest } from '@/common/live-cli'
import { parseAsPowerShell } from '../testing/powershell'
import { readLiveCliPage, reconcileLiveCliOrders } from './live-cli'
import { buildLiveCliGuide } from './live-cli-guide'
import { buildCliPageUrl } from './live-cli-requests'

const ORIGIN = 'http://127.0.0.1:1'
const positions = { realAccountId: 7, kind: 'positions' } as const
/**
 * A complete decision that passes each check; the refusal rows change one field of it. The spaces
 * around the evidence show that it is trimmed before sending.
 */
const decision = {
  realAccountId: 7,
  action: 'resolve',
  cliOrderId: 'CLI-1',
  finalStatus: 'FILLED',
  filledQuantity: 2,
  evidence: '  柜台回单显示已全部成交  ',
  revision: 'a'.repeat(64),
  clientRequestId: 'request-1',
  confirmed: true,
} as const

/**
 * The id is left untyped so that a test can answer with '7' as well as 7.
 */
const account = (realAccountId: unknown) => ({ account: { realAccountId, accountCode: '88120037' } })
/**
 * Takes a function because a Response body can be read only once. A function that returns a
 * rejected promise works too, since the async stub passes the rejection on.
 */
function backendResponds(response: () => Response) {
  const fetched = vi.fn(async (_url: string, _request: RequestInit) => response())
  vi.stubGlobal('fetch', fetched)
  return fetched
}

afterEach(() => vi.unstubAllGlobals())

describe('a page query', () => {
  test('becomes a URL', () => {
    // The fields are given in another order than the expected parameters, to show that the URL
    // doesn't follow the page's order. 2028 is a leap year, so February 29 is valid, and 100 is
    // the highest count.
    const url = buildCliPageUrl(
      { status: 'OPEN', tradeDate: '2028-02-29', lastId: 'a_-9', count: 100, realAccountId: 7, kind: 'orders' },
      ORIGIN,
    )
    expect(url).toBe(`${ORIGIN}/api/v1/cli/accounts/7/orders?count=100&lastId=a_-9&tradeDate=2028-02-29&status=OPEN`)
  })

  // The second row is wrong in three ways; its message shows that unknown fields are noticed
  // before a bad id or kind.
  test.each([
    [[], 'CLI 页面查询参数无效'],
    [{ realAccountId: 0, kind: 'x', page: 2 }, 'CLI 页面查询参数无效'],
    [{ realAccountId: '7', kind: 'orders' }, '不支持的 CLI 页面查询'],
    [{ realAccountId: 7, kind: '../admin' }, '不支持的 CLI 页面查询'],
    [{ ...positions, count: 2.5 }, '分页数量无效'],
    [{ ...positions, count: null }, '分页数量无效'],
    [{ ...positions, count: 101 }, '分页数量无效'],
    [{ ...positions, lastId: 'a.b' }, '分页游标无效'],
    [{ ...positions, lastId: 'a'.repeat(129) }, '分页游标无效'],
    [{ ...positions, tradeDate: '2026-02-29' }, '交易日无效'],
    [{ ...positions, tradeDate: '2026-13-01' }, '交易日无效'],
    [{ ...positions, status: 'OPEN' }, '订单状态无效'],
  ])('%j is refused: %s', (query, failure) => {
    expect(() => buildCliPageUrl(query as LiveCliQuery, ORIGIN)).toThrow(failure)
  })
})

// An account id of '7' matches 7, but a code of '0' is not success. With status 409 the backend's
// own message wins over the general one, even though the code is 0.
test.each([
  [() => Response.json({ code: 0, data: account('7') }), undefined],
  [() => Response.json({ code: 0, data: account(8) }), '返回账号不一致，已停止展示'],
  [() => Response.json({ code: '0', data: account(7) }), 'CLI 账户数据暂不可用'],
  [() => Response.json({ code: 0, message: '账户未启用', data: account(7) }, { status: 409 }), '账户未启用'],
  [() => new Response('<html>'), '本地服务返回格式异常，请稍后刷新'],
  [() => Promise.reject(new TypeError('fetch failed')), '无法连接本地交易服务，请确认实盘客户端已启动'],
  [() => Promise.reject(new DOMException('late', 'TimeoutError')), '本地服务响应超时，请稍后刷新'],
])('a read returns the data or an error message (%#)', async (response, failure) => {
  backendResponds(response as () => Response)
  const read = readLiveCliPage(positions, ORIGIN)
  if (failure) await expect(read).rejects.toThrow(failure)
  else expect(await read).toEqual(account('7'))
})

describe('a reconciliation', () => {
  test('sends exactly the decision', async () => {
    const fetched = backendResponds(() => Response.json({ code: 0, data: account(7) }))
    await reconcileLiveCliOrders(decision, ORIGIN)
    const [url, request] = fetched.mock.calls[0]
    expect(url).toBe(`${ORIGIN}/api/v1/cli/accounts/7/reconciliations/CLI-1`)
    expect(request).toMatchObject({ method: 'POST', redirect: 'error', headers: { 'X-Velko-Actor': 'HUMAN' } })
    // Comparing the text rather than the parsed object also proves that realAccountId, action and
    // cliOrderId stay out of the body.
    expect(request.body).toBe(
      `{"confirmed":true,"finalStatus":"FILLED","filledQuantity":2,"evidence":"柜台回单显示已全部成交","revision":"${decision.revision}","clientRequestId":"request-1"}`,
    )
  })

  test.each([
    [{ realAccountId: 7, action: 'delete' }, '历史订单核验参数无效'],
    [{ realAccountId: 7, action: 'list', cliOrderId: 'CLI-1' }, '历史订单核验包含不支持的参数'],
    [{ ...decision, evidence: '123456789    ' }, '请明确确认柜台终态、成交手数和核验依据'],
    [{ ...decision, revision: 'A'.repeat(64) }, '请明确确认柜台终态、成交手数和核验依据'],
    [{ ...decision, confirmed: 'true' }, '请明确确认柜台终态、成交手数和核验依据'],
    [{ ...decision, filledQuantity: -1 }, '请明确确认柜台终态、成交手数和核验依据'],
    [{ ...decision, cliOrderId: '../../7' }, '请明确确认柜台终态、成交手数和核验依据'],
  ])('%j is refused: %s', async (request, failure) => {
    const fetched = backendResponds(() => Response.json({}))
    await expect(reconcileLiveCliOrders(request as LiveCliReconcileRequest, ORIGIN)).rejects.toThrow(failure)
    // A refused request must fail before anything is sent, not after the backend has seen it.
    expect(fetched).not.toHaveBeenCalled()
  })

  // The order may have changed although no usable answer came back, so neither a broken connection
  // nor an HTML error page may be reported as a failed reconciliation.
  test.each([() => Promise.reject(new TypeError('reset')), () => new Response('<html>', { status: 502 })])(
    'without a readable response it is unconfirmed, never failed',
    async (response) => {
      backendResponds(response as () => Response)
      await expect(reconcileLiveCliOrders(decision, ORIGIN)).rejects.toThrow('核验服务响应未确认')
    },
  )
})

test('the guide defines a command that works in the shell, also for odd paths', async () => {
  // The quote and the space in the folder name would break the command if the paths were not
  // quoted for each shell.
  const folder = join(mkdtempSync(join(tmpdir(), 'cli-')), "it's here")
  mkdirSync(folder)
  const options = { cliDirectory: folder, siteOrigin: 'https://example.com', cliPackage: '' }
  const guide = (platform: 'linux' | 'win32') =>
    buildLiveCliGuide({ ...options, platform, executable: process.execPath }).split('\n')
  try {
    // The launcher has not been written yet, so the guide must refuse; the next step creates it.
    expect(() => guide('linux')).toThrow('客户端内置 CLI 不完整')
    // The launcher prints the arguments it receives, which lets the test read back what the shell
    // function passed on.
    writeFileSync(join(folder, 'bundled-launcher.cjs'), 'console.log(JSON.stringify(process.argv.slice(2)))')
    expect(guide('linux')).toHaveLength(10)
    // The fourth line of the guide is the command. The single-quoted $HOME must arrive as it
    // stands, not expanded, and the two words as one argument.
    const script = `${guide('linux')[3]}\nvelko-live-trading order "two words" '$HOME'`
    expect(JSON.parse(execFileSync('bash', ['-c', script], { encoding: 'utf8' }))).toEqual([
      'order',
      'two words',
      '$HOME',
    ])
    const [, , , command] = guide('win32')
    // PowerShell writes a quote inside a single-quoted text as two.
    expect(command).toContain("it''s here")
    expect(await parseAsPowerShell(command)).toEqual([true])
  } finally {
    // The parent is the folder that mkdtempSync made, so this removes it along with the launcher.
    rmSync(join(folder, '..'), { recursive: true })
  }
})
