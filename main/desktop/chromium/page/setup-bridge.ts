/*
 * Puts into the page the API that `createSetupApi` builds from the facts.
 */
import { createSetupApi } from '@/main/setup/setup-api'
import type { BridgeFacts } from '../page-facts'
import { exposeBridge } from './expose-bridge'

export const install = (facts: BridgeFacts) => exposeBridge(createSetupApi, facts)
