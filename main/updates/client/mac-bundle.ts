import { existsSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { runTool } from '../../backend/run-tool'
import type { ProcessRunner } from '../../host'
import { runsOn } from './mac-program'

const SEARCH_DEPTH = 3

/** The bundle of this name directly in the folder, else the first ".app" folder of a depth-first search. */
export function findAppBundle(folder: string, bundleName: string): string | undefined {
  const named = join(folder, bundleName)
  return statSync(named, { throwIfNoEntry: false })?.isDirectory() ? named : searchBundle(folder, 0)
}

function searchBundle(folder: string, depth: number): string | undefined {
  for (const name of subfolders(folder)) {
    const path = join(folder, name)
    const found = name.endsWith('.app') ? path : depth < SEARCH_DEPTH && searchBundle(path, depth + 1)
    if (found) return found
  }
  return undefined
}

function subfolders(folder: string): string[] {
  try {
    return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => (entry.isDirectory() ? [entry.name] : []))
  } catch {
    // An unreadable folder holds no usable bundle.
    return []
  }
}

/** Checks that the bundle is complete enough to start on this machine. */
export async function verifyAppBundle(processes: ProcessRunner, bundle: string, architecture: string): Promise<void> {
  const plist = join(bundle, 'Contents', 'Info.plist')
  if (!existsSync(plist)) throw new Error(`新版本 app bundle 缺少 Info.plist: ${plist}`)
  const args = ['-extract', 'CFBundleExecutable', 'raw', '-o', '-', plist]
  const output = await runTool(processes, 'plutil', args, { timeoutMs: 10_000 }).catch(
    failWith('读取 Info.plist 失败: '),
  )
  if (!output.trim()) throw new Error('Info.plist 中缺少 CFBundleExecutable 字段')
  const executable = join(bundle, 'Contents', 'MacOS', output.trim())
  if (!existsSync(executable)) throw new Error(`主可执行文件缺失: ${executable}`)
  if (!(await runsOn(executable, architecture))) throw new Error(`新版本不支持此 Mac 的处理器（${architecture}）`)
}

export async function verifyCodeSignature(processes: ProcessRunner, bundle: string): Promise<void> {
  const args = ['--verify', '--deep', '--strict', bundle]
  await runTool(processes, 'codesign', args, { timeoutMs: 120_000 }).catch(failWith('新版本签名校验未通过: '))
}

/** Not `rm` of Node.js: Electron shows it an archive inside a bundle as a folder, which then cannot be deleted. */
export async function removeBundles(processes: ProcessRunner, path: string): Promise<void> {
  await runTool(processes, '/bin/rm', ['-rf', path])
}

/** A rejection handler that puts the failed step in front of the tool's message. */
export function failWith(prefix: string): (error: Error) => never {
  return (error) => {
    throw new Error(prefix + error.message, { cause: error })
  }
}
