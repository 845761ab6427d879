/*
 * Puts the API made by createDesktopApi into the page as the preload script runs.
 */
import { createDesktopApi } from '@/main/bridge/desktop-api'
import { exposeBridge } from './expose-bridge'

exposeBridge(createDesktopApi)
