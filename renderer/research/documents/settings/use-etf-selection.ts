/*
 * Edits a list of ETF codes that the parent owns: changes are passed to onChange as a new list and
 * come back through `props.value`. Pasted text is parsed, checked against the size limit,
 * confirmed by the catalog and then added in one step. Names are collected on the side from the
 * defaults, from lookups and from whatever the caller gives to cacheNames; a missing one does not
 * hinder the selection.
 */
import { computed, proxyRefs, reactive, ref, watch } from 'vue'
import { useI18n } from '@/renderer/research/foundation/i18n'
import type { MarketInstrument } from '@/renderer/research/market/api/records'
import { MAX_ETF_SYMBOLS } from '@/renderer/research/results/parameters/validation'
import { useLatest } from '@/renderer/utils/use-latest'
import { DEFAULT_ETF_CODES, DEFAULT_ETF_UNIVERSE, lookUpEtfs, parseEtfCodes } from './etf-catalog'

export interface EtfSelectionProps {
  value: readonly string[]
  disabled?: boolean
  onChange: (symbols: string[]) => void
}

/** Adds and removes codes. Pasted codes are added all or not at all, after the catalog has confirmed them. */
export function useEtfSelection(props: EtfSelectionProps, isOpen: () => boolean) {
  const { t } = useI18n()
  // Separate from nameLookup, so that fetching names does not replace a running verification.
  const verification = useLatest()
  const nameLookup = useLatest()
  const names = reactive(new Map<string, string>())
  const pasteText = ref('')
  const error = ref('')
  const isVerifying = ref(false)
  const isLocked = computed(() => !!props.disabled || isVerifying.value)

  function cacheNames(items: readonly MarketInstrument[]): void {
    for (const { symbol, name } of items) if (name) names.set(symbol, name)
  }
  cacheNames(DEFAULT_ETF_UNIVERSE)

  /** The selection with these codes; undefined, with the error shown, when that is too many. */
  function selectionWith(codes: readonly string[]): string[] | undefined {
    // The limit applies to the union, so a code that is already selected does not count twice.
    const selection = [...new Set([...props.value, ...codes])]
    const fits = selection.length <= MAX_ETF_SYMBOLS
    error.value = fits ? '' : t('最多选择 500 只 ETF', '最多選擇 500 隻 ETF', 'Select up to 500 ETFs')
    return fits ? selection : undefined
  }

  function add(codes: readonly string[]): boolean {
    // Looks at `disabled` and not at isLocked, because addPasted calls this while isVerifying is
    // still true.
    const selection = props.disabled ? undefined : selectionWith(codes)
    if (selection) props.onChange(selection)
    return selection !== undefined
  }

  function remove(code: string): void {
    if (!isLocked.value) props.onChange(props.value.filter((selected) => selected !== code))
  }

  async function addPasted(): Promise<void> {
    if (isLocked.value || pasteText.value.trim() === '') return
    const { symbols, invalid } = parseEtfCodes(pasteText.value)
    if (invalid.length > 0) {
      error.value = `${t('代码格式无效', '代碼格式無效', 'Invalid code format')}: ${invalid.join(', ')}`
      return
    }
    // Refuses a list that is too long before any request is made. add checks again later, since
    // the selection may have changed during the lookup.
    if (!selectionWith(symbols)) return
    isVerifying.value = true
    try {
      // The default codes count as confirmed and are not looked up.
      const unknown = symbols.filter((code) => !DEFAULT_ETF_CODES.includes(code))
      const lookup = await verification((signal) => lookUpEtfs(unknown, signal))
      // Without a result this verification was ended from outside. It must not touch isVerifying
      // any more; the watcher on `disabled` resets that flag when it aborts.
      if (!lookup) return
      cacheNames(lookup.found)
      if (lookup.missing.length > 0) {
        error.value = `${t('ETF 名录中未找到，请核对', 'ETF 名錄中未找到，請核對', 'Not found in the ETF catalog')}: ${lookup.missing.join(', ')}`
      } else if (add(symbols)) pasteText.value = ''
    } catch {
      // Whatever the cause, the user can only retry.
      error.value = t(
        'ETF 名录校验失败，未添加，请重试。',
        'ETF 名錄驗證失敗，未新增，請重試。',
        'ETF catalog validation failed. Nothing was added; retry.',
      )
    }
    isVerifying.value = false
  }

  // Runs synchronously, so that it cannot wipe an error that is set after the text in the same
  // tick.
  watch(pasteText, () => (error.value = ''), { flush: 'sync' })
  watch(
    () => props.disabled,
    () => {
      // A change of `disabled` in either direction ends the verification, and nothing is added.
      verification.abort()
      isVerifying.value = false
    },
  )
  watch([isOpen, () => props.value], async () => {
    // With no codes lookUpEtfs sends no request. The call is made all the same, so that it takes
    // the place of a lookup that is still running.
    const unnamed = isOpen() ? props.value.filter((code) => !names.has(code)) : []
    // A code without a name is still listed.
    const lookup = await nameLookup((signal) => lookUpEtfs(unnamed, signal)).catch(() => undefined)
    cacheNames(lookup?.found ?? [])
  })

  return proxyRefs({ names, pasteText, error, isVerifying, isLocked, cacheNames, add, remove, addPasted })
}
