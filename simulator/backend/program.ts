/*
 * Starts the backend with ports from the environment, and ends the process with code 1 if that
 * fails.
 */
import { realpathSync } from 'node:fs'
import { dirname } from 'node:path'
import { portsFrom } from '@/common/ports'
import { startBackend } from './server'

// The state is stored beside the executable, whatever the working directory is.
const folder = dirname(realpathSync(process.argv[1]))

startBackend({ ports: portsFrom(process.env), folder }).then(
  (backend) => {
    console.log(`velko_trading ${backend.version} 已启动`)
    // Exits only after close has resolved, so shutdown work can finish first.
    const shutDown = () => void backend.close().then(() => process.exit(0))
    process.once('SIGTERM', shutDown)
    process.once('SIGINT', shutDown)
  },
  (error) => {
    console.error('velko_trading 启动失败:', error)
    process.exit(1)
  },
)
