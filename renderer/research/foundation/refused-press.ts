import { toast } from '@/renderer/ui/overlays/toast'
import { t } from './i18n'

/** For both areas, as for refused numbers. */
export function tellRefusedPress(): void {
  toast.warning(
    t(
      '未执行：按钮刚刚发生变化，请看清后再按一次',
      '未執行：按鈕剛剛發生變化，請看清後再按一次',
      'Not done: the button had just changed. Look again, then press once more.',
    ),
  )
}
