/*
 * Draws the share poster into an image and tells when its charts are fit to be drawn. The charts
 * announce their state through a data attribute, which is watched and condensed into a ready flag
 * and an error flag. Rendering does not check these flags itself, so the caller has to.
 */
import { useMutationObserver } from '@vueuse/core'
import { computed, shallowRef, watch, type Ref } from 'vue'

export const POSTER_WIDTH = 640

/** The poster at twice its layout size, however small it is shown. */
export async function renderPosterImage(host: HTMLElement | null): Promise<Blob> {
  const poster = host?.querySelector<HTMLElement>('.share-poster')
  const qrCode = poster?.querySelector('img')
  if (!poster || !qrCode) throw new Error('The poster is not on screen')
  // Fonts and the QR code must be loaded first, or the image could lack them.
  const [{ toBlob }] = await Promise.all([import('html-to-image'), document.fonts.ready, qrCode.decode()])
  // A layout width of 640 gives an image 1280 pixels wide.
  const image = await toBlob(poster, { pixelRatio: 2, width: POSTER_WIDTH, height: poster.offsetHeight })
  if (!image?.size) throw new Error('The poster image is empty')
  return image
}

/** Follows the render states that the charts below the host mark themselves with. */
export function useChartStates(host: Readonly<Ref<HTMLElement | null>>) {
  const states = shallowRef<(string | undefined)[]>()
  function read(): void {
    const charts = host.value?.querySelectorAll<HTMLElement>('[data-pdf-chart-state]')
    // Undefined without a host, which counts as not ready; a host without charts gives an empty
    // list, which counts as ready.
    states.value = charts && [...charts].map(({ dataset }) => dataset.pdfChartState)
  }
  // The observer reports only later changes, so this takes the first reading once the host is
  // rendered.
  watch(host, read, { flush: 'post' })
  useMutationObserver(host, read, { subtree: true, childList: true, attributeFilter: ['data-pdf-chart-state'] })

  return {
    chartsReady: computed(() => states.value?.every((state) => state === 'ready' || state === 'empty') ?? false),
    chartError: computed(() => states.value?.includes('error') ?? false),
  }
}
