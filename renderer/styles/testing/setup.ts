import './closed-ports'
import '../index.css'
import { guardPresses } from '../../utils/press-guard'

// As in the client, where the page entry does it.
guardPresses()
