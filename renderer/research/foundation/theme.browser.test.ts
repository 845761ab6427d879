/*
 * Checks in a browser that a chosen theme reaches the research root, whether applied here or
 * written to storage, and that share links accept only well-formed tokens. Two roots stay mounted
 * for the whole file: a live one that follows the theme, and a captured one that must keep its
 * own.
 */
import { afterEach, expect, test } from 'vitest'
import { applyTheme, followSystemTheme, getThemePreference } from './theme'
import { isShareToken, shareUrl } from './urls/share-link'

const root = document.createElement('div')
root.className = 'yune-next-root'
const exportedReport = document.createElement('div')
exportedReport.className = 'yune-next-root'
exportedReport.dataset.captured = ''
exportedReport.dataset.theme = 'dark'
document.body.append(root, exportedReport)
afterEach(() => localStorage.clear())

test('every research root shows the chosen theme, also one that another window chooses', () => {
  let changes = 0
  const count = () => changes++
  window.addEventListener('yune-theme-change', count)
  expect(getThemePreference()).toBe('system')
  applyTheme('light')
  expect({ theme: root.dataset.theme, themePreference: getThemePreference() }).toEqual({
    theme: 'light',
    themePreference: 'light',
  })
  expect(exportedReport.dataset.theme).toBe('dark')
  const stop = followSystemTheme()
  localStorage.setItem('yune-next.theme', 'dark')
  // Browsers send no storage event to the window that wrote the value, so the test dispatches it.
  window.dispatchEvent(new StorageEvent('storage'))
  expect(root.dataset.theme).toBe('dark')
  stop()
  localStorage.setItem('yune-next.theme', 'light')
  window.dispatchEvent(new StorageEvent('storage'))
  expect(root.dataset.theme).toBe('dark')
  applyTheme('system')
  const systemTheme = window.matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'light'
  // The four changes are applyTheme('light'), the start of followSystemTheme, the first storage
  // event and applyTheme('system'). The event after stop adds none.
  expect({ theme: root.dataset.theme, themePreference: getThemePreference(), changes }).toEqual({
    theme: systemTheme,
    themePreference: 'system',
    changes: 4,
  })
  window.removeEventListener('yune-theme-change', count)
})

test('a share URL requires a valid token', () => {
  // Six characters padded to 43, the accepted length. The bad tokens have 42 or 44 characters, or
  // 43 with a plus sign or a line break.
  const token = 'aZ09_-'.padEnd(43, 'x')
  expect(shareUrl('strategy', token)).toBe(`${location.origin}/yune/share/backtest/${token}`)
  expect([token.slice(1), `${token}x`, `${token.slice(1)}+`, `${token.slice(1)}\n`].some(isShareToken)).toBe(false)
  expect(() => shareUrl('factor', 'x')).toThrow('分享链接无效')
})
