/*
 * Serves what the client needs to set itself up and keeps each user's settings. The fixed parts
 * come from the edition and the model list, while the settings live in a map in memory, so they
 * start afresh with every registration. All handlers for settings go through `configOf`, which
 * hands out the stored object itself; changing that object is how a setting is saved.
 */
import type { FastifyInstance } from 'fastify'
import type { ResearchContext } from './editions'
import { DEFAULT_MODEL_ID, MODELS } from './models'

const DEFAULT_THRESHOLD = 80

interface UserConfig {
  model_id: string
  thinking_level: string | null
  locale: string
  /**
   * Null means that the user has chosen nothing and the default applies.
   */
  threshold_percent: number | null
}

/** Capabilities, models, landing cards and the user's settings. */
export function registerConfiguration(api: FastifyInstance, { edition, userOf }: ResearchContext): void {
  const configs = new Map<number, UserConfig>()
  const configOf = (id: number): UserConfig => {
    // A function, so that each user gets an object of their own and one user's change does not
    // show up for another.
    const fresh = () => ({
      model_id: DEFAULT_MODEL_ID,
      thinking_level: null,
      locale: edition.capabilities.default_locale,
      threshold_percent: null,
    })
    if (!configs.has(id)) configs.set(id, fresh())
    return configs.get(id)!
  }
  // Tells a choice from the default even when the numbers agree: null gives 80 with `uses_default`
  // true, a chosen 80 gives 80 with false.
  const compaction = ({ threshold_percent: chosen }: UserConfig) => ({
    threshold_percent: chosen ?? DEFAULT_THRESHOLD,
    uses_default: chosen === null,
    default_threshold_percent: DEFAULT_THRESHOLD,
  })

  api.get('/capabilities', async () => edition.capabilities)
  api.get('/auth/me', async (request) => {
    const { id, username, phone } = userOf(request)
    // `||` also replaces an empty username by the phone number, which `??` would not do.
    return { user: { id: String(id), username: username || phone } }
  })
  api.get('/models', async () => ({ models: MODELS, default_model_id: DEFAULT_MODEL_ID }))
  api.get('/homepage-cards', async (request) => ({
    cards: edition.cards((request.query as { locale?: string }).locale ?? ''),
  }))

  api.get('/user/config', async (request) => {
    const config = configOf(userOf(request).id)
    const { model_id, thinking_level, locale } = config
    return { model_id, thinking_level, locale, compaction: compaction(config) }
  })
  api.put('/user/config', async (request, reply) => {
    // Leaving out `thinking_level` resets it to null, so a level chosen for the previous model
    // does not carry over to the next.
    const { model_id, thinking_level = null } = request.body as Pick<UserConfig, 'model_id'> & Partial<UserConfig>
    Object.assign(configOf(userOf(request).id), { model_id, thinking_level })
    return reply.code(204).send()
  })
  api.put('/user/config/locale', async (request) => {
    const { locale } = request.body as UserConfig
    configOf(userOf(request).id).locale = locale
    return { locale }
  })
  api.put('/user/config/compaction', async (request) => {
    const { threshold_percent } = request.body as UserConfig
    const config = configOf(userOf(request).id)
    // Null is stored as it is and returns the user to the default.
    config.threshold_percent = threshold_percent
    return compaction(config)
  })
}
