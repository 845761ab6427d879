import type { ResearchLocale, Translate } from '@/renderer/research/foundation/i18n'

/** Like the `t` of `useI18n`, for text builders that are given their locale. */
export const translatorFor =
  (locale: ResearchLocale): Translate =>
  (zhCN, zhTW = zhCN, en = zhCN) =>
    locale === 'en' ? en : locale === 'zh-TW' ? zhTW : zhCN
