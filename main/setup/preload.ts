/*
 * Gives the setup page its API by passing createSetupApi to exposeBridge.
 */
import { exposeBridge } from '../desktop/electron/expose-bridge'
import { createSetupApi } from './setup-api'

exposeBridge(createSetupApi)
