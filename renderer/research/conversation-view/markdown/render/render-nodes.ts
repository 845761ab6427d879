/*
 * Walks the tree of parsed tokens and returns a virtual node for each, going down through the
 * children by calling itself. Links and images are handed to their own module, and whether a node
 * lies inside a link is passed down on the way. Footnote marks and notes find each other through
 * ids built from the context's document id.
 */
import type { Token } from 'markdown-it'
import { h, type VNode, type VNodeArrayChildren, type VNodeChild } from 'vue'
import { t } from '@/renderer/research/foundation/i18n'
import { highlightCode } from '@/renderer/utils/libraries/highlighter'
import type { MarkdownNode } from '../growing-document'
import type { MarkdownContext } from './context'
import { renderImage, renderLink } from './render-links'

/**
 * Turns parsed markdown into virtual nodes. The text never passes through HTML, and a streamed update patches the
 * existing elements, which keeps their focus, selection and scroll position.
 */
export function renderNode(node: MarkdownNode, context: MarkdownContext, linked = false): VNodeChild {
  const { token } = node
  // Children inherit the flag; only a link sets it to true, for everything below it.
  const content = (isInLink = linked): VNodeArrayChildren =>
    unwrap(node.children).map((child) => renderNode(child, context, isInLink))

  switch (token.type) {
    case 'text':
      return token.content
    case 'softbreak':
      return context.settings.preserveLineBreaks ? h('br') : '\n'
    case 'code_inline':
      return h('code', token.content)
    case 'code_block':
    case 'fence':
      return renderCode(token)
    case 'link_open':
      // The content is passed as a function because a link that becomes a chip or a file button
      // never uses it.
      return renderLink(node, context.settings, () => content(true))
    case 'image':
      return renderImage(token, context.settings, linked)
    case 'table_open':
      // A wide table scrolls inside this element, and the tabindex lets the keyboard reach it.
      return h('div', { class: 'table-scroll', tabindex: 0, role: 'region', 'aria-label': '表格' }, [
        h('table', content()),
      ])
    // HTML is switched off, so this is the task list's checkbox.
    case 'html_inline':
      return renderCheckbox(token.content.includes('checked'))
    case 'footnote_block_open':
      return h('section', { class: 'footnotes' }, [h('ol', content())])
    case 'footnote_open':
      return h('li', { id: footnoteIds(token, context).note }, content())
    case 'footnote_ref': {
      const { note, mark, number } = footnoteIds(token, context)
      return h('sup', [h('a', { id: mark, href: `#${note}` }, `[${number}]`)])
    }
    case 'footnote_anchor':
      return h('a', { class: 'footnote-backref', href: `#${footnoteIds(token, context).mark}` }, '\u21a9\ufe0e')
    default:
      // A token without a tag yields its bare content; any other becomes its element with the
      // attributes that the parser gave it.
      return token.tag ? h(token.tag, Object.fromEntries(token.attrs ?? []), content()) : token.content
  }
}

/** Inline runs and the paragraphs of a tight list have no element of their own. */
const unwrap = (nodes: readonly MarkdownNode[]): MarkdownNode[] =>
  nodes.flatMap((node) => (node.token.type === 'inline' || node.token.hidden ? unwrap(node.children) : node))

/**
 * Ids count from 0 and shown numbers from 1: id 0 with subId 1 gives number 1, a note ending in
 * "-note-1" and a mark ending in "-note-1-mark-1". The subId keeps several references to one note
 * apart, so that each can be returned to.
 */
function footnoteIds({ meta }: Token, { documentId }: MarkdownContext) {
  const number = Number(meta?.id) + 1
  const note = `${documentId}-note-${number}`
  return { number, note, mark: `${note}-mark-${Number(meta?.subId ?? 0)}` }
}

function renderCheckbox(checked: boolean): VNode {
  return h('input', { type: 'checkbox', disabled: true, checked, 'aria-label': t('任务', '任務', 'Task') })
}

function renderCode({ info, content }: Token): VNode {
  // Only the first word of the info string names the language, so "python title" gives "python";
  // an empty one gives no language.
  const [language] = info.trim().split(/\s+/, 1)
  const innerHTML = language ? highlightCode(content, language) : undefined
  // The two forms have different keys, so Vue replaces the code element when highlighting becomes
  // available and does not patch text children into one filled through innerHTML.
  if (innerHTML === undefined) return h('pre', { tabindex: 0 }, [h('code', { key: 'plain' }, content)])
  return h('pre', { tabindex: 0 }, [
    h('code', { key: 'highlighted', class: ['hljs', `language-${language}`], innerHTML }),
  ])
}
