/*
 * Puts off loading the dialog's code until it is first rendered.
 */
import { defineAsyncComponent } from 'vue'

export const LazyImagePreviewDialog = defineAsyncComponent(() => import('./ImagePreviewDialog.vue'))
