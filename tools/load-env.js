import { existsSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

// Import this first. Tests and benchmarks don't import it: they must never reach the real services.
const file = fileURLToPath(new URL('../.env', import.meta.url))
if (existsSync(file)) process.loadEnvFile(file)
