/*
 * Starts the client in Electron under its configured id and name.
 */
import { appId, productName } from '@/electron-builder.json'
import { startClient } from '../main'
import { runInElectron } from './run-in-electron'

runInElectron(startClient, appId, productName)
