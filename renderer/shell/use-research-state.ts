import { defineStore } from 'pinia'
import { ref } from 'vue'

export const DEFAULT_RESEARCH_PATH = '/chat'

/** Where the user left the research area; the header's research tab leads back there. */
export const useResearchState = defineStore('researchState', () => {
  const activePath = ref('/')
  const reportRoute = (path: string) => {
    activePath.value = path
  }
  return { activePath, reportRoute }
})
