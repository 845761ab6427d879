import { h, render } from 'vue'
import { addToast, type ToastAction, type ToastType } from './toast-store'
import ToastStack from './ToastStack.vue'

let container: HTMLElement | undefined

const show = (type: ToastType) => (text: string, action?: ToastAction) => {
  // Modules that report failures are also loaded where there is no page.
  if (!globalThis.document?.body) return
  addToast(type, text, action)
  if (container) return
  container = document.body.appendChild(document.createElement('div'))
  render(h(ToastStack), container)
}

export const toast = { success: show('success'), error: show('error'), warning: show('warning'), info: show('info') }
