import { toast } from '@/renderer/ui/overlays/toast'
import { t } from './i18n'

const SHOWN_LENGTH = 40

/** For the number fields of both areas: the overseas research pages have a language of their own. */
export function tellRefusedNumber(text: string): void {
  const shown = text.trim().replace(/\s+/g, ' ').slice(0, SHOWN_LENGTH)
  toast.warning(
    t(
      `未填入“${shown}”：这里只接受一个完整的数字`,
      `未填入「${shown}」：這裡只接受一個完整的數字`,
      `“${shown}” was not inserted: this field takes one plain number`,
    ),
  )
}
