import { h, render } from 'vue'
import ConfirmDialog from './ConfirmDialog.vue'
import { allDialogsClosed, isDialogOpen } from './use-open-dialog'

export interface ConfirmOptions {
  title: string
  message: string
  confirmText?: string
  cancelText?: string
  danger?: boolean
  /** The message is HTML; it is sanitised before display. */
  html?: boolean
  /**
   * Comes with a response, not with a press: it waits until no dialog is open, and takes the focus neither from a text field
   * nor to a button.
   */
  late?: boolean
}

/** Resolves with whether the user confirmed. Navigating away counts as cancel. */
export async function confirmDialog(options: ConfirmOptions): Promise<boolean> {
  while (options.late && isDialogOpen()) await allDialogsClosed()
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
