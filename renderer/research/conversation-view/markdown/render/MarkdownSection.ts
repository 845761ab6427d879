/*
 * Renders a run of blocks and gives the focus back to a control that an update has replaced.
 * Before the update it notes the focused control's data-widget value and its place among controls
 * with the same value; afterwards it looks up that pair in the new elements.
 */
import { defineComponent, h, onBeforeUpdate, onUpdated, shallowRef, type FunctionalComponent, type PropType } from 'vue'
import type { MarkdownNode, MarkdownSection } from '../growing-document'
import { useMarkdownContext } from './context'
import { renderNode } from './render-nodes'

/**
 * As a component, each block tracks the settings that it reads by itself.
 */
const MarkdownBlock: FunctionalComponent<{ node: MarkdownNode }> = ({ node }) => renderNode(node, useMarkdownContext())
MarkdownBlock.props = ['node']

export default defineComponent(
  (props: { blocks: MarkdownSection }) => {
    const root = shallowRef<HTMLElement>()
    const widgetsOf = (target: string) => [
      ...root.value!.querySelectorAll<HTMLElement>(`[data-widget="${CSS.escape(target)}"]`),
    ]

    // A link is recreated when the text around it gains structure, as when a streamed "**" closes.
    let focused: { target: string; occurrence: number } | undefined
    onBeforeUpdate(() => {
      const element = document.activeElement
      const target = element instanceof HTMLElement && root.value?.contains(element) && element.dataset.widget
      // With two buttons for "b.md" and the second one focused, the occurrence is 1.
      focused = target ? { target, occurrence: widgetsOf(target).indexOf(element) } : undefined
    })
    onUpdated(() => {
      // Focus falls to the body when its element is removed. If it is anywhere else, the control
      // survived or the user has moved on, and it must not be taken away.
      if (!focused || document.activeElement !== document.body) return
      widgetsOf(focused.target)[focused.occurrence]?.focus({ preventScroll: true })
    })

    return () =>
      h(
        'div',
        { ref: root, class: 'markdown-section' },
        props.blocks.map((node) => h(MarkdownBlock, { node })),
      )
  },
  { props: { blocks: { type: Array as PropType<MarkdownSection>, required: true } } },
)
