import axios from 'axios'
import { onBeforeUnmount, onMounted, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { STORAGE_KEYS } from '@/common/storage-keys'
import { settings } from '@/renderer/utils/settings'
import { getToken } from './stored-login'

const CLI_SESSION_URL = `http://127.0.0.1:${settings.ports.backend}/api/v1/clientFeatures/cli-session`

/** Bypasses the shared client so that a failure never signs the user out. The next trigger retries. */
function post(token: string, signal?: AbortSignal): void {
  const headers = token ? { Authorization: token } : {}
  axios.post(CLI_SESSION_URL, undefined, { headers, signal, timeout: 8000 }).catch(() => undefined)
}

/** Keeps the local backend's CLI session equal to the login token while the current route requires a login. */
export function syncCliSession(requiresAuth: MaybeRefOrGetter<boolean>): void {
  let mounted = false
  let lastSent = ''
  let sessionSet = false
  let inFlight: AbortController | undefined
  let timers: ReturnType<typeof setInterval>[] = []

  const wanted = () => (toValue(requiresAuth) ? getToken() : '')

  function sync(forced = false): void {
    if (!mounted) return
    const token = wanted()
    if (!forced && token === lastSent) return
    lastSent = token
    if (!token && !sessionSet) return
    sessionSet = token !== ''
    inFlight?.abort()
    inFlight = new AbortController()
    post(token, inFlight.signal)
  }

  const onFocus = () => sync(true)
  // A null key means that the other window cleared the whole storage.
  const onStorage = ({ key }: StorageEvent) => {
    if (key === STORAGE_KEYS.token || key === null) sync()
  }

  watch(
    () => toValue(requiresAuth),
    () => sync(),
  )

  onMounted(() => {
    mounted = true
    sync()
    timers = [setInterval(sync, 1000), setInterval(() => wanted() && sync(true), 30_000)]
    window.addEventListener('focus', onFocus)
    window.addEventListener('storage', onStorage)
  })

  onBeforeUnmount(() => {
    mounted = false
    inFlight?.abort()
    timers.forEach(clearInterval)
    window.removeEventListener('focus', onFocus)
    window.removeEventListener('storage', onStorage)
    if (sessionSet) post('')
  })
}
