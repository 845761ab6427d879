import { h, render } from 'vue'
import ConfirmDialog from './ConfirmDialog.vue'

export interface ConfirmOptions {
  title: string
  message: string
  confirmText?: string
  cancelText?: string
  danger?: boolean
  /** The message is HTML; it is sanitised before display. */
  html?: boolean
}

/** Resolves with whether the user confirmed. Navigating away counts as cancel. */
export function confirmDialog(options: ConfirmOptions): Promise<boolean> {
  return new Promise((resolve) => {
    const place = document.createElement('div')
    const settle = (confirmed: boolean) => {
      window.removeEventListener('hashchange', leave)
      render(null, place)
      resolve(confirmed)
    }
    const leave = () => settle(false)
    window.addEventListener('hashchange', leave)
    render(h(ConfirmDialog, { confirmText: '确定', cancelText: '取消', ...options, onSettle: settle }), place)
  })
}
