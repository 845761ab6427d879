import { readonly, ref } from 'vue'
import { STORAGE_KEYS } from '@/common/storage-keys'

type Theme = 'dark' | 'light'

const theme = ref<Theme>('dark')

/** Changes the window, and not the saved theme of the trading side. */
function showTheme(value: Theme): void {
  document.documentElement.dataset.theme = value
  // The setup program's bridge lacks this method.
  globalThis.desktopApi?.setTitleBarTheme?.(value)
}

function apply(value: Theme): void {
  theme.value = value
  showTheme(value)
}

export function applySavedTheme(): void {
  apply(localStorage.getItem(STORAGE_KEYS.theme) === 'light' ? 'light' : 'dark')
}

function setTheme(value: Theme): void {
  localStorage.setItem(STORAGE_KEYS.theme, value)
  apply(value)
}

const toggleTheme = () => setTheme(theme.value === 'dark' ? 'light' : 'dark')

export function useTheme() {
  return { theme: readonly(theme), setTheme, toggleTheme, showTheme }
}
