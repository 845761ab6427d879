import { onScopeDispose, ref } from 'vue'
import { abortableDelay } from './requests/core'

// The agent reads and writes what the service has. So what the user has typed is saved before the agent is asked for
// something. What is typed after that stays unsaved until the agent's run has ended: it could overwrite a later save
// without a conflict.

/** A save may hang. */
const PATIENCE_MS = 10_000

/** Begins to save what was typed until now. Undefined when there is nothing, or it cannot be saved. */
type Save = () => Promise<unknown> | undefined

const texts = new Set<Save>()
const saving = new Set<Promise<unknown>>()
const requests = ref(0)

/** For whatever holds text that the service may not have yet. */
export function saveForAgent(save: Save): void {
  texts.add(save)
  onScopeDispose(() => texts.delete(save), true)
}

/** Undefined when nothing is being saved. A failed save holds nothing back. */
export function saveOpenTexts(): Promise<unknown> | undefined {
  for (const save of texts) {
    const ended = save()
    if (!ended) continue
    const forget = () => saving.delete(ended)
    saving.add(ended)
    ended.then(forget, forget)
  }
  return saving.size > 0 ? Promise.race([allSaved(), abortableDelay(PATIENCE_MS)]) : undefined
}

/** Also what another request has begun to save meanwhile. */
async function allSaved(): Promise<void> {
  while (saving.size > 0) await Promise.allSettled(saving)
}

/** The agent was asked for something, and may begin at any moment: nothing is saved by itself. */
export const isAgentAsked = (): boolean => requests.value > 0

/** Until the page knows what has come of a request to the agent. */
export async function holdTexts<Outcome>(outcome: Outcome | Promise<Outcome>): Promise<Outcome> {
  requests.value++
  try {
    return await outcome
  } finally {
    requests.value--
  }
}

/** `ask` sends its request once the texts are `saved`. It ends when the page knows what has come of it. */
export const askAgent = <Outcome>(ask: (saved?: Promise<unknown>) => Promise<Outcome>): Promise<Outcome> =>
  holdTexts(ask(saveOpenTexts()))
