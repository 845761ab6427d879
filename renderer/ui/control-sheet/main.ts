import '../../styles/index.css'
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import ControlSheet from './ControlSheet.vue'

// Every control in every state, to hold against the pictures: open ui/control-sheet/index.html on the page server.
const theme = new URLSearchParams(location.search).get('theme') ?? 'dark'
document.documentElement.dataset.theme = theme
createApp(ControlSheet).use(createPinia()).mount('#app')
