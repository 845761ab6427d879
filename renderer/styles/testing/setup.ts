import './closed-ports'
import '../index.css'
import { acceptFullWidthNumbers } from '../../utils/full-width-numbers'
import { keepFocus } from '../../utils/keep-focus'
import { makeListsOneStop } from '../../utils/list-stops'
import { guardPresses } from '../../utils/press-guard'

// As in the client, where the page entry does it.
guardPresses()
acceptFullWidthNumbers((text) => dispatchEvent(new CustomEvent('refused', { detail: text })))
keepFocus()
makeListsOneStop()
