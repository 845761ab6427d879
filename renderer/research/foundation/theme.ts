import { STORAGE_KEYS } from '@/common/storage-keys'
import { researchRoots } from './embedding'

export type ThemePreference = 'light' | 'dark' | 'system'

const darkScheme = () => window.matchMedia('(prefers-color-scheme: dark)')

export function getThemePreference(): ThemePreference {
  try {
    const stored = localStorage.getItem(STORAGE_KEYS.researchTheme)
    return stored === 'light' || stored === 'dark' ? stored : 'system'
  } catch {
    // Without storage there is no preference.
    return 'system'
  }
}

export function applyTheme(preference: ThemePreference): void {
  try {
    localStorage.setItem(STORAGE_KEYS.researchTheme, preference)
  } catch {
    // The theme still applies to this page.
  }
  showTheme(preference)
}

/** The theme that the preference stands for at present. */
export function currentTheme(preference = getThemePreference()): 'light' | 'dark' {
  if (preference !== 'system') return preference
  return darkScheme().matches ? 'dark' : 'light'
}

function showTheme(preference: ThemePreference): void {
  for (const root of researchRoots()) root.dataset.theme = currentTheme(preference)
  window.dispatchEvent(new Event('yune-theme-change'))
}

/** Keeps the research roots in the stored theme, whichever window or system setting changes it. */
export function followSystemTheme(): () => void {
  const show = () => showTheme(getThemePreference())
  const scheme = darkScheme()
  show()
  scheme.addEventListener('change', show)
  window.addEventListener('storage', show)
  return () => {
    scheme.removeEventListener('change', show)
    window.removeEventListener('storage', show)
  }
}
