import { computed, onMounted, onUnmounted, ref } from 'vue'
import { STORAGE_KEYS } from '@/common/storage-keys'
import { getToken, getUserId } from '@/renderer/shell/auth/session'
import { probeCliEntry, type CliEntryStatus } from '@/renderer/trading/api/cli-entry-api'

const PROBE_EVERY_MS = 60_000
const LOGIN_CHECK_MS = 1000
/** Retry delays while there is no decision for the current login. */
const RETRY_AFTER_MS = [3000, 10_000, 30_000]

// One decision for the whole window, kept up to date while any component uses it.
const decision = ref<'unknown' | 'allowed' | 'denied'>('unknown')
const cliEntryVisible = computed(() => decision.value === 'allowed')
let loginKey = ''
let loginGeneration = 0
let users = 0
let probing: AbortController | undefined
let retries = 0
let retryTimer: ReturnType<typeof setTimeout> | undefined
let timers: ReturnType<typeof setInterval>[] = []

/** Token and user id as one string; empty without a login. */
function readLoginKey(): string {
  try {
    const token = getToken()
    return token && JSON.stringify([token, getUserId()])
  } catch {
    // Unreadable storage counts as signed out.
    return ''
  }
}

/** Forgets the decision when it was made for another login. */
function syncLogin(): string {
  const key = readLoginKey()
  if (key !== loginKey) {
    loginKey = key
    loginGeneration += 1
    probing?.abort()
    probing = undefined
    forgetRetries()
    decision.value = 'unknown'
  }
  return key
}

function forgetRetries(): void {
  clearTimeout(retryTimer)
  retryTimer = undefined
  retries = 0
}

async function probe(): Promise<void> {
  if (users === 0 || !syncLogin() || probing) return
  const askedFor = loginKey
  const own = new AbortController()
  probing = own
  const status = await probeCliEntry(own.signal)
  if (probing !== own) return
  probing = undefined
  if (readLoginKey() === askedFor) apply(status)
  else void probe()
}

const startProbe = () => void probe()

function apply(status: CliEntryStatus): void {
  if (status === 'unavailable') return retryLater()
  forgetRetries()
  decision.value = status
}

function retryLater(): void {
  if (users === 0 || decision.value !== 'unknown' || retryTimer !== undefined || retries >= RETRY_AFTER_MS.length)
    return
  retryTimer = setTimeout(() => {
    retryTimer = undefined
    void probe()
  }, RETRY_AFTER_MS[retries++])
}

function checkLogin(): void {
  if (readLoginKey() !== loginKey) void probe()
}

function onStorage({ key }: StorageEvent): void {
  // A null key means that another window cleared the whole storage.
  if (key === null || key === STORAGE_KEYS.token || key === STORAGE_KEYS.userId) checkLogin()
}

function addUser(): void {
  users += 1
  if (users === 1) {
    if (decision.value === 'unknown') retries = 0
    timers = [setInterval(startProbe, PROBE_EVERY_MS), setInterval(checkLogin, LOGIN_CHECK_MS)]
    window.addEventListener('focus', startProbe)
    window.addEventListener('online', startProbe)
    window.addEventListener('storage', onStorage)
  }
  void probe()
}

function removeUser(): void {
  users -= 1
  if (users > 0) return
  timers.forEach(clearInterval)
  clearTimeout(retryTimer)
  retryTimer = undefined
  window.removeEventListener('focus', startProbe)
  window.removeEventListener('online', startProbe)
  window.removeEventListener('storage', onStorage)
}

/** Whether the signed-in user may trade accounts through the CLI. */
export function useCliEntryGate() {
  let isMounted = false
  syncLogin()
  onMounted(() => {
    isMounted = true
    addUser()
  })
  onUnmounted(() => {
    isMounted = false
    removeUser()
  })

  /** Also checks that the decision belongs to the current login. */
  function canUseCliEntry(): boolean {
    if (loginKey && loginKey === readLoginKey()) return isMounted && cliEntryVisible.value
    syncLogin()
    if (isMounted) void probe()
    return false
  }

  /** Call before an action's first await. The guard returns false once the login has changed. */
  function captureSessionGuard(): () => boolean {
    const key = syncLogin()
    const generation = loginGeneration
    return () => isMounted && key !== '' && generation === loginGeneration && key === readLoginKey()
  }

  return { cliEntryVisible, canUseCliEntry, captureSessionGuard }
}
