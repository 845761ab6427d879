import { onScopeDispose, ref } from 'vue'
import { isAbortError } from '@/renderer/research/foundation/errors/api-error'
import { labelled } from '@/renderer/research/foundation/i18n'
import { toast } from '@/renderer/ui/overlays/toast'
import { errorText } from '../records/readers'

/**
 * The state of a download button. `save` resolves to false when there is nothing to download. It may go on when the
 * button has gone: a failure is then told in a notice, which begins with the name.
 */
export function useDownload(nameOf: () => string, save: () => unknown) {
  const isDownloading = ref(false)
  const hadNothingToDownload = ref(false)
  const downloadError = ref('')
  let isShown = true
  onScopeDispose(() => (isShown = false))

  async function download(): Promise<void> {
    if (isDownloading.value) return
    isDownloading.value = true
    hadNothingToDownload.value = false
    downloadError.value = ''
    const name = nameOf()
    try {
      hadNothingToDownload.value = (await save()) === false
    } catch (failure) {
      if (isAbortError(failure)) return
      downloadError.value = errorText(failure)
      if (!isShown) toast.error(labelled(name, downloadError.value))
    } finally {
      isDownloading.value = false
    }
  }

  return { isDownloading, hadNothingToDownload, downloadError, download }
}
