import { cloneVNode, Comment, Fragment, isVNode, Text, type FunctionalComponent, type VNode } from 'vue'

/** The value of a content prop: a string, a number, a vnode, or a list of these. */
export type KitContent = string | number | boolean | null | undefined | VNode | KitContent[]

type Rendered = string | number | VNode | Rendered[] | null

function toRendered(content: KitContent): Rendered {
  if (Array.isArray(content)) return content.map(toRendered)
  if (isVNode(content)) return cloneVNode(content)
  return typeof content === 'boolean' ? null : (content ?? null)
}

export const NextRenderContent: FunctionalComponent<{ content?: KitContent }> = ({ content }) => toRendered(content)
NextRenderContent.props = ['content']

/** Whether anything would render. A slot with a false v-if yields a comment node. */
export function hasContent(content: unknown): boolean {
  if (Array.isArray(content)) return content.some(hasContent)
  if (isVNode(content)) {
    if (content.type === Comment) return false
    return content.type === Fragment || content.type === Text ? hasContent(content.children) : true
  }
  return content !== null && content !== undefined && content !== false && content !== ''
}
