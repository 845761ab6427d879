/*
 * Renders a trigger and, while an anchor is set, a popup beside it. The opening logic supplies the
 * listeners and the anchor; the render function attaches the listeners to the trigger and hands
 * the anchor on to the popup, whose close event goes back to that logic.
 */
import { defineComponent, h, useId, type PropType, type SlotsType, type VNode } from 'vue'
import { attachToTrigger } from '@/renderer/ui/overlays/tooltip-trigger'
import { hasContent, NextRenderContent, type KitContent } from '../content'
import { useTooltipOpening } from '@/renderer/ui/overlays/use-tooltip-opening'
import TooltipPopup from './TooltipPopup.vue'

/**
 * String stands before Boolean because Vue would otherwise cast an empty string to true. The
 * explicit undefined defaults keep an absent prop from becoming false.
 */
const CONTENT = [String, Number, Boolean, Object, Array] as unknown as PropType<KitContent>

/** A tooltip. It renders nothing extra while closed, because lists have one in every row. */
export default defineComponent({
  name: 'NextTooltip',
  props: {
    trigger: { type: CONTENT, default: undefined },
    content: { type: CONTENT, default: undefined },
    side: { type: String as PropType<'top' | 'right' | 'bottom' | 'left'>, default: 'top' },
    openOnTap: Boolean,
    className: { type: String, default: undefined },
  },
  slots: Object as SlotsType<{ trigger?: () => VNode[]; default?: () => VNode[] }>,
  setup(props, { slots }) {
    const id = useId()
    const { anchor, close, listeners } = useTooltipOpening({ delayMs: 400, opensOnTap: () => props.openOnTap })

    return () => {
      // The slot wins over the prop; prop content gets a span, so that there is an element to
      // carry the listeners.
      const trigger = slots.trigger?.() ?? [h('span', [h(NextRenderContent, { content: props.trigger })])]
      // This value decides whether there is a tooltip at all; the popup's slot produces its
      // content anew.
      const content = slots.default ? slots.default() : props.content
      if (!hasContent(content)) return trigger
      // The id exists in the page just while the popup is rendered, so the trigger refers to it
      // for that time.
      const described = anchor.value ? { 'aria-describedby': id } : {}
      const { side, className, openOnTap } = props
      return [
        attachToTrigger(trigger, { ...listeners, ...described }),
        anchor.value &&
          h(
            TooltipPopup,
            { id, anchor: anchor.value, side, class: className, openOnTap, onClose: close },
            { default: () => (slots.default ? slots.default() : h(NextRenderContent, { content: props.content })) },
          ),
      ]
    }
  },
})
