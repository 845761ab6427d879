import { sessionsApi } from '@/renderer/research/foundation/endpoints/sessions-api'
import type { UserConfig } from '@/renderer/research/foundation/records/user'
import { errorText, type SessionCore } from '../core'

/** The user's model, thinking level and compaction threshold: shown optimistically, saved sequentially. */
export function createModelConfig(core: SessionCore) {
  const { state } = core
  let chain = Promise.resolve()
  let lastSaved: UserConfig | null = null
  let latest = 0
  let hasFailed = false

  core.onClear(() => {
    chain = Promise.resolve()
    lastSaved = null
    latest++
    hasFailed = false
  })

  async function configSaved(): Promise<boolean> {
    await chain
    return !hasFailed
  }

  async function setConfig(patch: Partial<UserConfig>): Promise<void> {
    lastSaved ??= state.config
    const next = withValidLevel({ ...state.config, ...patch })
    const number = ++latest
    const isSameAccount = core.captureAccount()
    const isCurrent = () => isSameAccount() && core.isTokenCurrent
    state.config = next
    hasFailed = false

    const save = async () => {
      if (!isCurrent()) return
      try {
        const saved = await saveConfig(next, patch)
        if (!isCurrent()) return
        lastSaved = { ...next, ...saved }
        if (number === latest) state.config = { ...state.config, ...saved }
      } catch (error) {
        if (number === latest && isCurrent()) {
          state.config = lastSaved ?? { model_id: '' }
          hasFailed = true
          state.error = errorText(error)
        }
        if (patch.compaction) throw new Error(errorText(error))
      }
    }
    const saving = chain.then(save)
    // The caller gets the rejection; the save queue must continue.
    chain = saving.catch(() => {})
    await saving
  }

  /** The level, if the model supports it. */
  function withValidLevel(config: UserConfig): UserConfig {
    const model = state.models.find(({ id }) => id === config.model_id)
    if (!model || model.thinking?.levels.includes(config.thinking_level ?? '')) return config
    return { ...config, thinking_level: model.thinking?.default }
  }

  return { setConfig, configSaved }
}

async function saveConfig({ model_id, thinking_level }: UserConfig, { compaction }: Partial<UserConfig>) {
  if (compaction) {
    const threshold = compaction.uses_default ? null : compaction.threshold_percent
    return { compaction: await sessionsApi.updateCompaction(threshold) }
  }
  await sessionsApi.updateUserConfig({ model_id, ...(thinking_level && { thinking_level }) })
  return {}
}
