import { h, render } from 'vue'
import ConfirmDialog from './ConfirmDialog.vue'

export interface ConfirmOptions {
  title: string
  message: string
  confirmText?: string
  cancelText?: string
  danger?: boolean
  /** The message is markup; it is cleaned before it is shown. */
  html?: boolean
}

/** Asks, and answers whether the user agreed. Leaving the page counts as no. */
export function confirmDialog(options: ConfirmOptions): Promise<boolean> {
  return new Promise((resolve) => {
    const place = document.createElement('div')
    const answer = (confirmed: boolean) => {
      window.removeEventListener('hashchange', leave)
      render(null, place)
      resolve(confirmed)
    }
    const leave = () => answer(false)
    window.addEventListener('hashchange', leave)
    render(h(ConfirmDialog, { confirmText: '确定', cancelText: '取消', ...options, onAnswer: answer }), place)
  })
}
