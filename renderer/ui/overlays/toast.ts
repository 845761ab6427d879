import { ElMessage } from 'element-plus/es/components/message/index.mjs'
import { CircleCheck, CircleX, Info, TriangleAlert } from '@lucide/vue'

const ICONS = { success: CircleCheck, error: CircleX, warning: TriangleAlert, info: Info }

/** 12 below the 50 of the header. */
const TOP = 62

/** The same text again keeps its toast up instead of stacking a second one. */
const show = (type: keyof typeof ICONS) => (text: string) => {
  ElMessage({ type, message: text, icon: ICONS[type], offset: TOP, grouping: true, customClass: 'corvane-toast' })
}

export const toast = { success: show('success'), error: show('error'), warning: show('warning'), info: show('info') }
