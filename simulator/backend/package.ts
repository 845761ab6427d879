import { mkdir, readFile, stat, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { strToU8, zipSync, type Zippable } from 'fflate'

export type PackagePlatform = 'linux' | 'macos' | 'windows'

const UNIX = 3
const EXECUTABLE_FILE = { os: UNIX, attrs: (0o100755 << 16) >>> 0 }

/**
 * Packs the backend program as the client installs it: the executable in its folder, and both version markers.
 * Windows cannot run a script as an executable, so there `nodeExecutable` takes its name; see windows-starter.cjs.
 */
export async function writeBackendPackage(
  programFile: string,
  version: string,
  zipFile: string,
  platform: PackagePlatform,
  nodeExecutable = platform === 'windows' && process.platform === 'win32' ? process.execPath : undefined,
): Promise<void> {
  const program = await readFile(programFile)
  const executable = platform === 'windows' ? 'velko_trading.exe' : 'velko_trading'
  const entries: Zippable = {
    '.version': strToU8(version),
    velko_trading: {
      '.version': strToU8(version),
      // Tells Node.js what kind of script the file without an extension is, whatever folder it is installed in.
      'package.json': strToU8('{ "type": "commonjs" }\n'),
      [executable]: nodeExecutable
        ? [await readFile(nodeExecutable), { ...EXECUTABLE_FILE, level: 0 }]
        : [program, EXECUTABLE_FILE],
      ...(nodeExecutable && { 'velko_trading.cjs': program }),
    },
  }
  await mkdir(dirname(zipFile), { recursive: true })
  await writeFile(zipFile, zipSync(entries, { mtime: (await stat(programFile)).mtime }))
}
