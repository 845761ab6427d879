import './styles/index.css'
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { loadAnalyticsScript, syncAnalyticsIdentity } from './shell/analytics'
import App from './shell/App.vue'
import { router } from './shell/router'
import { getUserId, reportTelemetrySession, restoreAuthTokenToLocalStorage } from '@/renderer/shell/auth/session'
import { applySavedTheme } from './shell/theme'
import { guardHistory } from './utils/guard-history'
import { holdFields, leaveField } from './utils/hold-field'
import { keepFocus } from './utils/keep-focus'
import { makeListsOneStop } from './utils/list-stops'
import { countPresses } from './utils/note-press'
import { guardNumberFields } from './utils/number-fields'
import { guardPresses } from './utils/press-guard'
import { forgetPlaces, watchControls } from './utils/settled-controls'

async function restoreLogin(): Promise<void> {
  if (await restoreAuthTokenToLocalStorage()) void reportTelemetrySession()
  syncAnalyticsIdentity(getUserId())
}

async function bootstrapApp(): Promise<void> {
  // These guards listen in the order of their calls, and an event that one of them stops reaches none of the later ones:
  // every press is counted, also one that is dropped, and a dropped one does nothing else.
  countPresses()
  holdFields()
  guardPresses(() => {
    void import('./research/foundation/refused-press').then(({ tellRefusedPress }) => tellRefusedPress())
  })
  watchControls()
  // The setup program's bridge lacks these methods.
  globalThis.desktopApi?.onWindowShown?.(forgetPlaces)
  globalThis.desktopApi?.onBeforeWindowClose?.(leaveField)
  guardNumberFields((text) => {
    void import('./research/foundation/refused-number').then(({ tellRefusedNumber }) => tellRefusedNumber(text))
  })
  guardHistory()
  keepFocus()
  makeListsOneStop()
  loadAnalyticsScript()
  applySavedTheme()
  // If the login cannot be restored, the router redirects to the login page.
  await restoreLogin().catch(() => undefined)
  const app = createApp(App)
  // Vue only prints an error that no component handled; reported as uncaught, it reaches the main process's log.
  app.config.errorHandler = (error) => reportError(error)
  app.use(createPinia()).use(router).mount('#app')
}

void bootstrapApp()
