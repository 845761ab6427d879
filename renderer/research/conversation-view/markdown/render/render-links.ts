/*
 * Decides what a link or an image of a text becomes. A link is tried in a fixed order as automatic
 * link, inline reference, public site, asset and workspace file, and the first match wins; what is
 * left stays an anchor. An image is either an ordinary img element or a workspace image, depending
 * on its path and on whether files can be opened. Controls carry a data-widget value, by which the
 * section finds them again to restore the focus.
 */
import { Layers, Sigma } from '@lucide/vue'
import type { Token } from 'markdown-it'
import { h, type VNode, type VNodeArrayChildren } from 'vue'
import InlineReferenceChip from '@/renderer/research/composer/editor/InlineReferenceChip.vue'
import { parseReferenceLink } from '@/renderer/research/conversation-engine/references/inline-reference'
import { t } from '@/renderer/research/foundation/i18n'
import { FileTypeIcon, Tooltip } from '@/renderer/research/foundation/kit'
import type { AssetReference } from '@/renderer/research/foundation/records/sessions'
import { readToken } from '@/renderer/research/foundation/requests/core'
import type { MarkdownNode } from '../growing-document'
import { assetLinkLabel, assetLinkOf, normalizeAssetLink, parseAssetLink } from '../links/asset-link'
import { classifyLinkTarget, SCHEME, WEB_URL, withoutQuery, WORKSPACE_ROOT_PREFIX } from '../links/link-target'
import { isWebImage, publicHttpUrl } from '../links/public-url'
import { findWebsiteSource } from '../links/site-chip'
import { answerParser, isAutomaticLink } from '../parser'
import type { MarkdownSettings } from './context'
import ExternalLinkTag from './ExternalLinkTag.vue'
import MarkdownWorkspaceImage from './MarkdownWorkspaceImage.vue'

const attribute = (token: Token, name: string) => token.attrGet(name)?.toString()

/**
 * Tokens such as emphasis have no content of their own, so their children are read instead.
 */
const textOf = (nodes: readonly MarkdownNode[]): string =>
  nodes.map(({ token, children }) => token.content || textOf(children)).join('')

/** A reference's label is a name, not markup: "__init__.py" keeps its underscores. */
const labelOf = (nodes: readonly MarkdownNode[]): string =>
  nodes
    .map(({ token, children }) => (token.nesting > 0 ? token.markup + labelOf(children) + token.markup : token.content))
    .join('')

const holdsImage = (nodes: readonly MarkdownNode[]): boolean =>
  nodes.some(({ token, children }) => token.type === 'image' || holdsImage(children))

/** A link becomes the control that opens its target; without a handler for the target it stays a link. */
export function renderLink(
  { token, children }: MarkdownNode,
  settings: MarkdownSettings,
  content: () => VNodeArrayChildren,
): VNode {
  const href = attribute(token, 'href') ?? ''
  const title = attribute(token, 'title')
  // For other addresses this is false, and spreading false adds no attributes.
  const external = WEB_URL.test(href) && {
    class: 'markdown-external-link',
    target: '_blank',
    rel: 'noopener noreferrer',
  }
  const plainLink = () => h('a', { href, title, ...external }, content())
  // Comes before the chips, so an address typed as plain text stays readable as an address.
  if (isAutomaticLink(token)) return plainLink()

  // The label keeps its markup characters: "__init__.py" parses as bold "init" followed by ".py",
  // and labelOf puts the underscores back.
  const reference = parseReferenceLink(href, title, labelOf(children))
  if (reference) return h(InlineReferenceChip, { reference, onOpen: settings.onOpenInlineReference })

  const text = textOf(children).trim()
  const site = publicHttpUrl(href)
  // A chip takes only text, so a link around an image would lose the image. Links to the page's
  // own origin are no external sites.
  if (site && settings.externalLinkTags && site.origin !== location.origin && !holdsImage(children)) {
    return h(ExternalLinkTag, { href, title, text, source: findWebsiteSource(site, settings.websiteSources) })
  }

  const asset = parseAssetLink(normalizeAssetLink(href, text) ?? href)
  // Returns in both cases, so that an asset link without a handler is not then read as a file
  // path.
  if (asset) return settings.onOpenAssetReference ? assetButton(asset, text, settings) : plainLink()

  // Without a file handler even a blocked target stays an anchor; the span below is used only
  // where files can be opened.
  if (!settings.onOpenFile) return plainLink()
  const target = classifyLinkTarget(href, settings.sourcePath)
  if (target.kind === 'file') return fileButton(target.path, settings)
  return target.kind === 'blocked' ? h('span', { title }, content()) : plainLink()
}

const BUTTON = { class: 'markdown-workspace-link', type: 'button' }

function assetButton(asset: AssetReference, text: string, settings: MarkdownSettings): VNode {
  // This one canonical form is the tooltip, the focus key and the key into assetTitles, so
  // different spellings of a link find the same title.
  const link = assetLinkOf(asset)
  const onClick = () => settings.onOpenAssetReference?.(asset)
  return h('button', { ...BUTTON, title: link, 'data-widget': link, onClick }, [
    h(asset.kind.startsWith('factor') ? Sigma : Layers, { width: '1em', height: '1em', 'aria-hidden': 'true' }),
    assetLinkLabel(asset, text, settings.assetTitles?.get(link), t),
  ])
}

function fileButton(path: string, settings: MarkdownSettings): VNode {
  const onClick = () => settings.onOpenFile?.(path)
  // For "a/report.md" the button shows "report.md", while its label and the tooltip give the whole
  // path.
  const trigger = () => [
    h('button', { ...BUTTON, 'aria-label': `打开文件 ${path}`, 'data-widget': path, onClick }, [
      h(FileTypeIcon, { kind: 'file', path }),
      path.split('/').at(-1),
    ]),
  ]
  return h(Tooltip, { content: path }, { trigger })
}

/**
 * In a conversation, "artifacts/a.png" and "./artifacts/a.png" are workspace images but "a.png" is
 * not, as there is no file for it to be relative to. With a sourcePath "a.png" is one too, unless
 * it has a scheme or starts with "/", "#" or "?".
 */
function isWorkspaceImage(src: string, sourcePath: string | undefined): boolean {
  const path = withoutQuery(src)
  if (path.startsWith(WORKSPACE_ROOT_PREFIX) || /^(?:\.\/)?artifacts\//.test(path)) return true
  return sourcePath !== undefined && !SCHEME.test(src) && !/^[/#?]/.test(src)
}

export function renderImage(token: Token, { onOpenFile, sourcePath }: MarkdownSettings, linked: boolean): VNode {
  const src = attribute(token, 'src') ?? ''
  const title = attribute(token, 'title')
  // The alt text is itself parsed markdown, so it is reduced to plain text here.
  const alt = answerParser.renderer.renderInlineAsText(token.children ?? [], answerParser.options, undefined)
  if (!onOpenFile || !isWorkspaceImage(src, sourcePath)) {
    // The content security policy allows few "http:" URLs.
    const address = /^data:/i.test(src) ? '' : src
    const showAddress = ({ target }: Event) => ((target as HTMLImageElement).alt = `${alt} ${address}`.trim())
    // An address that the page would load as a file is not passed on, and the referrer policy
    // keeps the page's address from the image's host.
    return h('img', {
      referrerpolicy: 'no-referrer',
      src: isWebImage(src) ? src : '',
      alt,
      title,
      onError: showAddress,
    })
  }
  const target = classifyLinkTarget(src, sourcePath)
  // For a target that is no file the path stays undefined, and the component is still rendered
  // with the alt text and title.
  const path = target.kind === 'file' ? target.path : undefined
  const inConversation = sourcePath === undefined
  return h(MarkdownWorkspaceImage, { path, alt, title, inConversation, linked, authToken: readToken() })
}
