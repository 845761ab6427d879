import { readonly, ref } from 'vue'
import { isOverseasEdition } from './edition'
import { setCurrentLocale, translatorFor, type ResearchLocale, type Translate } from './messages/locale'
import { readAccountLanguage, readSiteLanguage } from './locale/site-language'

export type { ResearchLocale, Translate }

const overseasLocale = () => readSiteLanguage() ?? readAccountLanguage() ?? 'en'
const locale = ref<ResearchLocale>(isOverseasEdition() ? overseasLocale() : 'zh-CN')
setCurrentLocale(locale.value)

const shownLocale = readonly(locale)

/** For functions outside of components, which need no more than the text. */
export const t: Translate = (...texts) => translatorFor(locale.value)(...texts)

/** "Name: text", with the colon of the language. */
export const labelled = (name: string, text: string) => name + t('：', '：', ': ') + text

/** Research texts are written inline in zh-CN, zh-TW and en and picked with `t`. */
export const useI18n = () => ({ locale: shownLocale, t })

/** Only for the locale state. Also switches the message catalogs. */
export function showLocale(next: ResearchLocale): void {
  locale.value = next
  setCurrentLocale(next)
}
