/*
 * Groups the requests for the account, the service's offer and the user's settings. Most reads
 * pass the response through a check of its shape before callers see it. The writes of the model
 * and of the compaction threshold give `confirmWrite` both the request and a function that reads
 * the settings back through `readConfig`.
 */
import type { PromptCard } from '../records/prompt-card'
import type { CompactionSettings, ModelInfo, UserConfig } from '../records/user'
import { sessionsRequest } from '../requests/request-variants'
import { confirmWrite, holds } from './confirm-write'
import { put, query } from './endpoint-helpers'
import { readAccount, readModel, readPromptCard } from './readers/sessions'
import { expectLists, expectRecord } from './responses'

const readConfig = (signal?: AbortSignal) => expectRecord<UserConfig>(sessionsRequest('/user/config', { signal }))

/** The account, what the service offers and the user's settings. */
export const configurationApi = {
  // Typed as unknown because the response is not checked here; the caller has to narrow it.
  capabilities: (signal?: AbortSignal) => sessionsRequest<unknown>('/capabilities', { signal }),
  homepageCards: (locale: string, signal?: AbortSignal) =>
    expectLists<{ cards: PromptCard[] }>(sessionsRequest(`/homepage-cards${query({ locale })}`, { signal }), {
      cards: readPromptCard,
    }),
  /** A 401 here does not emit the sign-out event; the caller handles it. */
  me: (signal?: AbortSignal) => expectRecord(sessionsRequest('/auth/me', { signal }), readAccount),
  models: (signal?: AbortSignal) =>
    expectLists<{ models: ModelInfo[]; default_model_id: string }>(sessionsRequest('/models', { signal }), {
      models: readModel,
    }),
  userConfig: readConfig,
  updateUserConfig: (config: { model_id: string; thinking_level?: string }) =>
    confirmWrite(sessionsRequest<unknown>('/user/config', put(config)), async () => holds(await readConfig(), config)),
  // Unlike the other two writes, this one is not read back, and it can be aborted.
  updateUserLocale: (locale: string, signal?: AbortSignal) =>
    sessionsRequest<{ locale: string }>('/user/config/locale', { ...put({ locale }), signal }),
  /** Null restores the service's default threshold. */
  updateCompaction: (thresholdPercent: number | null) =>
    confirmWrite(
      sessionsRequest<CompactionSettings>('/user/config/compaction', put({ threshold_percent: thresholdPercent })),
      async () => {
        const { compaction } = await readConfig()
        // A default threshold is compared as null, the value that asks for it, even if the service
        // also reports a number. Without a compaction record `kept` is undefined, which matches
        // neither null nor a number.
        const kept = compaction?.uses_default ? null : compaction?.threshold_percent
        return kept === thresholdPercent ? compaction : undefined
      },
    ),
}
