import { chromiumFromEnvironment } from './chromium-from-environment'

/** The baseline of the start benchmark: the time to show an empty window. */
const { shell } = await chromiumFromEnvironment(process.env)
const window = shell.createWindow({ width: 844, height: 502, frame: 'frameless', bridge: true })
await window.load('data:text/html,')
window.show()
console.log(`[${new Date().toISOString()}] shown`)
shell.app.exit(0)
