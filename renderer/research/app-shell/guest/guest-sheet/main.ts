import '@/renderer/styles/index.css'
import { createApp, h } from 'vue'
import { showLocale, type ResearchLocale } from '@/renderer/research/foundation/i18n'
import GuestWorkspace from '../GuestWorkspace.vue'

// The client always has a login, so the guest screen is shown here: open research/app-shell/guest/guest-sheet/index.html
// on the page server, optionally with ?edition=zwk, ?theme=light and ?locale=en.
const query = new URLSearchParams(location.search)
showLocale((query.get('locale') ?? 'zh-CN') as ResearchLocale)
createApp(() =>
  h('div', { class: 'yune-next-root', 'data-theme': query.get('theme') ?? 'dark', style: 'height: 100vh' }, [
    h(GuestWorkspace, { edition: query.get('edition') ?? 'corvane' }),
    h('div', { id: 'yune-next-overlay-root' }),
  ]),
).mount('#app')
