/*
 * Runs the agent requests against a small reactive conversation, route and chat page, without
 * rendering anything. The tests change that shared state while a request is under way and check
 * whether it is sent, where its failure ends up and when the wait for a run gives up. A route
 * change by the test stands for the user moving on, while one made through the request's own
 * navigation does not.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, reactive, shallowReactive } from 'vue'
import type { ConversationSession, RepairRequest } from '@/renderer/research/conversation-engine/session/contract'
import type { ResearchPage } from '@/renderer/research/foundation/urls/research-url'
import { createAgentRequests } from './agent-requests'

const RUN = { kind: 'strategy_backtest', id: 'b1', title: '双均线' } as const
const failure = new Error('not sent')

/**
 * Operations passed in override the defaults, which are an active run and a conversation that has
 * finished loading. The effect scope is needed because the requests register a watcher and a
 * dispose callback.
 */
function setUp(operations: Partial<ConversationSession>) {
  const route = reactive({ page: 'factors' as ResearchPage })
  const shown = { session: { active_run_id: 'r1' }, runs: new Map(), loading: false, ...operations }
  const conversation = shallowReactive(shown) as unknown as ConversationSession
  const report = vi.fn()
  const chat = reactive({ scopeKey: 'one', report })
  async function switchPage(page: ResearchPage): Promise<boolean> {
    route.page = page
    return true
  }
  const requests = effectScope().run(() =>
    createAgentRequests({
      conversation,
      page: chat,
      navigation: { currentPage: () => route.page, switchPage },
      // Page and path are the same value here, so each real change of the page also counts as a
      // route change.
      fullPath: () => route.page,
      startUpGeneration: () => 1,
      isLandingLeaving: () => false,
      refuseLogin() {},
    }),
  )!
  return { ...requests, route, chat, conversation, report }
}

afterEach(() => void vi.useRealTimers())

test('a repair fails where the user can see it: on its page, in the chat, or nowhere once they have moved on', async () => {
  let steps: (request: RepairRequest) => unknown = () => {}
  const { requestRepair, route, report } = setUp({
    async submitRepair(request) {
      await steps(request)
      throw failure
    },
  })
  // The route is still on the page where the request began, so the error goes back to the caller
  // and the chat's notice stays empty.
  await expect(requestRepair(RUN)).rejects.toBe(failure)

  const seen: unknown[] = []
  // The arguments are evaluated in order, so the request moves to the chat before it is asked
  // whether it is there. The failure that follows no longer finds the original page on screen and
  // is reported in the chat.
  steps = async (request) => seen.push(request.text, await request.navigate(() => true), request.isOnChat())
  await requestRepair(RUN)
  expect(seen).toEqual(['帮我修复这个执行报错 [双均线](yune://strategy-backtest/b1 "yune-ref:asset")', true, true])

  // This change bypasses the request's navigation, so the request is no longer current and its
  // failure is dropped. The report count therefore stays at the one from the run before.
  steps = () => (route.page = 'market')
  await requestRepair(RUN)
  expect(report).toHaveBeenCalledExactlyOnceWith(failure)
})

test('a request waits for a conversation that is loading, and never reaches another one', async () => {
  const submitRepair = vi.fn<ConversationSession['submitRepair']>(async () => {})
  const { requestTuning, conversation, chat } = setUp({ loading: true, submitRepair })
  const asset = { kind: 'strategy', id: 's1', title: '双均线' } as const
  const load = () => Object.assign(conversation, { loading: false })
  const asked = requestTuning(asset)
  await Promise.resolve()
  expect(submitRepair).not.toHaveBeenCalled()
  load()
  await asked
  expect(submitRepair.mock.lastCall![0].text).toMatch(/^请检查当前参数.*\n\n\[双均线\]\(yune:\/\/strategy\/s1 /)

  Object.assign(conversation, { loading: true })
  const left = requestTuning(asset)
  // The request has already noted the scope key "one". The changed key ends its wait with a
  // refusal, so finishing the load sends nothing and the count stays at one.
  chat.scopeKey = 'two'
  load()
  await left
  expect(submitRepair).toHaveBeenCalledOnce()
})

test('stop-and-edit waits for the run to end, and gives up after thirty seconds', async () => {
  vi.useFakeTimers()
  const { stopAndEdit, conversation } = setUp({ stop: async () => true, refresh: async () => {} })
  const stuck = stopAndEdit()
  // Sixty checks, 500 ms apart, make up the thirty seconds. The refresh does nothing here, so the
  // run stays active throughout.
  await vi.advanceTimersByTimeAsync(30_000)
  expect(await stuck).toBe(false)

  const stopped = stopAndEdit()
  await vi.advanceTimersByTimeAsync(1000)
  // The change falls between two checks, so it is noticed after the next delay of 500 ms.
  conversation.session!.active_run_id = null
  await vi.advanceTimersByTimeAsync(500)
  expect(await stopped).toBe(true)
})
