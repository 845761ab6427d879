import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type { UserConfig } from '@/renderer/research/foundation/records/user'
import { errorText, type SessionCore } from '../core'
import { conversationOnScreen } from '../on-screen'
import type { SessionState } from '../state'

const newSaves = () => ({
  chain: Promise.resolve(),
  pending: 0,
  /** The number of each part's last save. */
  latest: { model: 0, compaction: 0 },
  hasFailed: false,
  lastSaved: { model_id: '' } as UserConfig,
})

/** Saves run one after another. They outlive the page that made them, so the next page waits for them too. */
let saves = newSaves()

export type ModelConfig = ReturnType<typeof createModelConfig>

/** The user's model, thinking level and compaction threshold: shown optimistically, saved sequentially. */
export function createModelConfig(core: SessionCore) {
  const { state } = core

  core.onClear(() => {
    saves = newSaves()
  })

  /** Waits for the saves; false when the last one failed. */
  async function configSaved(): Promise<boolean> {
    await saves.chain
    return !saves.hasFailed
  }

  async function setConfig(patch: Partial<UserConfig>): Promise<void> {
    const own = saves
    if (own.pending === 0) own.lastSaved = state.config
    const next = withValidLevel({ ...state.config, ...patch })
    const part = patch.compaction ? 'compaction' : 'model'
    const number = ++own.latest[part]
    state.config = next
    own.hasFailed = false

    /** Unless the user has changed the same part again. The other part may still be on its way. */
    const show = (saved: Partial<UserConfig>, fields: Partial<SessionState> = {}) => {
      const shown = conversationOnScreen()?.core.state
      if (shown && own === saves && number === own.latest[part])
        Object.assign(shown, { ...fields, config: { ...shown.config, ...saved } })
    }
    const save = async () => {
      if (!core.isTokenCurrent) return
      try {
        const saved = await saveConfig(next, patch)
        own.lastSaved = { ...own.lastSaved, ...saved }
        show(saved)
      } catch (error) {
        if (number === own.latest[part]) own.hasFailed = true
        const { model_id, thinking_level, compaction } = own.lastSaved
        show(patch.compaction ? { compaction } : { model_id, thinking_level }, { error: errorText(error) })
        if (patch.compaction) throw new Error(errorText(error))
      }
    }
    own.pending++
    const saving = own.chain.then(save).finally(() => {
      own.pending--
    })
    // The caller gets the rejection; the save queue must continue.
    own.chain = saving.catch(() => {})
    await saving
  }

  /** The level, if the model supports it. */
  function withValidLevel(config: UserConfig): UserConfig {
    const model = state.models.find(({ id }) => id === config.model_id)
    if (!model || model.thinking?.levels.includes(config.thinking_level ?? '')) return config
    return { ...config, thinking_level: model.thinking?.default }
  }

  return { setConfig, configSaved, isSaving: () => saves.pending > 0, hasFailed: () => saves.hasFailed }
}

/** Returns the part of the configuration that the service has now. */
async function saveConfig(
  { model_id, thinking_level }: UserConfig,
  { compaction }: Partial<UserConfig>,
): Promise<Partial<UserConfig>> {
  if (compaction) {
    const threshold = compaction.uses_default ? null : compaction.threshold_percent
    return { compaction: await sessionsApi.updateCompaction(threshold) }
  }
  await sessionsApi.updateUserConfig({ model_id, ...(thinking_level && { thinking_level }) })
  return { model_id, thinking_level }
}
