/*
 * Mounts the asset navigator on stubbed sample data and counts the DOM elements it holds at
 * mid-scroll, so that lists of different lengths can be compared.
 */
import { createApp, h, type App } from 'vue'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { NextContextMenuProvider } from '@/renderer/research/foundation/kit'
import { everyFrame } from '@/renderer/utils/testing/timing'
import AssetNavigator from '../navigator/AssetNavigator.vue'
import { sampleFactors } from './sample-factors'

/**
 * Kept between calls so that the next call can unmount the previous app before mounting on the
 * same #app element.
 */
let app: App | undefined

/** The number of elements of a navigator that holds this many assets and is scrolled to their middle. */
export async function countElements(assetCount: number): Promise<number> {
  // The stub stays in place after the call returns.
  factorsApi.listPage = async () => ({ factors: sampleFactors(assetCount) })
  app?.unmount()
  const navigator = () => h(AssetNavigator, { kind: 'factor', userId: 'u1', style: 'width: 200px; height: 536px' })
  app = createApp(() => h('main', { class: 'yune-next-root' }, h(NextContextMenuProvider, navigator)))
  app.mount('#app')
  await everyFrame(5, () => {
    const rows = document.querySelector('.navigator-rows')!
    // Recomputed in each callback, so the position follows a scrollHeight that has changed since
    // the last one.
    rows.scrollTop = rows.scrollHeight / 2
  })
  return document.querySelectorAll('.asset-navigator *').length
}
