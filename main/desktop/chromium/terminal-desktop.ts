/*
 * Plays the part of the system's desktop with printed lines and typed commands. Each request that
 * can be answered leaves a callback in a field, and `command` later finds the field by the first
 * word of a line and calls it. A field holds one callback, so a newer request takes the place of
 * an older one.
 */
import type { ChoiceBoxOptions, TrayOptions } from '../shell'

/**
 * Tray, notifications and system dialogs in the terminal: what the system would show is printed, and what
 * the user would press is typed.
 */
export class TerminalDesktop {
  private tray: TrayOptions | undefined
  private clickNotification: (() => void) | undefined
  private choose: ((label: string) => void) | undefined
  private pendingFolder: ((folder: string | undefined) => void) | undefined

  constructor(
    private readonly print: (line: string) => void,
    private readonly act: { activate(): void; closeWindow(): void },
  ) {}

  placeTray(options: TrayOptions): { destroy(): void } {
    this.tray = options
    return { destroy: () => (this.tray = undefined) }
  }

  /** Nothing is left on the screen that could bring the client back. */
  explainTray(): void {
    if (this.tray) this.print('The client runs on in the tray. Type "tray" to show its window again.')
  }

  notify(title: string, body: string, onClick?: () => void): void {
    this.print(`[notification] ${title}: ${body}`)
    // Replaces the previous handler even when there is none now, so that "notification" cannot
    // click an older message.
    this.clickNotification = onClick
  }

  /**
   * Resolves at once, as there is nothing to dismiss.
   */
  async showError(title: string, message: string): Promise<void> {
    this.print(`[error] ${title}\n${message}`)
  }

  showChoice({ title, message, buttons, signal }: ChoiceBoxOptions): Promise<string | undefined> {
    this.print(`[error] ${title}\n${message}\nType ${buttons.map((label) => `"choose ${label}"`).join(' or ')}`)
    return new Promise((resolve) => {
      // The label must match a button exactly, including its case; any other text settles the
      // choice with undefined.
      this.choose = (label) => resolve(buttons.find((button) => button === label))
      // An abort settles the promise as well. Whichever comes first counts, because a promise
      // settles once.
      signal?.addEventListener('abort', () => resolve(undefined), { once: true })
    })
  }

  chooseFolder(title: string, defaultPath = ''): Promise<string | undefined> {
    // An open question is answered as cancelled first; otherwise its promise would never settle
    // once the field is overwritten.
    this.pendingFolder?.(undefined)
    this.print(`[folder] ${title} (${defaultPath}): type "folder <path>", or "folder" to cancel`)
    return new Promise((resolve) => (this.pendingFolder = resolve))
  }

  /**
   * "tray" clicks the icon, "tray <entry>" chooses from its menu, "notification" clicks the last one; "activate",
   * "close" and "folder <path>" likewise.
   */
  command(line: string): void {
    // Splits off the first word and trims the rest: "  tray  Show window " gives "tray" and "Show
    // window". An empty line gives an empty name and prints nothing.
    const [, name, value] = /^\s*(\S*)\s*(.*?)\s*$/.exec(line) ?? []
    if (name === 'tray') this.useTray(value)
    else if (name === 'notification') this.clickNotification?.()
    else if (name === 'activate') this.act.activate()
    else if (name === 'close') this.act.closeWindow()
    else if (name === 'choose') this.choose?.(value)
    else if (name === 'folder') this.resolveFolder(value || undefined)
    else if (name)
      this.print(
        'Commands: route <path>, tray, tray <entry>, notification, activate, close, choose <button>, folder <path>',
      )
  }

  private useTray(label: string): void {
    if (!this.tray) return this.print('There is no tray icon yet.')
    if (!label) return this.tray.onClick()
    // Separators have no label and cannot be chosen.
    const entries = this.tray.menu.filter((entry) => entry !== 'separator')
    const entry = entries.find((candidate) => candidate.label === label)
    if (entry) entry.onClick()
    else this.print(`The tray offers: ${entries.map((candidate) => candidate.label).join(', ')}`)
  }

  private resolveFolder(folder: string | undefined): void {
    this.pendingFolder?.(folder)
    // Cleared so that a second "folder" command does nothing until the next question.
    this.pendingFolder = undefined
  }
}
