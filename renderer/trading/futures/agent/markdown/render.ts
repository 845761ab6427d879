import { getAgentApiBase } from '@/renderer/shell/http'
import { escapeHtml } from '@/common/html'
import { buildSkillLogMarkdownStream, fenceJsonAndArraysInMarkdownText, splitInlineFences } from './code-fences'
import { createMarkdownRenderer, disableLinks } from './renderer'
import { cutAtFirstTable, separateTableRows, trimIncompleteMarkdown } from './unfinished'

const markdown = createMarkdownRenderer()

const LOG_TAG = /\n?\[[A-Za-z\u4e00-\u9fa5 \t]+\]/g

/** Matches escaped text, in which "&lt;", "&gt;" and "&quot;" end a URL. */
const URL_CHARACTER = String.raw`(?:(?!&(?:lt|gt|quot);)\S)`
const IMAGE_URL = new RegExp(
  String.raw`https?://${URL_CHARACTER}+?\.(?:png|jpe?g|gif|webp|bmp|svg)(?:(?:\?|&amp;)${URL_CHARACTER}*)?|/media/${URL_CHARACTER}+`,
  'gi',
)

const renderMarkdown = (text: string) => disableLinks(markdown.render(separateTableRows(text)))

export const highlightTags = (html: string, tag: RegExp) => html.replace(tag, '<span style="color:#0055ff;">$&</span>')

export const withLineBreaks = (html: string) => html.replace(/\r?\n/g, '<br>')

export const isSkillCategory = (category: string | undefined) => category?.trim().toLowerCase() === 'skill'

/** What may be shown of a text that is still arriving. Tables wait for the final rendering. */
export const settledPart = (text: string) => cutAtFirstTable(trimIncompleteMarkdown(text))

export function renderMarkdownFragment(text: string): string {
  return renderMarkdown(text)
    .trim()
    .replace(/^<p>/i, '')
    .replace(/<\/p>$/i, '')
}

export function renderLogHtml(text: string, category: string | undefined, isStreaming: boolean): string {
  const withoutOpenTag = text.replace(/\[[A-Za-z]*$/, '')
  const source = isSkillCategory(category) ? buildSkillLogMarkdownStream(withoutOpenTag) : withoutOpenTag
  const fenced = fenceJsonAndArraysInMarkdownText(splitInlineFences(source))
  return highlightTags(renderMarkdown(isStreaming ? settledPart(fenced) : fenced), LOG_TAG)
}

/**
 * Plain text, except that image URLs and the agent service's "/media/" paths show their image. One that cannot be shown,
 * as the content security policy allows few "http:" URLs, leaves its address to read.
 */
export function renderUserMessageHtml(text: string): string {
  const html = escapeHtml(text).replace(IMAGE_URL, (url) => {
    const source = url.startsWith('/') ? getAgentApiBase().replace(/\/$/, '') + url : url
    return `<img class="message-image" src="${source}" alt="${url}" loading="lazy" referrerpolicy="no-referrer">`
  })
  return withLineBreaks(html)
}
