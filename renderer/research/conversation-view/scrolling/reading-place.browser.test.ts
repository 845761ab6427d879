/*
 * Checks in a real browser that the reading position survives whatever happens to the content.
 * `show` mounts the virtual list with the follow logic around it and hands out refs, so that a
 * test can change entries, row heights or the place and then measure the result on the screen. An
 * anchor of null means that the end is followed; otherwise a row has to keep its distance from the
 * top. Layout, resize observers and scroll events need animation frames, so measurements mostly
 * wait for `frames` first.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-vue'
import { defineComponent, h, nextTick, ref, shallowRef, useTemplateRef } from 'vue'
import type { ConversationEntry } from '@/renderer/research/conversation-engine/runs/logical-turns'
import { announceToggle } from './content-toggle'
import { createConversationPlace, followEnd, provideOpenedSections, useOpenedSection } from './conversation-place'
import { useConversationFollow } from './use-conversation-follow'
import ConversationVirtualList from './ConversationVirtualList.vue'

/**
 * `to` is exclusive: rows(0, 40) has the ids 0 to 39.
 */
const rows = (from: number, to: number): ConversationEntry[] =>
  Array.from({ length: to - from }, (_, at) => {
    const id = String(from + at)
    return { kind: 'message', message: { id, role: 'user', content: id } }
  })

const frames = async (count = 4) => {
  for (let at = 0; at < count; at++) await new Promise(requestAnimationFrame)
}

/** Rows are 60 px high, except for those listed in `heights`; `folds` open to 500 px more. */
async function show(first: ConversationEntry[]) {
  const entries = shallowRef<ConversationEntry[]>([])
  const heights = ref<Record<string, number>>({})
  const place = shallowRef(createConversationPlace())
  const isShown = ref(true)
  const Row = defineComponent(
    ({ id }: { id: string }) => {
      const isOpen = useOpenedSection(() => id)
      const toggle = ({ currentTarget }: Event) => {
        // Announced before the row changes, so that its old position can still be recorded.
        announceToggle(currentTarget as HTMLElement, !isOpen.value)
        isOpen.value = !isOpen.value
      }
      const height = () => (heights.value[id] ?? 60) + (isOpen.value ? 500 : 0)
      return () => h('div', { 'data-scroll-anchor': id, style: { height: `${height()}px` }, onDblclick: toggle }, id)
    },
    { props: { id: { type: String, required: true } } },
  )
  const Conversation = defineComponent(() => {
    const viewport = useTemplateRef<HTMLElement>('viewport')
    const { onRowsResized } = useConversationFollow(viewport, () => place.value)
    provideOpenedSections(() => place.value.opened)
    const row = ({ entry }: { entry: ConversationEntry }) =>
      h(Row, { id: entry.kind === 'message' ? entry.message.id : entry.run.id })
    return () =>
      h('div', { ref: 'viewport', class: 'viewport', style: 'height: 400px; overflow-y: auto' }, [
        h(
          ConversationVirtualList,
          { entries: entries.value, viewport: viewport.value, place: place.value, onRowsResized },
          { default: row },
        ),
      ])
  })
  // Hiding removes the whole conversation, while `place` lives on out here.
  render(defineComponent(() => () => h('div', isShown.value ? [h(Conversation)] : [])))
  // The test renderer moves the mounted element, which resets its scroll position.
  await frames()
  entries.value = first
  const viewport = () => document.querySelector<HTMLElement>('.viewport')!
  return {
    entries,
    heights,
    place,
    isShown,
    viewport,
    isFollowing: () => place.value.anchor === null,
    fromBottom: () => viewport().scrollHeight - viewport().clientHeight - viewport().scrollTop,
    topOf: (id: string) => document.querySelector(`[data-scroll-anchor="${id}"]`)?.getBoundingClientRect().top,
    toggle: (id: string) =>
      document.querySelector(`[data-scroll-anchor="${id}"]`)!.dispatchEvent(new MouseEvent('dblclick')),
  }
}

async function scrollTo(viewport: HTMLElement, top: number) {
  // A dispatched wheel event does not scroll by itself; it marks the movement that follows as the
  // reader's.
  viewport.dispatchEvent(new WheelEvent('wheel', { deltaY: top - viewport.scrollTop }))
  viewport.scrollTop = top
  await frames()
}

test('the end is followed until the reader scrolls up, and again once they are back', async () => {
  const { entries, heights, viewport, isFollowing, fromBottom } = await show(rows(0, 40))
  await vi.waitFor(() => expect(fromBottom()).toBeLessThan(1))
  entries.value = rows(0, 60)
  await vi.waitFor(() => {
    // 40 rows of 60 px in a 400 px viewport end at offset 2000, so a greater one shows that the
    // new rows were followed.
    expect(viewport().scrollTop).toBeGreaterThan(2000)
    expect(fromBottom()).toBeLessThan(1)
  })

  viewport().style.height = '300px'
  await vi.waitFor(() => expect(fromBottom()).toBeLessThan(1))

  // A picture that is replaced: the browser pulls the view up before it has its size again.
  heights.value = { 59: 20 }
  await nextTick()
  expect(fromBottom()).toBeLessThan(1)
  // No frame has passed since the row shrank, so the follow logic sees both changes at once: an
  // offset 40 px smaller and a range 340 px larger than it remembers. Without recent input that is
  // not taken for a scroll.
  heights.value = { 59: 400 }
  await frames()
  expect(isFollowing()).toBe(true)
  expect(fromBottom()).toBeLessThan(1)

  // On a busy machine the movement can come too late to be taken for the reader's, who then scrolls on.
  await vi.waitFor(async () => {
    await scrollTo(viewport(), viewport().scrollTop - 300)
    expect(isFollowing()).toBe(false)
  })
  entries.value = rows(0, 80)
  await frames()
  expect(fromBottom()).toBeGreaterThan(1000)
  await scrollTo(viewport(), viewport().scrollHeight)
  expect(isFollowing()).toBe(true)
})

test('an answer is followed on a scaled screen, whose offsets are fractions', async () => {
  const { style } = document.documentElement
  style.zoom = '1.25'
  onTestFinished(() => void style.removeProperty('zoom'))
  const { heights, isFollowing, fromBottom } = await show(rows(0, 40))
  // Steps of about a pixel pull the view up by fractions, which must not pass for a scroll; the
  // jump to 300.7 is growing content.
  for (const height of [90.3, 89.2, 88.9, 60.4, 300.7, 299.8, 299.1, 298.3]) {
    heights.value = { 39: height }
    await frames()
    expect({ height, isFollowing: isFollowing() }).toEqual({ height, isFollowing: true })
    expect(fromBottom()).toBeLessThan(2)
  }
})

test('a press elsewhere, such as the one that sends, is no scroll; nor is what was done before it', async () => {
  const { entries, heights, place, viewport, isFollowing, fromBottom } = await show(rows(0, 40))
  /** The last row shrinks, which pulls the view up, and the answer begins in the same frame. */
  const answer = async (count: number, send: () => void) => {
    await frames(10)
    const { scrollTop } = viewport()
    send()
    // For a count of 41 this is row 39, the last of the 40 rows so far; going from 60 to 20 px, it
    // pulls the view up by 40.
    heights.value = { ...heights.value, [count - 2]: 20 }
    await nextTick()
    expect(viewport().scrollTop).toBe(scrollTop - 40)
    entries.value = rows(0, count)
    await frames()
    expect({ count, isFollowing: isFollowing() }).toEqual({ count, isFollowing: true })
    expect(fromBottom()).toBeLessThan(1)
  }
  // A release counts as input only after a press in the viewport.
  await answer(41, () => document.body.dispatchEvent(new PointerEvent('pointerup', { bubbles: true })))
  // The key does count as input, but `followEnd` moves `followedAt` past it, so it is no longer
  // recent.
  await answer(42, () => {
    viewport().dispatchEvent(new KeyboardEvent('keydown', { key: 'a', bubbles: true }))
    followEnd(place.value)
  })
  // Ten frames later this wheel would usually still fall within the second that counts as recent;
  // the new place's later `followedAt` rules it out.
  viewport().dispatchEvent(new WheelEvent('wheel', { deltaY: 10 }))
  place.value = createConversationPlace()
  await answer(43, () => {})
})

test('the scroll position survives changes above it, and only a few rows are rendered', async () => {
  const { entries, heights, viewport, isShown, topOf } = await show(rows(100, 200))
  await frames()
  await scrollTo(viewport(), 3000)
  const [id] = [...document.querySelectorAll<HTMLElement>('[data-scroll-anchor]')]
    .filter((element) => element.getBoundingClientRect().top >= viewport().getBoundingClientRect().top)
    .map((element) => element.dataset.scrollAnchor!)
  const place = topOf(id)
  // Two rows above the first one in full view, so its growth by 200 px would push that one down if
  // nothing held it.
  heights.value = { [Number(id) - 2]: 260 }
  await frames()
  expect(topOf(id)).toBeCloseTo(place!, 0)
  // Puts 100 rows, or 6000 px, above the old ones.
  entries.value = rows(0, 200)
  await frames(8)
  expect(topOf(id)).toBeCloseTo(place!, 0)
  expect(document.querySelectorAll('[data-virtual-visible="true"]').length).toBeLessThan(60)
  // Each entry keeps its row element; only the content comes and goes.
  expect(document.querySelectorAll('[data-virtual-key]').length).toBe(200)

  isShown.value = false
  await frames()
  entries.value = rows(0, 210)
  isShown.value = true
  await frames(8)
  expect(topOf(id)).toBeCloseTo(place!, 0)
})

test('an opened section stays in place, stays open out of view, and leaves the end followed once it is closed', async () => {
  const { entries, viewport, isFollowing, fromBottom, topOf, toggle } = await show(rows(0, 100))
  await frames()
  const place = topOf('97')
  toggle('97')
  await frames()
  expect({ isFollowing: isFollowing(), topOf: topOf('97') }).toEqual({ isFollowing: false, topOf: place })
  entries.value = rows(0, 101)
  await frames()
  expect(topOf('97')).toBe(place)

  // Far enough away that the row's content is destroyed; the open state is kept in `place`.
  await scrollTo(viewport(), 0)
  expect(topOf('97')).toBeUndefined()
  await scrollTo(viewport(), viewport().scrollHeight)
  await frames()
  expect(document.querySelector('[data-scroll-anchor="97"]')!.clientHeight).toBe(560)

  // Only 180 px of rows follow row 97, so closing it leaves the view at the end, which is then
  // followed again.
  toggle('97')
  await frames()
  expect(isFollowing()).toBe(true)
  expect(fromBottom()).toBeLessThan(1)
})

test('another conversation opens at its end', async () => {
  const { entries, place, viewport, isFollowing, fromBottom } = await show(rows(0, 60))
  await frames()
  await scrollTo(viewport(), 100)
  expect(isFollowing()).toBe(false)
  // A new place has no anchor, so its end is followed; the old position stays with the old place.
  place.value = createConversationPlace()
  entries.value = rows(300, 360)
  await vi.waitFor(() => {
    expect(isFollowing()).toBe(true)
    expect(fromBottom()).toBeLessThan(1)
  })
})
