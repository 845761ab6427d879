import { ElMessage } from 'element-plus/es/components/message/index.mjs'

type Tone = 'success' | 'error' | 'warning' | 'info'

/** 12 below the 50 of the header. */
const TOP = 62
/** Above every dialog and the loading overlay. */
const LAYER = 30_000

/** The same text again keeps its toast up instead of stacking a second one. */
const show = (type: Tone) => (text: string) => {
  ElMessage({ type, message: text, offset: TOP, zIndex: LAYER, grouping: true, customClass: 'corvane-toast' })
}

export const toast = { success: show('success'), error: show('error'), warning: show('warning'), info: show('info') }
