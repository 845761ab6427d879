import './styles/index.css'
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import { loadAnalyticsScript, syncAnalyticsIdentity } from './shell/analytics'
import App from './shell/App.vue'
import { router } from './shell/router'
import { getUserId, reportTelemetrySession, restoreAuthTokenToLocalStorage } from '@/renderer/shell/auth/session'
import { applySavedTheme } from './shell/theme'

async function restoreLogin(): Promise<void> {
  if (await restoreAuthTokenToLocalStorage()) void reportTelemetrySession()
  syncAnalyticsIdentity(getUserId())
}

async function bootstrapApp(): Promise<void> {
  loadAnalyticsScript()
  applySavedTheme()
  // Without a restored login the page asks for one.
  await restoreLogin().catch(() => undefined)
  createApp(App).use(createPinia()).use(router).mount('#app')
}

void bootstrapApp()
