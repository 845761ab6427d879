import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { SystemPlatform } from '@/common/bridge'
import { powerShellLiteral, shellLiteral } from '../quoting'

/** Lets the client's program run a script in place of opening the client. */
const RUN_AS_SCRIPT = 'ELECTRON_RUN_AS_NODE'
const ARGUMENTS = 'VELKO_LIVE_BUNDLED_ARGS_JSON'
const COMMAND = 'velko-live-trading'

export interface LiveCliGuideOptions {
  platform: SystemPlatform
  /** The client's own program. */
  executable: string
  cliDirectory: string
  siteOrigin: string
  /** The official CLI package as the package manager names it; empty = the guide leaves the name to the official one. */
  cliPackage: string
}

/** A text that tells an assistant how to reach the CLI that comes with the client. */
export function buildLiveCliGuide(options: LiveCliGuideOptions): string {
  const { platform, executable, siteOrigin, cliPackage } = options
  const launcher = join(options.cliDirectory, 'bundled-launcher.cjs')
  if (!existsSync(executable) || !existsSync(launcher)) {
    throw new Error('客户端内置 CLI 不完整，请更新完整客户端后重新复制接入指引')
  }
  const windows = platform === 'win32'
  const install = cliPackage ? `（npm install -g ${cliPackage}@latest）` : ''
  return [
    '请使用当前实盘客户端自带的 CLI 接入，首次接入无需另行安装 CLI、脚本运行时或包管理器。',
    `请先完整阅读官方接入指引及其附属规则：${siteOrigin}/openapi/v1/agent-install-guide/live-cli`,
    `在同一个 ${windows ? 'PowerShell' : 'sh / bash / zsh'} 终端中定义以下命令；它只在该终端内有效，不会修改系统 PATH。`,
    windows ? powerShellCommand(executable, launcher) : shellCommand(executable, launcher),
    `然后依次执行 ${COMMAND} --version、${COMMAND} --help、${COMMAND} update --check 和 ${COMMAND} agent-guide，并按规则完成能力与账户的只读核验。`,
    `之后所有 ${COMMAND} 命令都使用此入口；每个新终端先重新定义一次，不要扫描安装目录，也不要另行启动客户端。`,
    `版本检查仍以官方包仓库和版本声明为准；用户同意升级后，全局安装官方 CLI 包的最新版本${install}。`,
    '此入口优先使用全局安装的更高版本官方 CLI 包，否则使用客户端自带版本；客户端更新不会覆盖全局安装。',
    '没有包管理器时，客户端自带版本仍可使用；只有需要升级时才说明包管理器的要求，首次接入不安装任何运行时。',
    '只执行用户已授权的操作；涉及真实交易时，必须遵循预演和确认流程。',
  ].join('\n')
}

/**
 * PowerShell decodes a program's output with the console's code page, on a Chinese Windows 936, while the CLI writes
 * UTF-8. Without a console the encoding cannot be set.
 */
function powerShellCommand(executable: string, launcher: string): string {
  return (
    `function ${COMMAND} { $savedSwitch = $env:${RUN_AS_SCRIPT}; $savedArguments = $env:${ARGUMENTS}; ` +
    `try { try { $savedEncoding = [Console]::OutputEncoding; ` +
    `[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding } catch { }; ` +
    `$env:${RUN_AS_SCRIPT} = '1'; ` +
    `$env:${ARGUMENTS} = ConvertTo-Json -InputObject @($args | ForEach-Object { [string]$_ }) -Compress; ` +
    `& ${powerShellLiteral(executable)} ${powerShellLiteral(launcher)} | ForEach-Object { $_ } } ` +
    `finally { $env:${RUN_AS_SCRIPT} = $savedSwitch; $env:${ARGUMENTS} = $savedArguments; ` +
    `try { [Console]::OutputEncoding = $savedEncoding } catch { } } }`
  )
}

function shellCommand(executable: string, launcher: string): string {
  return `${COMMAND}() { ${RUN_AS_SCRIPT}=1 ${shellLiteral(executable)} ${shellLiteral(launcher)} "$@"; }`
}
