/*
 * Takes over the title, language, robots and referrer settings of the document while a public page
 * is mounted, and puts back what it found on unmount.
 */
import { onUnmounted, watchEffect } from 'vue'
import { useI18n } from '@/renderer/research/foundation/i18n'

/** Returns a function that undoes the change. */
function setMeta(name: string, content: string): () => void {
  const existing = document.head.querySelector<HTMLMetaElement>(`meta[name="${name}"]`)
  const meta = existing ?? Object.assign(document.createElement('meta'), { name })
  // Null means the tag had no content attribute, which is restored differently from an empty one.
  const previous = meta.getAttribute('content')
  meta.content = content
  if (!existing) document.head.append(meta)
  return () => {
    if (!existing) meta.remove()
    else if (previous === null) meta.removeAttribute('content')
    else meta.content = previous
  }
}

/** Names the document, and keeps its URL, which holds the token, from search engines and linked sites. */
export function usePublicHead(title: () => string | undefined): void {
  const { locale } = useI18n()
  // Read before the effect below first runs, since that effect overwrites both values at once.
  const found = { title: document.title, language: document.documentElement.lang }
  const restorers = [setMeta('robots', 'noindex, nofollow, noarchive'), setMeta('referrer', 'no-referrer')]

  // Runs again when the title or the locale changes; until a title is known, the one found at
  // setup stays.
  watchEffect(() => {
    const known = title()
    document.title = known === undefined ? found.title : `${known} · Yune`
    document.documentElement.lang = locale.value
  })
  onUnmounted(() => {
    document.title = found.title
    document.documentElement.lang = found.language
    for (const restore of restorers) restore()
  })
}
