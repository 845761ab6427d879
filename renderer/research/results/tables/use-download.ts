import { ref } from 'vue'
import { isAbortError } from '@/renderer/research/foundation/errors/api-error'
import { errorText } from '../records/readers'

/** The state of a download button. `save` resolves to false when there is nothing to download. */
export function useDownload(save: () => unknown) {
  const isDownloading = ref(false)
  const hadNothingToDownload = ref(false)
  const downloadError = ref('')

  async function download(): Promise<void> {
    if (isDownloading.value) return
    isDownloading.value = true
    hadNothingToDownload.value = false
    downloadError.value = ''
    try {
      hadNothingToDownload.value = (await save()) === false
    } catch (failure) {
      // The parent aborts an export when it shows another run.
      if (!isAbortError(failure)) downloadError.value = errorText(failure)
    } finally {
      isDownloading.value = false
    }
  }

  return { isDownloading, hadNothingToDownload, downloadError, download }
}
