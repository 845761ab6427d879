/*
 * Puts into the page the API that `createDesktopApi` builds from the facts.
 */
import { createDesktopApi } from '@/main/bridge/desktop-api'
import type { BridgeFacts } from '../page-facts'
import { exposeBridge } from './expose-bridge'

export const install = (facts: BridgeFacts) => exposeBridge(createDesktopApi, facts)
