import {
  cloneVNode,
  Comment,
  defineComponent,
  Fragment,
  h,
  Text,
  useId,
  type PropType,
  type SlotsType,
  type VNode,
  type VNodeProps,
} from 'vue'
import { hasContent, NextRenderContent, type KitContent } from '../content'
import { useTooltipOpening } from './use-tooltip-opening'
import TooltipPopup from './TooltipPopup.vue'

const CONTENT = [String, Number, Boolean, Object, Array] as unknown as PropType<KitContent>

/** Explains an element. A closed tooltip costs next to nothing: lists have one in every row. */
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
    const { anchor, close, listeners } = useTooltipOpening(() => props.openOnTap)

    return () => {
      const trigger = slots.trigger?.() ?? [h('span', [h(NextRenderContent, { content: props.trigger })])]
      const content = slots.default ? slots.default() : props.content
      if (!hasContent(content)) return trigger
      const described = anchor.value ? { 'aria-describedby': id } : {}
      const { side, className, openOnTap } = props
      return [
        attachTo(trigger, { ...listeners, ...described }),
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

const unwrap = (nodes: VNode[]): VNode[] =>
  nodes.flatMap((node) => (node.type === Fragment ? unwrap(node.children as VNode[]) : [node]))

/** Gives the properties to the first element; a bare text gets one for them. */
function attachTo(trigger: VNode[], properties: VNodeProps & Record<string, unknown>): VNode[] {
  const nodes = unwrap(trigger)
  const at = nodes.findIndex(({ type }) => type !== Comment && type !== Text)
  return at < 0 ? [h('span', properties, nodes)] : nodes.with(at, cloneVNode(nodes[at], properties, true))
}
