import { computed, reactive, shallowReactive } from 'vue'
import { useLatest } from './use-latest'

type Read<Result> = (signal: AbortSignal) => Promise<Result>

/** How the reads of a list went: what its view needs besides the rows. */
export interface ReadState {
  /** The user waits for a load. */
  readonly loading: boolean
  /** Why the last read failed; empty while the next one loads. */
  readonly failure: string
  /** Repeats the read that failed, or one that seems to hang. */
  retry(): unknown
}

/** For the first read of data whose failures are said elsewhere. */
export const FIRST_READ: ReadState = { loading: true, failure: '', retry: () => undefined }

export type ReadOutcome = 'loaded' | 'failed' | 'stale'

/**
 * The data of a list or record that a page reads, and how its reads went. A failure keeps the data, and is told from
 * an empty list. `reasonOf` puts an error into words. `capture` is called before a read; its result tells whether the
 * response still belongs to the user who asked.
 */
export function useListState<Data>(
  empty: Data,
  reasonOf: (error: unknown) => string,
  capture: () => () => boolean = () => () => true,
) {
  const latest = useLatest()
  let repeat: (() => Promise<ReadOutcome>) | undefined

  const state = shallowReactive({
    data: empty,
    loading: false,
    failure: '',
    /** Undefined once a read has succeeded. */
    error: undefined as unknown,
    load,
    refresh,
    retry: () => repeat?.(),
    show,
    amend,
    announce,
    abort,
    clear,
  })

  async function run<Result>(
    guard: typeof latest.refresh,
    read: Read<Result>,
    merge: (result: Result) => Data,
  ): Promise<ReadOutcome> {
    const isCurrent = capture()
    try {
      const response = await guard(async (signal) => ({ result: await read(signal) }))
      if (!response || !isCurrent()) return 'stale'
      show(merge(response.result))
      return 'loaded'
    } catch (error) {
      if (!isCurrent()) return 'stale'
      repeat = () => load(read, merge)
      Object.assign(state, { loading: false, failure: reasonOf(error), error })
      return 'failed'
    }
  }

  /**
   * For different data (another filter, page or selection), after a command, and for the first read. `merge` makes the
   * new data of the response.
   */
  function load<Result>(read: Read<Result>, merge: (result: Result) => Data): Promise<ReadOutcome> {
    repeat = () => load(read, merge)
    Object.assign(state, { loading: true, failure: '' })
    return run(latest, read, merge)
  }

  /**
   * For the same data again, as in a poll: it neither shows as loading nor starves a slow load. Its failure shows at
   * once, since a load that hangs would never tell.
   */
  function refresh<Result>(read: Read<Result>, merge: (result: Result) => Data): Promise<ReadOutcome> {
    return run(latest.refresh, read, merge)
  }

  /** For a read, and for newer data that came another way. */
  function show(data: Data): void {
    Object.assign(state, { data, loading: false, failure: '', error: undefined })
  }

  /** For newer data that says nothing of a read that goes on or has failed. */
  function amend(data: Data): void {
    state.data = data
  }

  /** A load will follow soon, as after a pause in typing: it shows as loading already, and earlier reads are stale. */
  function announce(): void {
    latest.abort()
    Object.assign(state, { loading: true, failure: '' })
  }

  /** Makes every read in flight stale. */
  function abort(): void {
    latest.abort()
    state.loading = false
  }

  /** Call when the data no longer belongs to what is selected. */
  function clear(): void {
    abort()
    repeat = undefined
    Object.assign(state, { data: empty, failure: '', error: undefined })
  }

  // Only the methods write.
  return state as Readonly<typeof state>
}

/**
 * Reads that follow one another, as one. The last can be repeated alone; after an earlier one, those behind it are
 * missing as well, so `restart` runs them all.
 */
export function joinReads(reads: () => readonly ReadState[], restart: () => unknown): ReadState {
  const failed = computed(() => reads().find(({ failure }) => failure))
  return reactive({
    loading: computed(() => reads().some(({ loading }) => loading)),
    failure: computed(() => failed.value?.failure ?? ''),
    retry: () => (failed.value && failed.value === reads().at(-1) ? failed.value.retry() : restart()),
  })
}
