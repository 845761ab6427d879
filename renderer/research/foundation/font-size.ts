/*
 * Reads the font size kept in local storage and writes it to the research roots as a data
 * attribute, a font size and two CSS variables. It does so once at the start and again on storage
 * events, until the returned function is called.
 */
import { researchRoots } from '@/renderer/research/foundation/embedding'

const KEY = 'yune-next.font-size'

type FontSize = keyof typeof FONT_SIZE_PIXELS

const FONT_SIZE_PIXELS = { small: 14, medium: 16, large: 18 }

const STORED: Record<string, FontSize> = {
  sm: 'small',
  small: 'small',
  md: 'medium',
  medium: 'medium',
  lg: 'large',
  large: 'large',
}

function readFontSize(): FontSize {
  try {
    const stored = localStorage.getItem(KEY) ?? ''
    // The own-property check keeps a stored text such as "constructor" from finding an inherited
    // member.
    return Object.hasOwn(STORED, stored) ? STORED[stored] : 'medium'
  } catch {
    // Without storage, use the default.
    return 'medium'
  }
}

function applyFontSize(size: FontSize): void {
  const pixels = FONT_SIZE_PIXELS[size]
  for (const root of researchRoots()) {
    root.dataset.fontSize = size
    root.style.fontSize = `${pixels}px`
    // Relative to 16 px: 14 gives 0.875 and 18 gives 1.125.
    root.style.setProperty('--yune-font-scale', String(pixels / 16))
    root.style.setProperty('--yune-rem', `${pixels}px`)
  }
}

/** Applies the stored size, also when another window changes it. */
export function followFontSize(): () => void {
  applyFontSize(readFontSize())
  const onStorage = ({ key }: StorageEvent) => {
    // The key is null when the whole storage was cleared, which brings back the default.
    if (key !== null && key !== KEY) return
    applyFontSize(readFontSize())
    window.dispatchEvent(new Event('yune-font-size-change'))
  }
  window.addEventListener('storage', onStorage)
  return () => window.removeEventListener('storage', onStorage)
}
