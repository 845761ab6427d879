import { cloneVNode, Comment, Fragment, h, Text, type VNode, type VNodeProps } from 'vue'

const unwrap = (nodes: VNode[]): VNode[] =>
  nodes.flatMap((node) => (node.type === Fragment ? unwrap(node.children as VNode[]) : [node]))

/** Adds props to the first element of a slot; bare text is wrapped in a span. */
export function attachToTrigger(trigger: VNode[], properties: VNodeProps & Record<string, unknown>): VNode[] {
  const nodes = unwrap(trigger)
  const at = nodes.findIndex(({ type }) => type !== Comment && type !== Text)
  return at < 0 ? [h('span', properties, nodes)] : nodes.with(at, cloneVNode(nodes[at], properties, true))
}
