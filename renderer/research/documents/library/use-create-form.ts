import { computed, onScopeDispose, proxyRefs, reactive, ref, watch } from 'vue'
import { useCapabilities } from '@/renderer/research/foundation/capabilities'
import { factorsApi } from '@/renderer/research/foundation/endpoints/factors-api'
import { strategiesApi } from '@/renderer/research/foundation/endpoints/strategies-api'
import { isUncertain } from '@/renderer/research/foundation/errors/api-error'
import { useI18n } from '@/renderer/research/foundation/i18n'
import { defaultMarket, orderedMarkets } from '@/renderer/research/foundation/markets'
import { randomUuid } from '@/renderer/research/foundation/random-uuid'
import type { ResearchAsset, ResearchAssetKind } from '@/renderer/research/foundation/records/assets'
import type { CodeType } from '@/renderer/research/foundation/records/values'
import { errorText } from '@/renderer/research/results/records/readers'
import { descriptionProblem, hasText, nameProblem } from '../shared/asset-kinds'
import { libraryTexts } from './library-texts'

const MAY_EXIST = [
  '未收到创建结果，策略可能已经创建。列表已刷新，请先核对再重试。',
  '未收到建立結果，策略可能已經建立。清單已重新整理，請先核對再重試。',
  'No result arrived, so the strategy may exist already. The list was reloaded: check it before you retry.',
] as const

export interface CreateFormOptions {
  kind: ResearchAssetKind
  userId(): string
  mayLeave(): Promise<boolean>
  /** True while the user waits for the new asset, which then opens. */
  onCreatingChange(isCreating: boolean): void
  /** `isAwaited` is false when the user has left the dialog meanwhile. */
  onCreated(asset: ResearchAsset, isAwaited: boolean): void
  /** Why an attempt failed whose dialog the user has left. */
  onFailedUnseen(reason: string): void
  /** The asset may have been created although the request failed. */
  onUncertain(): void
}

export type CreateForm = ReturnType<typeof useCreateForm>

export function useCreateForm({
  kind,
  userId,
  mayLeave,
  onCreatingChange,
  onCreated,
  onFailedUnseen,
  onUncertain,
}: CreateFormOptions) {
  const { t } = useI18n()
  const capabilities = useCapabilities()
  const markets = computed((): string[] => orderedMarkets(capabilities))
  const fields = reactive({
    title: '',
    description: '',
    market: defaultMarket(capabilities) as string,
    codeType: 'python' as CodeType,
  })
  const isOpen = ref(false)
  const isCreating = ref(false)
  const nameTouched = ref(false)
  const createError = ref('')
  let isPageOpen = true
  /** Until it succeeds. */
  let lastAttempt: { fingerprint: string; requestId: string } | undefined

  const nameMessage = computed(() => {
    if (!hasText(fields.title)) return libraryTexts(kind, t).nameMissing
    return kind === 'factor' ? nameProblem(kind, fields.title, t) : null
  })
  const descriptionMessage = computed(() => descriptionProblem(kind, fields.description, t))

  /** A request that takes long goes on without its dialog, which shows it again when it is opened meanwhile. */
  function setOpen(open: boolean): void {
    isOpen.value = open
    if (!open || isCreating.value) return
    nameTouched.value = false
    createError.value = ''
  }

  function change(changes: Partial<typeof fields>): void {
    if (isCreating.value) return
    Object.assign(fields, changes)
    nameTouched.value ||= 'title' in changes
    if (kind === 'factor') createError.value = ''
  }

  function send(): Promise<ResearchAsset> {
    const { description, market, codeType } = fields
    const title = fields.title.trim()
    if (kind === 'strategy') {
      return strategiesApi.create({
        title,
        description: description.trim(),
        market,
        code: '',
        request_id: randomUuid(),
      })
    }
    // An unchanged retry repeats its id, so that a lost response cannot create the factor twice.
    const factor = { title, description, market, code: '', code_type: codeType }
    const fingerprint = JSON.stringify(factor)
    if (lastAttempt?.fingerprint !== fingerprint) lastAttempt = { fingerprint, requestId: randomUuid() }
    return factorsApi.create({ ...factor, request_id: lastAttempt.requestId })
  }

  async function createLibraryAsset(): Promise<void> {
    if (!isOpen.value || isCreating.value || capabilities.loading || !markets.value.includes(fields.market)) return
    nameTouched.value = true
    createError.value = nameMessage.value ?? descriptionMessage.value ?? ''
    if (createError.value) return

    const user = userId()
    let created: ResearchAsset | undefined
    isCreating.value = true
    try {
      if ((await mayLeave()) && isPageOpen) created = await send()
    } catch (failure) {
      const mayExist = isUncertain(failure)
      if (mayExist) onUncertain()
      // Repeating a factor's request is safe, a strategy's could create a second one.
      createError.value = mayExist && kind === 'strategy' ? t(...MAY_EXIST) : errorText(failure)
    }
    const isAwaited = isOpen.value && isPageOpen
    // Before the new document opens, because the route guard blocks while this is set.
    isCreating.value = false
    if (user !== userId()) return
    if (createError.value && !isAwaited) onFailedUnseen(createError.value)
    if (!created) return
    isOpen.value = false
    nameTouched.value = false
    lastAttempt = undefined
    Object.assign(fields, { title: '', description: '' })
    onCreated(created, isAwaited)
  }

  watch(
    () => isCreating.value && isOpen.value,
    (isAwaited) => onCreatingChange(isAwaited),
    { immediate: true, flush: 'sync' },
  )
  watch(markets, (offered) => {
    if (!offered.includes(fields.market)) fields.market = defaultMarket(capabilities)
  })
  onScopeDispose(() => {
    isPageOpen = false
    onCreatingChange(false)
  })

  return proxyRefs({
    fields,
    markets,
    isOpen,
    isCreating,
    nameTouched,
    isWaitingForMarkets: computed(() => capabilities.loading),
    createError,
    nameMessage,
    descriptionMessage,
    setOpen,
    change,
    submit: createLibraryAsset,
  })
}
