import '@/renderer/styles/index.css'
import { createApp } from 'vue'
import { showLocale, type ResearchLocale } from '../../i18n'
import KitSheet from './KitSheet.vue'

// Every control in every state: open research/foundation/kit/kit-sheet/index.html on the page server,
// optionally with ?theme=light, ?locale=en and ?font=18.
const wish = new URLSearchParams(location.search)
showLocale((wish.get('locale') ?? 'zh-CN') as ResearchLocale)
createApp(KitSheet, { theme: wish.get('theme') ?? 'dark', fontSize: Number(wish.get('font') ?? 16) }).mount('#app')
