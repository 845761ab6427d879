/*
 * Starts the client in Chromium and waits until `startClient` has resolved.
 */
import { startClient } from '../main'
import { runInChromium } from './run-in-chromium'

await runInChromium(startClient)
