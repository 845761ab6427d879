/*
 * Hands startSetup to the Chromium runner and awaits it at top level.
 */
import { runInChromium } from '../desktop/run-in-chromium'
import { startSetup } from './setup'

await runInChromium(startSetup, 'Corvane Setup')
