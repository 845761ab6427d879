/*
 * Drives a page that offers an update and then sends the user on to where the page was opened
 * from. `load` obtains a version record and a plan, then either marks the page ready or moves
 * straight on when the plan holds no update. `update` runs the backend job before the client job
 * and ends in `proceed`, as does skipping the update. Marks on the record decide whether `proceed`
 * resumes the startup, returns to the running client or shows the login. The view receives the
 * reactive state as read-only, and `leave` aborts one signal that the asynchronous steps check
 * before they touch the page again.
 */
import { reactive, readonly } from 'vue'
import type { ContinueResult, DesktopApi } from '@/common/bridge'
import type { ApiEnvelope } from '@/common/envelope'
import { computeUpdatePlan, packageKey, type OfferedVersion, type UpdatePlan } from '@/common/updates'
import { runUpdateJob, UNFINISHED, type JobPhase } from './update-job'

export interface UpdatePageDependencies {
  api: DesktopApi | undefined
  /** The web view's own name of the system. */
  systemText: string
  clientBuildId: string
  readLatestVersion(): Promise<ApiEnvelope<OfferedVersion>>
  showLogin(): unknown
}

const NOT_AVAILABLE = '更新服务暂时不可用，请重试。'

/** State and actions of the page that updates the backend and then the client. */
export function createUpdatePage({
  api,
  systemText,
  clientBuildId,
  readLatestVersion,
  showLogin,
}: UpdatePageDependencies) {
  const onWindows = api?.platform === 'win32' || /win/i.test(systemText)
  const left = new AbortController()
  // A first value: `computePlan` replaces it when `getAppInfo` reports a platform. A record that
  // brings its own valid plan skips that step, so this value then picks the package.
  let platform: string = api?.platform ?? (onWindows ? 'win32' : 'unknown')
  let record: OfferedVersion | undefined
  let plan: UpdatePlan | undefined
  let loading = false

  const state = reactive({
    onWindows,
    required: false,
    /** The update is offered over the main window, where strategies may be running. */
    whileTrading: false,
    /** Files are being replaced: the page must stay. */
    installing: false,
    notes: [] as string[],
    ready: false,
    loadError: '',
    actionError: '',
    updating: false,
    continuing: false,
    progressShown: false,
    percent: 0,
    phase: 'idle' as JobPhase | 'idle',
    message: '',
    backendJob: false,
  })
  const isLeft = () => left.signal.aborted
  const fromStartup = () => record?._fromStartup === true
  const fromMain = () => !fromStartup() && record?._fromMain === true

  async function load(): Promise<void> {
    // A second call during a running load is dropped, so two answers cannot compete over `record`
    // and `plan`.
    if (loading || isLeft()) return
    loading = true
    state.loadError = ''
    try {
      // A pending update from the desktop API wins; the latest version is requested only when
      // there is none.
      const found = (await api?.getPendingUpdate()) ?? (await readRecord())
      if (found) await apply(found)
      else await proceed()
    } catch {
      if (!isLeft()) state.loadError = '暂时无法读取更新信息，请重试。'
    } finally {
      loading = false
    }
  }

  /** Undefined when the backend does not respond: the client continues without an update. */
  async function readRecord(): Promise<OfferedVersion | undefined> {
    const response = await readLatestVersion().catch(() => undefined)
    return response?.code === 0 || response?.code === 200 ? response.data : undefined
  }

  async function apply(found: OfferedVersion): Promise<void> {
    // A plan that comes with the record is used only if its four marks are booleans; otherwise it
    // is computed from the installed versions.
    const decided = isPlan(found._updatePlan) ? found._updatePlan : await computePlan(found)
    if (isLeft()) return
    if (!decided) throw new Error('更新信息不完整')
    record = found
    // A copy, because `update` clears `server` after the backend job and must not alter the plan
    // inside the record.
    plan = { ...decided }
    state.required = plan.required
    state.whileTrading = fromMain()
    state.notes = Array.isArray(found.release_notes)
      ? found.release_notes.filter((note) => typeof note === 'string')
      : []
    if (plan.hasUpdate) state.ready = true
    else await proceed()
  }

  async function computePlan(found: OfferedVersion): Promise<UpdatePlan | null> {
    const app = await api?.getAppInfo()
    platform = app?.platform ?? platform
    // Without a reported client version the comparison runs against 0.0.0, while a missing backend
    // version is passed on as undefined.
    return computeUpdatePlan(found, {
      clientVersion: app?.version || '0.0.0',
      clientBuildId,
      serverVersion: app?.backendVersion,
    })
  }

  async function update(): Promise<void> {
    if (!state.ready || !plan || state.updating || state.continuing) return
    state.updating = true
    state.progressShown = true
    state.actionError = ''
    try {
      if (plan.server) {
        await runJob('backend')
        // Remembered for a retry: if the client job fails after this, the next `update` goes
        // straight to the client and does not install the backend again.
        plan.server = false
      }
      if (plan.client) await runJob('client')
      if (isLeft()) return
      // `exit` does nothing while `installing` is set, so it is cleared before `proceed`, which
      // may be refused and leave the user on this page.
      state.installing = false
      state.updating = false
      await proceed()
    } catch (error) {
      // After `leave` an aborted job may still reject; that is dropped, as nobody sees the page
      // any more.
      if (!isLeft()) fail((error as Error).message || UNFINISHED)
    } finally {
      state.updating = false
    }
  }

  function fail(message: string): void {
    state.phase = 'error'
    state.message = message
    state.installing = false
  }

  async function runJob(part: 'backend' | 'client'): Promise<void> {
    if (!api || !record) throw new Error(NOT_AVAILABLE)
    const { latest_server_version: version, server_download_url, client_download_url } = record
    const onMac = platform === 'darwin'
    const url = part === 'backend' ? server_download_url?.[packageKey(platform)] : client_download_url?.darwin
    // Elsewhere than on macOS the main process finds the client's installer itself.
    if (!url && (part === 'backend' || onMac)) throw new Error('暂未获取到更新下载地址，请稍后重试。')

    state.backendJob = part === 'backend'
    // The backend job may have set this; the client download that follows must be free to be left
    // again until its own installation begins.
    state.installing = false
    state.phase = 'downloading'
    state.percent = 0
    state.message = state.backendJob ? '正在准备服务更新…' : '正在准备客户端更新…'
    await runUpdateJob({
      signal: left.signal,
      ...(part === 'backend'
        ? { subscribe: api.onUpdateBackendProgress, run: () => api.updateBackend(url!, version) }
        : {
            subscribe: api.onClientUpdateProgress,
            run: () => (onMac ? api.downloadClientUpdate(url) : api.downloadClientUpdate()),
          }),
      onReport({ phase, percent, message }) {
        state.phase = phase
        // A report without a percentage keeps the last one: after 40, a report with only a message
        // still shows 40 instead of falling back to 0.
        state.percent = percent ?? state.percent
        state.message = message
        // From here `exit` and `close` have no effect until the job fails, the next one starts or
        // the last one ends.
        if (phase === 'installing' || phase === 'merging') state.installing = true
      },
    })
  }

  /** Leaves the page: continues the start, returns to the running client, or shows the login. */
  async function proceed(): Promise<void> {
    if (state.continuing || isLeft()) return
    state.continuing = true
    state.actionError = ''
    try {
      if (fromStartup()) {
        if (!api) throw new Error('启动流程不可用')
        showRefusal(await api.continueStartupUpdate(), '暂时无法继续启动，请完成更新或重试。')
      } else if (fromMain()) {
        if (!api) throw new Error('更新恢复流程不可用')
        showRefusal(await api.continueRunningUpdate(), '暂时无法返回客户端，请重试更新。')
      } else {
        // Without the desktop API only the window mode is skipped; the login is still shown.
        await api?.setLoginWindowMode('login')
        await showLogin()
      }
    } catch {
      refuse(`暂时无法${fromMain() ? '返回客户端' : '继续启动'}，请重试；若仍未恢复，可退出后重新打开。`)
    } finally {
      state.continuing = false
    }
  }

  function showRefusal({ continued, message }: ContinueResult, otherwise: string): void {
    if (!continued) refuse(message || otherwise)
  }

  function refuse(reason: string): void {
    state.actionError = reason
    // The finished job's last message would promise a restart that does not come.
    if (state.progressShown) fail('')
  }

  async function exit(): Promise<void> {
    if (state.installing) return
    try {
      await api?.exitApp()
    } catch {
      state.actionError = '暂时无法退出，请稍后重试。'
    }
  }

  return {
    state: readonly(state),
    load,
    update,
    proceed,
    exit,
    /** The close icon skips an optional update of the running client, also while it downloads; anywhere else it exits. */
    close() {
      // `ready` is still false while loading and after a load error, so closing then exits instead
      // of skipping an update that was never offered.
      if (fromStartup() || state.required || !state.ready) return exit()
      return state.installing ? undefined : proceed()
    },
    leave: () => left.abort(),
  }
}

function isPlan(plan: UpdatePlan | undefined): plan is UpdatePlan {
  // A missing plan leaves `marks` undefined, and a missing mark is not a boolean, so a partial
  // plan is rejected too.
  const marks = plan && [plan.client, plan.server, plan.required, plan.hasUpdate]
  return marks !== undefined && marks.every((mark) => typeof mark === 'boolean')
}
