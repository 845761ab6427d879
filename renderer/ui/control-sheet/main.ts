import '../../styles/index.css'
import { createPinia } from 'pinia'
import { createApp } from 'vue'
import ControlSheet from './ControlSheet.vue'

// Every control in every state: open ui/control-sheet/index.html on the page server,
// with ?theme=light for the other theme. Force :hover and :focus on the classes to-hover and to-focus.
const theme = new URLSearchParams(location.search).get('theme') ?? 'dark'
document.documentElement.dataset.theme = theme
createApp(ControlSheet).use(createPinia()).mount('#app')
