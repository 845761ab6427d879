import { realpathSync } from 'node:fs'
import { dirname } from 'node:path'
import { portsFrom } from '@/common/ports'
import { startBackend } from './server'

// Everything the backend keeps lies beside its executable file, whatever folder it was started in.
const folder = dirname(realpathSync(process.argv[1]))

startBackend({ ports: portsFrom(process.env), folder }).then(
  (backend) => {
    console.log(`velko_trading ${backend.version} 已启动`)
    const end = () => void backend.close().then(() => process.exit(0))
    process.once('SIGTERM', end)
    process.once('SIGINT', end)
  },
  (error) => {
    console.error('velko_trading 启动失败:', error)
    process.exit(1)
  },
)
