/*
 * Runs the cockpit's position commands against scripted backend routes: supplementing and ignoring
 * a difference, closing a position by hand, and resuming a paused contract. A test sets the answer
 * of a route, presses a command, moves time on with later, and then looks at the requests sent,
 * the toasts and the state. Most cases guard against a second order for the same lots, through
 * request ids, busy states and fresh reads. Routes can be swapped between steps, so the order of
 * the steps decides which read gets which answer.
 */
import { describe, expect, test, vi } from 'vitest'
import { confirmDialog } from '@/renderer/ui/overlays/confirm'
import { after, backend, COPPER, later, NICKEL, noResponse, ok, openCockpit } from '../testing/fake-cockpit'

// Vitest hoists these mocks above the imports, so the cockpit is loaded with them in place.
vi.mock('@/renderer/ui/overlays/toast', () => ({
  toast: { success: vi.fn(), error: vi.fn(), warning: vi.fn(), info: vi.fn() },
}))
// Confirms by default; a test that needs another answer overrides a single call.
vi.mock('@/renderer/ui/overlays/confirm', () => ({ confirmDialog: vi.fn(async () => true) }))
// This id turns up as the operator in the body of a supplement.
vi.mock('@/renderer/shell/auth/session', () => ({ getUserId: () => '7' }))
// Bare stubs, so no request leaves the test.
vi.mock('@/renderer/shell/http', () => ({
  httpClient: vi.fn(),
  httpGet: vi.fn(),
  httpPost: vi.fn(),
  httpPut: vi.fn(),
  httpDelete: vi.fn(),
  isHttpRequestError: vi.fn(),
}))

/**
 * Opens the cockpit on the comparison tab with a single line. The returned line is a function
 * because a reload replaces the list, and a kept object would show the state from before it.
 */
async function openComparison(line: object) {
  backend.routes['/positions'] = () => ok({ comparisonItems: [{ recordId: 1, ...line }] })
  const cockpit = await openCockpit({ activity: 'comparison' })
  return { ...cockpit, line: () => cockpit.positions.lines.value[0] }
}

describe('a supplement', () => {
  test('that only the state has confirmed is a new order when the same difference comes again', async () => {
    const supplementAction = { endpoint: '/api/v1/fix', quantity: 2, side: 'BUY' }
    const { differences, positions, line } = await openComparison({ canSupplement: true, supplementAction })
    const show = (canSupplement: boolean) => {
      const comparisonItems = [{ recordId: 1, canSupplement, supplementAction }]
      backend.routes['/positions'] = () => ok({ comparisonItems })
    }
    // The post itself is left unanswered, so that only the re-read can tell that the order took
    // effect.
    backend.routes['/fix'] = noResponse
    // Both rounds go through the same steps: the difference is offered, it is confirmed, and the
    // next read no longer offers it.
    for (const _time of [1, 2]) {
      show(true)
      await positions.loadPositions(true, true)
      differences.requestSupplement(line())
      // Must come before the confirmation, whose re-read is to find the difference gone.
      show(false)
      await differences.confirmSupplement()
      await later()
    }
    const [first, second] = backend.sent('/fix')
    // Reusing the first id would make the second order look like a repeat of the first.
    expect(second.requestId).not.toBe(first.requestId)
  })

  test('keeps its id until a response came, and a failed re-read invites no second order', async () => {
    const supplementAction = { endpoint: '/api/v1/fix', quantity: 2, side: 'BUY' }
    const { differences, line } = await openComparison({ canSupplement: true, supplementAction })
    const announced = vi.fn()
    window.addEventListener('velko:netting-summary-changed', announced)
    // Set after the line has been loaded, so that the re-reads that follow the posts fail.
    backend.routes['/positions'] = noResponse
    differences.requestSupplement(line())
    // One round each for a lost answer, a refusal and a success. The question must still be open
    // at the start of each, which shows that the first two leave it open for another try.
    for (const outcome of [noResponse, () => ({ code: 1 }), () => ok()]) {
      expect(differences.supplementLine.value).toBeDefined()
      backend.routes['/fix'] = outcome
      // The second press comes while the first is under way and must not post.
      for (const _press of [1, 2]) void differences.confirmSupplement()
      await later(31_000)
    }

    // Six presses in three rounds make three posts; a doubled one would end up in more.
    const [lost, refused, accepted, ...more] = backend.sent('/fix')
    // The retry after the lost answer repeats the request whole, id included, since the first may
    // have arrived.
    expect({ refused, more }).toEqual({ refused: lost, more: [] })
    // The refusal was a response, so the attempt after it counts as a new order.
    expect(accepted.requestId).not.toBe(lost.requestId)
    expect(accepted).toEqual({
      assetUnitId: 1,
      quantity: 2,
      side: 'BUY',
      operator: '7',
      remark: '持仓信号对照人工补差',
      requestId: expect.stringMatching(/^position-fix-1-./),
    })
    // The re-read failed, so the line has to lose its offer without the backend's help.
    expect({ supplementLine: differences.supplementLine.value, canSupplement: line().canSupplement }).toEqual({
      supplementLine: undefined,
      canSupplement: false,
    })
    // Announced once over three posts, for the success alone.
    expect(announced.mock.calls).toMatchObject([[{ detail: { realAccountId: 1 } }]])
  })

  test('that is answered only after forty seconds closes its question, which would invite a second order', async () => {
    const supplementAction = { endpoint: '/api/v1/fix', quantity: 2, side: 'BUY' }
    const { differences, line } = await openComparison({ canSupplement: true, supplementAction })
    // The answer comes after 60 seconds: the question is still open at 50 and gone at 61.
    backend.routes['/fix'] = () => after(60_000, ok())
    differences.requestSupplement(line())
    void differences.confirmSupplement()
    await later(50_000)
    expect(differences.supplementLine.value).toBeDefined()
    await later(11_000)
    expect(differences.supplementLine.value).toBeUndefined()
  })

  test('is never posted outside the local backend', async () => {
    // The path looks right, but the address does not begin with /api/v1/, so the line does not
    // qualify and no question opens.
    const supplementAction = { endpoint: 'https://example.com/api/v1/fix' }
    const { differences, line } = await openComparison({ canSupplement: true, supplementAction })
    differences.requestSupplement(line())
    expect(differences.supplementLine.value).toBeUndefined()
  })
})

// A netting action is recognised in either case and needs a historyId, and it posts to the
// endpoint it names. Other actions need signalId, legId and targetVersion and post to a fixed
// path. A targetVersion of 0 counts as present.
test.each([
  [{ actionScope: 'netting_history', endpoint: '/api/v1/ignore', historyId: 3 }, '/api/v1/ignore', 1],
  [{ actionScope: 'NETTING_HISTORY', endpoint: '/api/v1/ignore' }, '/api/v1/ignore', 0],
  [{ signalId: 1, legId: 2, targetVersion: 0 }, '/1/positionComparisons/acknowledgeMismatch', 1],
  [{ signalId: 1, legId: 2 }, '/acknowledgeMismatch', 0],
])('ignoring %o posts to %s %i times', async (ignoreAction, path, times) => {
  const { differences, line } = await openComparison({ canIgnore: true, ignoreAction })
  differences.requestIgnore(line())
  await differences.confirmIgnore()
  expect(backend.sent(path)).toHaveLength(times)
})

describe('a manual close', () => {
  // Brings a close of the nickel position to the point where it has been submitted, and leaves the
  // answer of /close to the caller.
  async function closeNickel() {
    const cockpit = await openCockpit()
    // Taken before the route changes, so the listed row is older than the 4 lots and version v8
    // that the fresh read brings.
    const listed = cockpit.positions.rows.value[1]
    backend.routes['/positions'] = () => ok([{ ...NICKEL, quantity: 4, targetVersion: 'v8' }])
    await cockpit.manualClose.openClose(listed)
    // Not awaited, because the close goes on for as long as its position is followed.
    void cockpit.manualClose.submitClose('PAUSE')
    await later()
    // With the page hidden, the reads that the tests wait for are those of the close and not of
    // the regular refresh.
    Object.assign(document, { hidden: true })
    return cockpit
  }

  test('sends the fresh position and follows it until it is flat', async () => {
    const { positions } = await closeNickel()
    // Quantity and version are those of the fresh read, not of the row that was pressed.
    expect(backend.sent('/close')).toMatchObject([
      {
        symbol: 'NI',
        positionSide: 'Sell',
        quantity: 4,
        targetVersion: 'v8',
        afterClose: 'PAUSE',
        priceType: 'MARKET',
      },
    ])
    await later(2000)
    // Nickel is missing from the answer, which is how a flat position shows.
    backend.routes['/positions'] = () => ok([COPPER])
    await later(1000)
    expect(positions.rows.value).toMatchObject([{ symbol: 'CU' }])
    // Emptied so that any read after the position went flat would be noticed.
    backend.requests = []
    await later(5000)
    expect(backend.requests).toEqual([])
  })

  test('that stays open warns after 30 reads', async () => {
    await closeNickel()
    // Still short of 30 reads after 28 seconds, with just the first toast; 5 seconds more go past
    // the limit.
    await later(28_000)
    expect(backend.toasts).toHaveLength(1)
    await later(5000)
    expect(backend.toasts.slice(1)).toEqual(['NI：平仓仍在处理中，持仓明细将继续按页面刷新周期更新'])
  })

  // Both cases leave 2 of 4 lots. Once the progress flag was seen and then went away, the rest is
  // known to be unfilled and the position is free within 6 seconds. Without the flag the close may
  // still be working, so it stays busy at 28.
  test.each([
    ['is free again and says what remains', true, 6000, 'NI：平仓未全部成交，剩余 2 手，原因请查看委托明细'],
    ['stays busy if it was never seen in progress', false, 28_000, 'NI：平仓任务已受理，持仓状态将持续刷新'],
  ])('that the exchange fills in part %s', async (_case, wasInProgress, busyMs, lastToast) => {
    const { manualClose, positions } = await closeNickel()
    const left = { ...NICKEL, quantity: 2, targetVersion: 'v8' }
    backend.routes['/positions'] = () => ok([{ ...left, manualCloseInProgress: wasInProgress }])
    await later(3000)
    expect(manualClose.isClosing(positions.rows.value[0])).toBe(true)
    backend.routes['/positions'] = () => ok([left])
    await later(busyMs - 3000)
    expect(backend.toasts.at(-1)).toBe(lastToast)
    expect(manualClose.isClosing(positions.rows.value[0])).toBe(!wasInProgress)
    // Takes the second case past its last read, so that both can be closed again.
    await later(5000)

    await manualClose.openClose(positions.rows.value[0])
    void manualClose.submitClose('PAUSE')
    await later()
    const [first, second] = backend.sent('/close')
    // The second close asks for the 2 lots that remain, under an id of its own.
    expect(second).toMatchObject({ quantity: 2 })
    expect(second.requestId).not.toBe(first.requestId)
  })

  test('is followed also while its unit or the page is left: a second one could take the lots of another unit', async () => {
    const { manualClose, positions, selectUnit, leave } = await closeNickel()
    // The other unit is shown while the close is still being followed, and coming back must find
    // it busy.
    selectUnit(2)
    await later(3000)
    selectUnit(1)
    await later(3000)
    expect(manualClose.isClosing(positions.rows.value[0])).toBe(true)
    leave()
    await later(3000)
    // A newly opened cockpit finds the position busy too, so the record of a running close
    // outlives the page.
    const next = await openCockpit()
    const [held] = next.positions.rows.value
    expect(next.manualClose.isClosing(held)).toBe(true)
    backend.routes['/positions'] = () => ok([])
    await later(1000)
    // The kept row is asked about, since the list is empty by now.
    expect(next.manualClose.isClosing(held)).toBe(false)
  })

  test('names and closes what the strategy holds by the time it is confirmed', async () => {
    const { manualClose, positions } = await openCockpit()
    await manualClose.openClose(positions.rows.value[0])
    backend.routes['/positions'] = () => ok([{ ...COPPER, quantity: 4 }])
    // One reload interval, after which the open question shows 4 lots.
    await later(10_000)
    expect(manualClose.closing.value?.held?.quantity).toBe(4)
    backend.routes['/positions'] = () => ok([NICKEL])
    await later(10_000)
    expect(manualClose.closing.value?.held).toBeUndefined()
    // With nothing held any more, confirming posts nothing.
    await manualClose.submitClose('CONTINUE')
    expect(backend.sent('/close')).toEqual([])
  })

  test('keeps to the latest position when an older read comes late, be it of the page or its own', async () => {
    const { manualClose, positions } = await openCockpit()
    const [copper] = positions.rows.value
    const held = () => manualClose.closing.value?.held?.quantity
    // The delay belongs to the read that starts while the route is set; changing the route later
    // does not alter an answer already on its way.
    const hold = (quantity: number, ms = 0) => {
      backend.routes['/positions'] = () => after(ms, ok([{ ...COPPER, quantity }]))
    }
    // The page's read starts at about 10 seconds and answers 6 half a second later. The close's
    // own read starts after it and answers 4 at once, so the late 6 must be dropped.
    hold(6, 500)
    await later(10_000)
    hold(4)
    void manualClose.openClose(copper)
    await later(500)
    expect(held()).toBe(4)

    await later(8000)
    // Now the other way round: the close's own read takes 3 seconds to answer 4, while a page read
    // that started after it answers 2. The 2 must stand when the late 4 arrives.
    hold(4, 3000)
    void manualClose.openClose(copper)
    hold(2)
    await later(2000)
    // Keeps further reads from changing the quantity before the late answer is in.
    backend.routes['/positions'] = noResponse
    await later(1000)
    expect(held()).toBe(2)
  })

  test('that fails after another one was submitted, or beside another unit, says which it was', async () => {
    backend.units[0].assetUnitName = '沪铜'
    const { manualClose, positions, selectUnit } = await openCockpit()
    const [copper, nickel] = positions.rows.value
    // Copper fails at 100 ms, when nickel has already been submitted, and nickel at 200 ms, when
    // unit 2 is selected. Both messages must still name their own unit and symbol.
    backend.routes['/close'] = ({ symbol }) => after(symbol === 'CU' ? 100 : 200, { code: 1, message: '已拒绝' })
    for (const position of [copper, nickel]) {
      await manualClose.openClose(position)
      void manualClose.submitClose('CONTINUE')
    }
    await later(150)
    selectUnit(2)
    await later(100)
    expect(backend.toasts).toEqual(['沪铜 CU：平仓提交失败，已拒绝', '沪铜 NI：平仓提交失败，已拒绝'])
  })

  test('is asked about at once, waits for the fresh position, and is read anew when it is asked again', async () => {
    const { manualClose, positions } = await openCockpit()
    const [copper] = positions.rows.value
    // A read that does not end: the question is open with the listed row, but has no held position
    // to close.
    backend.routes['/positions'] = () => new Promise(() => undefined)
    void manualClose.openClose(copper)
    await manualClose.submitClose('CONTINUE')
    expect(manualClose.closing.value).toMatchObject({ listed: { symbol: 'CU' }, held: undefined })
    expect(backend.sent('/close')).toEqual([])

    manualClose.cancelClose()
    // Asking again starts a new read instead of waiting for the one that hangs.
    backend.routes['/positions'] = () => ok([{ ...COPPER, quantity: 4 }])
    await manualClose.openClose(copper)
    expect(manualClose.closing.value?.held?.quantity).toBe(4)
  })

  test('that got no response is retried under the same id, unless the position was reopened', async () => {
    backend.routes['/close'] = noResponse
    const left = await closeNickel()
    // Nothing closes the position again while it is not known whether the first order fills.
    await left.manualClose.openClose(left.positions.rows.value[0])
    expect(left.manualClose.closing.value).toBeUndefined()
    await later(31_000)
    expect(backend.toasts).toEqual([
      'NI：平仓提交结果未知，正在核对实际状态',
      'NI：平仓结果未知，可能已经生效。请先查看委托明细',
    ])
    left.leave()
    // The page is opened anew, so the id of the unanswered close must have been kept outside it.
    const { manualClose, positions } = await openCockpit()
    await manualClose.openClose(positions.rows.value[0])
    void manualClose.submitClose('PAUSE')
    await later(31_000)
    // Same lots and version, but another opening time: this is a new position, and the old id must
    // not cover it.
    backend.routes['/positions'] = () => ok([{ ...NICKEL, quantity: 4, targetVersion: 'v8', openTime: '10:05' }])
    await manualClose.openClose(positions.rows.value[0])
    void manualClose.submitClose('PAUSE')
    const [first, second, third] = backend.sent('/close')
    expect(second).toEqual(first)
    expect(third.requestId).not.toBe(first.requestId)
  })

  test('that may be under way is not sent again with another choice unasked, nor with a quantity that has changed', async () => {
    backend.routes['/close'] = noResponse
    const { manualClose, positions } = await closeNickel()
    // The page has to refresh again here, since the quantity changes through its regular read.
    Object.assign(document, { hidden: false })
    await later(31_000)
    // Drops the calls made so far, so that the count below covers the two rounds alone.
    vi.mocked(confirmDialog).mockClear()
    // The first round keeps 4 lots and declines the question. The second agrees, but the position
    // has shrunk to 1 lot while the question was open. Neither may post.
    for (const quantity of [4, 1]) {
      vi.mocked(confirmDialog).mockImplementationOnce(async () => {
        backend.routes['/positions'] = () => ok([{ ...NICKEL, quantity, targetVersion: 'v8' }])
        // Leaves the question open for a whole reload interval, so that the page takes in the new
        // quantity before the answer.
        await later(10_000)
        return quantity === 1
      })
      await manualClose.openClose(positions.rows.value[0])
      void manualClose.submitClose('CONTINUE')
      await later(11_000)
    }
    expect(confirmDialog).toHaveBeenCalledTimes(2)
    // The one request is that of closeNickel.
    expect(backend.sent('/close')).toHaveLength(1)
    expect(backend.toasts.at(-1)).toBe('NI：平仓提交失败，持仓已变化，请重新平仓')
  })

  test('frees its paused contract in the open list once it is flat', async () => {
    const { chooseKind, activity } = await closeNickel()
    backend.routes['/pausedContracts'] = () => ok([{ manualCloseInProgress: true }])
    chooseKind('pausedContracts')
    await later()
    // The open list still shows the contract as being closed; the flat position is what must bring
    // the new answer in within a second.
    backend.routes['/pausedContracts'] = () => ok([{ manualCloseInProgress: false }])
    backend.routes['/positions'] = () => ok([])
    await later(1000)
    expect(activity.pageOf('pausedContracts').rows).toEqual([{ manualCloseInProgress: false }])
  })
})

test('a paused contract is followed while it is being closed, and only then', async () => {
  const { chooseTab, chooseKind, activity } = await openCockpit()
  const paused = (manualCloseInProgress: boolean) => {
    backend.routes['/pausedContracts'] = () => ok([{ manualCloseInProgress }])
  }
  paused(true)
  chooseTab('trading')
  chooseKind('pausedContracts')
  await later(10_000)
  paused(false)
  await later(10_000)
  expect(activity.pageOf('pausedContracts').rows).toEqual([{ manualCloseInProgress: false }])
  // The last read showed no close in progress, so 20 seconds more may not bring another request.
  backend.requests = []
  await later(20_000)
  expect(backend.sent('/pausedContracts')).toEqual([])
})

test('a resumed contract keeps its place, so that the next press reaches the row below it', async () => {
  const { chooseTab, chooseKind, activity, manualClose } = await openCockpit()
  backend.routes['/pausedContracts'] = () => ok([{ symbol: 'CU' }, { symbol: 'AL' }])
  chooseTab('trading')
  chooseKind('pausedContracts')
  await later()
  const listed = () => activity.pageOf('pausedContracts').rows.map((row) => [row.symbol, activity.isResumed(row)])
  await manualClose.resumeContract(activity.pageOf('pausedContracts').rows[0])
  // The backend no longer lists copper, yet its row must stay, marked as resumed. Otherwise
  // aluminium would move up under the pointer.
  backend.routes['/pausedContracts'] = () => ok([{ symbol: 'AL' }])
  await later(20_000)
  expect(listed()).toEqual([
    ['CU', true],
    ['AL', false],
  ])
  // Choosing the kind again loads the list afresh, and the resumed row goes.
  chooseKind('pausedContracts')
  await later()
  expect(listed()).toEqual([['AL', false]])
})

test('a resume that got no response keeps its id for that pause only', async () => {
  backend.routes['/resume'] = noResponse
  const { manualClose } = await openCockpit()
  // The two attempts for the 09:00 pause share an id, as the first may have worked; the pause at
  // 10:00 gets a new one.
  for (const pausedAt of ['09:00', '09:00', '10:00']) {
    await manualClose.resumeContract({ symbol: 'NI', pausedAt })
    await later(5)
  }
  const [first, retry, next] = backend.sent('/resume').map(({ requestId }) => requestId)
  expect(retry).toBe(first)
  expect(next).not.toBe(first)
})
