/*
 * Drives the assistant panel in a real browser, with a played agent service in place of the
 * backend. The tests cover what needs real layout, focus and selection: keeping the conversation
 * while hidden, typing during a reply, and scrolling or selecting text while pieces stream in.
 * Replies are written as server-sent events, either all at once or piece by piece through a stream
 * that the test controls.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-vue'
import type { AgentMessage } from '@/common/bridge'
import AgentAssistantPanel from './AgentAssistantPanel.vue'
import { playAgentService } from './testing/agent-service'

/**
 * The two logs share a log_pair_id and differ in view_effect; the first test expects them together
 * in one article.
 */
const REPLY = [
  { type: 'log', content: '读取行情', log_pair_id: 'p', agent_name: '研究', view_effect: 'left' },
  { type: 'log', content: '行情明细', log_pair_id: 'p', view_effect: 'right_panel' },
  { type: 'done', content: '维持仓位' },
]

test('as a dialog it keeps its conversation while hidden, and can show every step in one column', async () => {
  // Each event is a data line closed by a blank line, the framing of server-sent events.
  const reply = REPLY.map((event) => `data: ${JSON.stringify(event)}\n\n`).join('')
  const service = vi.fn(async (_message: AgentMessage) => new Response(reply))
  playAgentService(service)
  const onAnimationComplete = vi.fn()
  const { rerender } = render(AgentAssistantPanel, {
    props: { visible: false, allMessagesOnLeft: true, 'onAnimation-complete': onAnimationComplete },
    global: { stubs: { transition: false } },
  })
  const dialog = page.getByRole('dialog', { name: '助手' })
  await expect.element(dialog).not.toBeInTheDocument()
  await rerender({ visible: true })
  // Exactly one call: starting hidden reports nothing.
  await expect.poll(() => onAnimationComplete.mock.calls).toEqual([[true]])

  await dialog.getByRole('textbox').click()
  // Shift+Enter breaks the line and Enter alone sends, which is why the body below holds one
  // message with a newline.
  await userEvent.keyboard('甲{Shift>}{Enter}{/Shift}乙{Enter}')
  await expect.element(dialog.getByText('维持仓位')).toBeVisible()
  await expect.element(dialog.getByRole('status')).toHaveTextContent('回答已结束')
  const [[message]] = service.mock.calls
  expect(message.body).toBe('{"workflow_live_trading_id":"","chat_message":"甲\\n乙"}')
  expect(message.headers).not.toHaveProperty('tidewheel-auth')
  await expect.element(dialog.getByRole('article').first()).toHaveTextContent(/研究\s*读取行情\s*行情明细/)
  // With all messages on the left, the details must not open a place of their own.
  await expect.element(dialog.getByText('执行详情')).not.toBeInTheDocument()

  await rerender({ visible: false })
  await expect.poll(() => onAnimationComplete.mock.calls).toEqual([[true], [false]])
  await rerender({ visible: true })
  await expect.element(dialog.getByText('维持仓位')).toBeVisible()
})

test('while the agent replies, the input keeps the focus, and another Enter does not stop the reply', async () => {
  // The response never arrives, so the panel stays in its replying state for the whole test.
  const { stopAgentReply } = playAgentService(() => new Promise(() => {}))
  render(AgentAssistantPanel, { props: { visible: true }, global: { stubs: { transition: false } } })
  const input = page.getByRole('textbox', { name: '向助手提问' })
  await input.click()
  await userEvent.keyboard('甲{Enter}')
  await expect.element(page.getByRole('button', { name: '暂停' })).toBeVisible()
  await userEvent.keyboard('乙{Enter}')
  expect(document.activeElement).toBe(input.element())
  await expect.element(input).toHaveValue('')
  expect(stopAgentReply).not.toHaveBeenCalled()
})

test('while the agent replies, the user can read, and select text in a linked card', async () => {
  let body!: ReadableStreamDefaultController<Uint8Array>
  // The stream calls start as it is constructed, so body is set once the panel has sent its
  // message.
  playAgentService(async () => new Response(new ReadableStream({ start: (controller) => (body = controller) })))
  render(AgentAssistantPanel, { props: { visible: true }, global: { stubs: { transition: false } } })
  await page.getByRole('textbox', { name: '向助手提问' }).fill('甲')
  await userEvent.keyboard('{Enter}')
  const conversation = page.getByRole('region', { name: '对话' })
  const column = conversation.element()
  // Sends one event and then pauses, giving the panel time to draw it before the next step.
  const reply = async (event: object, pauseMs = 100) => {
    body.enqueue(new TextEncoder().encode(`data: ${JSON.stringify(event)}\n\n`))
    await new Promise((later) => setTimeout(later, pauseMs))
  }
  // The distance in pixels still hidden below: with a height of 1000, a view of 400 and scrollTop
  // 600 it is 0.
  const fromEnd = () => column.scrollHeight - column.clientHeight - column.scrollTop
  const nextFrame = () => new Promise(requestAnimationFrame)
  const scrollBy = async (distance: number) => {
    // On a busy machine the last piece may not have been drawn yet.
    for (let frame = 0; frame < 3; frame++) await nextFrame()
    column.scrollBy(0, distance)
    // Leaves time for the scroll event to reach the panel, which decides from it whether to keep
    // following.
    await new Promise((later) => setTimeout(later, 100))
    await nextFrame()
  }

  for (const event of REPLY.slice(0, 2)) await reply(event)
  // Sixty short paragraphs make the column overflow; without that there would be nothing to
  // scroll.
  for (let piece = 0; piece < 60; piece++) await reply({ type: 'analysis', content: '行情。\n\n' }, 15)
  await reply({ type: 'analysis', content: '行情。' })
  // Below 2 rather than exactly 0, since scroll positions can be fractional.
  await expect.poll(fromEnd).toBeLessThan(2)
  // The beginning of a smooth scroll.
  await scrollBy(-5)
  // Even 5 pixels upwards must stop the following: the next 20 paragraphs may not move this
  // position.
  const { scrollTop } = column
  await reply({ type: 'analysis', content: '行情。\n\n'.repeat(20) })
  expect(column.scrollTop).toBe(scrollTop)
  // Far more than the column holds, so the browser stops at the end, and following has to resume.
  await scrollBy(10_000)
  await reply({ type: 'analysis', content: '行情。\n\n'.repeat(20) })
  await expect.poll(fromEnd).toBeLessThan(2)

  const card = conversation.getByRole('article').first()
  const text = conversation.getByText('读取行情')
  // While text is selected, a click on the card must not select the card; once the selection is
  // gone, the same click must.
  getSelection()!.selectAllChildren(text.element())
  // The end of the drag that has selected it.
  text.element().dispatchEvent(new MouseEvent('click', { bubbles: true }))
  await expect.element(card).not.toHaveClass('selected')
  getSelection()!.removeAllRanges()
  await text.click()
  await expect.element(card).toHaveClass('selected')
})
