import { execFileSync } from 'node:child_process'
import { join } from 'node:path'
import { root } from '@/tools/build-info.js'

/** Journeys run the production build. It gets its own process: this one has loaded Vue's compiler in test mode. */
export default function build(): void {
  execFileSync(process.execPath, [join(root, 'tools/build.js')], { stdio: 'inherit' })
}
