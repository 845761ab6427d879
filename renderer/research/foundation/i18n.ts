import { readonly, ref } from 'vue'
import { isOverseasEdition } from './edition'
import { setCurrentLocale, type ResearchLocale } from './messages/locale'
import { readSiteLanguage } from './locale/site-language'

export type { ResearchLocale }
export type Translate = (zhCN: string, zhTW?: string, en?: string) => string

const locale = ref<ResearchLocale>(isOverseasEdition() ? (readSiteLanguage() ?? 'en') : 'zh-CN')
setCurrentLocale(locale.value)

const shownLocale = readonly(locale)

const t: Translate = (zhCN, zhTW = zhCN, en = zhCN) =>
  locale.value === 'en' ? en : locale.value === 'zh-TW' ? zhTW : zhCN

/** Research texts are written inline in zh-CN, zh-TW and en and picked with `t`. */
export const useI18n = () => ({ locale: shownLocale, t })

/** Only for the locale state. Also switches the message catalogs. */
export function showLocale(next: ResearchLocale): void {
  locale.value = next
  setCurrentLocale(next)
}
