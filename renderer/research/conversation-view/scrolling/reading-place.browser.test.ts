import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import { defineComponent, h, nextTick, ref, shallowRef, useTemplateRef } from 'vue'
import type { ConversationEntry } from '@/renderer/research/conversation-engine/runs/logical-turns'
import { useConversationFollow } from './use-conversation-follow'
import ConversationVirtualList from './ConversationVirtualList.vue'

const rows = (from: number, to: number): ConversationEntry[] =>
  Array.from({ length: to - from }, (_, at) => {
    const id = String(from + at)
    return { kind: 'message', message: { id, role: 'user', content: id } }
  })

const frames = async (count = 4) => {
  for (let at = 0; at < count; at++) await new Promise(requestAnimationFrame)
}

/** Rows are 60 px high, except for those listed in `heights`. */
async function show(first: ConversationEntry[]) {
  const entries = shallowRef<ConversationEntry[]>([])
  const heights = ref<Record<string, number>>({})
  const following = ref(true)
  const scope = ref(Math.random())
  const Conversation = defineComponent(() => {
    const viewport = useTemplateRef<HTMLElement>('viewport')
    const follow = useConversationFollow(
      viewport,
      () => scope.value,
      (now) => (following.value = now),
    )
    const row = ({ entry }: { entry: ConversationEntry }) => {
      const id = entry.kind === 'message' ? entry.message.id : entry.run.id
      return h('div', { 'data-scroll-anchor': id, style: { height: `${heights.value[id] ?? 60}px` } }, id)
    }
    return () =>
      h(
        'div',
        { ref: 'viewport', class: 'viewport', style: 'height: 400px; overflow-y: auto', onScroll: follow.onScroll },
        [
          h(
            ConversationVirtualList,
            {
              entries: entries.value,
              viewport: viewport.value,
              scopeKey: scope.value,
              onRowsResized: follow.onRowsResized,
            },
            { default: row },
          ),
        ],
      )
  })
  render(Conversation)
  // The test renderer moves the mounted element, which resets its scroll position.
  await frames()
  entries.value = first
  const viewport = document.querySelector<HTMLElement>('.viewport')!
  return {
    entries,
    heights,
    following,
    scope,
    viewport,
    fromBottom: () => viewport.scrollHeight - viewport.clientHeight - viewport.scrollTop,
    topOf: (id: string) => document.querySelector(`[data-scroll-anchor="${id}"]`)?.getBoundingClientRect().top,
  }
}

async function scrollTo(viewport: HTMLElement, top: number) {
  viewport.dispatchEvent(new WheelEvent('wheel', { deltaY: top - viewport.scrollTop }))
  viewport.scrollTop = top
  await frames()
}

test('auto-scroll stops when the user scrolls up and resumes at the bottom', async () => {
  const { entries, heights, following, viewport, fromBottom } = await show(rows(0, 40))
  await vi.waitFor(() => expect(fromBottom()).toBeLessThan(1))
  entries.value = rows(0, 60)
  await vi.waitFor(() => expect([viewport.scrollTop > 2000, fromBottom() < 1]).toEqual([true, true]))
  heights.value = { 59: 20 }
  await frames()
  expect([following.value, fromBottom() < 1]).toEqual([true, true])

  viewport.style.height = '300px'
  await vi.waitFor(() => expect(fromBottom()).toBeLessThan(1))

  await scrollTo(viewport, viewport.scrollTop - 300)
  expect(following.value).toBe(false)
  entries.value = rows(0, 80)
  await frames()
  expect(fromBottom()).toBeGreaterThan(1000)
  await scrollTo(viewport, viewport.scrollHeight)
  expect(following.value).toBe(true)
})

test('the scroll position survives changes above it, and only a few rows are rendered', async () => {
  const { entries, heights, viewport, topOf } = await show(rows(100, 200))
  await frames()
  await scrollTo(viewport, 3000)
  const [id] = [...document.querySelectorAll<HTMLElement>('[data-scroll-anchor]')]
    .filter((element) => element.getBoundingClientRect().top >= viewport.getBoundingClientRect().top)
    .map((element) => element.dataset.scrollAnchor!)
  const place = topOf(id)
  heights.value = { [Number(id) - 2]: 260 }
  await frames()
  expect(topOf(id)).toBeCloseTo(place!, 0)
  entries.value = rows(0, 200)
  await frames(8)
  expect(topOf(id)).toBeCloseTo(place!, 0)
  expect(document.querySelectorAll('[data-virtual-visible="true"]').length).toBeLessThan(60)
  expect(document.querySelectorAll('[data-virtual-key]').length).toBe(200)
})

test('another conversation opens at the bottom', async () => {
  const { entries, scope, following, viewport, fromBottom } = await show(rows(0, 60))
  await frames()
  await scrollTo(viewport, 100)
  expect(following.value).toBe(false)
  scope.value++
  entries.value = rows(300, 360)
  await nextTick()
  expect(following.value).toBe(true)
  await vi.waitFor(() => expect(fromBottom()).toBeLessThan(1))
})
