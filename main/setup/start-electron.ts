/*
 * Hands startSetup to the Electron runner with the identifier and name from the setup
 * configuration.
 */
import { appId, productName } from '@/electron-builder.setup.json'
import { runInElectron } from '../desktop/run-in-electron'
import { startSetup } from './setup'

runInElectron(startSetup, appId, productName)
