/*
 * Prepares the page for browser tests: the closed ports are imported first, so that modules loaded
 * later find these settings, then the styles and the global input behaviour.
 */
import './closed-ports'
import '../index.css'
import { holdFields } from '../../utils/hold-field'
import { keepFocus } from '../../utils/keep-focus'
import { makeListsOneStop } from '../../utils/list-stops'
import { guardNumberFields } from '../../utils/number-fields'
import { guardPresses } from '../../utils/press-guard'

// As in the client, where the page entry does it.
holdFields()
// Refusals become window events here, which a test can listen for.
guardPresses(() => dispatchEvent(new Event('press-refused')))
guardNumberFields((text) => dispatchEvent(new CustomEvent('refused', { detail: text })))
keepFocus()
makeListsOneStop()
