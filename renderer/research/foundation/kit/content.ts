import { cloneVNode, Comment, Fragment, isVNode, Text, type FunctionalComponent, type VNode } from 'vue'

/** What a content property takes: a text, a number, something already rendered, or a list of these. */
export type KitContent = string | number | boolean | null | undefined | VNode | KitContent[]

type Rendered = string | number | VNode | Rendered[] | null

function toRendered(content: KitContent): Rendered {
  if (Array.isArray(content)) return content.map(toRendered)
  if (isVNode(content)) return cloneVNode(content)
  return typeof content === 'boolean' ? null : (content ?? null)
}

export const NextRenderContent: FunctionalComponent<{ content?: KitContent }> = ({ content }) => toRendered(content)
NextRenderContent.props = ['content']

/** Whether anything would be seen. A slot whose condition does not hold gives a comment. */
export function hasContent(content: unknown): boolean {
  if (Array.isArray(content)) return content.some(hasContent)
  if (isVNode(content)) {
    if (content.type === Comment) return false
    return content.type === Fragment || content.type === Text ? hasContent(content.children) : true
  }
  return content !== null && content !== undefined && content !== false && content !== ''
}
