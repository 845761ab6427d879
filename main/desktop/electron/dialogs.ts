/*
 * Shows the system's error, choice and folder dialogs, attached to the window they concern where
 * it can carry one. Each method builds its options, and parentFor decides whether Electron's call
 * gets a parent. The two message boxes share showBox; the folder dialog makes the same choice
 * itself.
 */
import { app, dialog, type MessageBoxOptions, type OpenDialogOptions } from 'electron'
import type { DesktopShell, DesktopWindow } from '../shell'
import { ElectronWindow } from './window'

/** macOS shows no title where a dialog belongs to a window, so the message carries it. */
export const dialogs: Pick<DesktopShell, 'showErrorBox' | 'showChoiceBox' | 'chooseFolder'> = {
  async showErrorBox(title, message, about) {
    // Electron shows these boxes only once the app is ready, and an error can come earlier.
    await app.whenReady()
    await showBox({ type: 'error', title, message: title, detail: message }, about)
  },
  async showChoiceBox({ title, message, buttons, about, signal }) {
    // Closing the box chooses none of the buttons.
    const choices = { buttons: [...buttons], cancelId: buttons.length, noLink: true, signal }
    const { response } = await showBox({ type: 'error', title, message: title, detail: message, ...choices }, about)
    // With one button, closing the box gives the response 1, and buttons[1] is undefined: nothing
    // was chosen.
    return buttons[response]
  },
  async chooseFolder({ title, defaultPath, about }) {
    const options: OpenDialogOptions = { title, defaultPath, properties: ['openDirectory', 'createDirectory'] }
    const parent = parentFor(about)
    const { filePaths } = await (parent ? dialog.showOpenDialog(parent, options) : dialog.showOpenDialog(options))
    // A cancelled dialog gives an empty list, hence undefined.
    return filePaths[0]
  },
}

function showBox(box: MessageBoxOptions, about: DesktopWindow | undefined) {
  const parent = parentFor(about)
  return parent ? dialog.showMessageBox(parent, box) : dialog.showMessageBox(box)
}

const parentFor = (window: DesktopWindow | undefined) =>
  window instanceof ElectronWindow ? window.dialogParent() : undefined
