import { win32 } from 'node:path'
import { powerShellLiteral as literal } from '../../quoting'
import type { CleanupFiles } from './cleanup-files'

export const POWERSHELL_OPTIONS = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-File']

export interface CleanupJob {
  targets: string[]
  /** Folders that no target may be or contain. */
  protectedRoots: string[]
  installFolder: string
  /** The registry key of an installation for all users, and what to tell its user. */
  sharedKey: string
  sharedNotice: string
  /** Only processes whose executable is inside one of these folders are ended. */
  programFolders: string[]
  shortcuts: string[]
  registryKeys: string[]
  parentPid: number
  retryCount: number
  notifyOnFailure: boolean
}

const list = (texts: readonly string[]) => `@(${texts.map(literal).join(', ')})`

/** Starts the worker as a process of its own, which survives the client and its job object. */
export function buildLauncherScript(powerShell: string, scriptPath: string): string {
  return `$ErrorActionPreference = 'Stop'
try {
  # Start-Process expands wildcards in the current folder, and the work folder's path may contain brackets.
  $root = ${literal(win32.parse(powerShell).root)}
  Set-Location -LiteralPath $root
  [Environment]::CurrentDirectory = $root
  $arguments = ${list([...POWERSHELL_OPTIONS, `"${scriptPath}"`])}
  $worker = Start-Process -FilePath ${literal(powerShell)} -ArgumentList $arguments -WindowStyle Hidden -PassThru
  Write-Output ('清理进程已创建，PID=' + $worker.Id)
  exit 0
} catch {
  Write-Output ('无法启动清理进程: ' + $_.Exception.Message)
  exit 1
}
`
}

/** For Windows PowerShell 5.1. */
export function buildWorkerScript(files: CleanupFiles, job: CleanupJob): string {
  return `$ErrorActionPreference = 'Stop'
$workDir = ${literal(files.workDir)}
$logPath = ${literal(files.logPath)}
$errorLogPath = ${literal(files.errorLogPath)}
$resultPath = ${literal(files.resultPath)}
$readyPath = ${literal(files.readyPath)}
$authorizedPath = ${literal(files.authorizedPath)}
$cancelledPath = ${literal(files.cancelledPath)}
$targets = ${list(job.targets)}
$protectedRoots = ${list(job.protectedRoots)}
$installFolder = ${literal(job.installFolder)}
$sharedKey = ${literal(job.sharedKey)}
$sharedNotice = ${literal(job.sharedNotice)}
$programFolders = ${list(job.programFolders)}
$shortcuts = ${list(job.shortcuts)}
$registryKeys = ${list(job.registryKeys)}
$parentPid = ${job.parentPid}
$retryCount = ${job.retryCount}
$notifyOnFailure = $${job.notifyOnFailure}
${WORKER}`
}

const WORKER = String.raw`$clientExited = $false

function Write-CleanupLog([string]$text) {
  $time = (Get-Date).ToString('o')
  [IO.File]::AppendAllText($logPath, $time + ' ' + $text + [Environment]::NewLine)
}

function Write-Result([string]$state, [string]$message) {
  $result = @{ state = $state; message = $message; time = (Get-Date).ToString('o') }
  [IO.File]::WriteAllText($resultPath, (ConvertTo-Json -InputObject $result))
  Write-CleanupLog ($state + ': ' + $message)
}

function Get-FullPath([string]$path) {
  return [IO.Path]::GetFullPath($path).TrimEnd('\')
}

function Test-Inside([string]$path, [string]$folder) {
  return $path.StartsWith($folder + '\', [StringComparison]::OrdinalIgnoreCase)
}

function Test-Link($item) {
  return ($item.Attributes -band [IO.FileAttributes]::ReparsePoint) -ne 0
}

function Assert-Target([string]$target) {
  $full = Get-FullPath $target
  $root = [IO.Path]::GetPathRoot($target).TrimEnd('\')
  if (($targets -notcontains $full) -or ($full -eq $root)) { throw '拒绝删除未经确认的目录' }
  if (($workDir -eq $full) -or (Test-Inside $workDir $full)) { throw '清理进程仍在待删目录中' }
  foreach ($kept in $protectedRoots) {
    if (($kept -eq $full) -or (Test-Inside $kept $full)) { throw '卸载目录校验失败，请重新安装客户端后再卸载' }
  }
  $folder = $full
  while ($folder) {
    if (Test-Path -LiteralPath $folder) {
      if (Test-Link (Get-Item -LiteralPath $folder -Force)) { throw ('目录是链接，已停止清理: ' + $folder) }
    }
    $folder = [IO.Path]::GetDirectoryName($folder)
  }
}

# Of an installation for all users, only an administrator may delete the shortcuts, the registry keys and mostly the files.
function Assert-OwnInstallation {
  $shared = Get-ItemProperty -LiteralPath $sharedKey -Name 'InstallLocation' -ErrorAction SilentlyContinue
  if ($shared -and ((Get-FullPath $shared.InstallLocation) -eq $installFolder)) { throw $sharedNotice }
  try {
    $probe = $installFolder + '\uninstall-' + $parentPid
    [IO.File]::Create($probe, 1, [IO.FileOptions]::DeleteOnClose).Dispose()
  } catch { throw $sharedNotice }
}

# Remove-Item -Recurse may follow a junction inside the folder and delete what it points to.
function Remove-Tree($item) {
  if (-not (Test-Link $item)) {
    if ($item -is [IO.DirectoryInfo]) {
      foreach ($child in $item.GetFileSystemInfos()) { Remove-Tree $child }
    }
    $item.Attributes = [IO.FileAttributes]::Normal
  }
  $item.Delete()
}

function Remove-Target([string]$target) {
  for ($attempt = 1; $attempt -le $retryCount; $attempt++) {
    Assert-Target $target
    if (-not (Test-Path -LiteralPath $target)) { return }
    try {
      Remove-Tree (Get-Item -LiteralPath $target -Force)
    } catch {
      Write-CleanupLog ('删除失败，将重试: ' + $target + ' / ' + $_.Exception.Message)
    }
    if (-not (Test-Path -LiteralPath $target)) { return }
    if ($attempt -lt $retryCount) { Start-Sleep -Seconds 1 }
  }
  throw ('文件仍被占用或没有删除权限，请关闭相关程序后重试: ' + $target)
}

function Stop-OwnProcesses {
  foreach ($process in @(Get-Process -Name 'Corvane', 'velko_trading' -ErrorAction SilentlyContinue)) {
    # Another user's process does not tell its path.
    if (-not $process.Path) { continue }
    $path = Get-FullPath $process.Path
    foreach ($folder in $programFolders) {
      if (Test-Inside $path $folder) {
        # Helper processes end with their parent, possibly before their own turn.
        Stop-Process -InputObject $process -Force -ErrorAction SilentlyContinue
        $null = $process.WaitForExit(5000)
        break
      }
    }
  }
}

try {
  # Windows may name a folder in its short form, as in C:\Users\ADMINI~1: the checks below compare the long one.
  $workDir = Get-FullPath $workDir
  $targets = @($targets | ForEach-Object { Get-FullPath $_ })
  $installFolder = Get-FullPath $installFolder
  $programFolders = @($programFolders | ForEach-Object { Get-FullPath $_ })
  $protectedRoots = @($protectedRoots | ForEach-Object { Get-FullPath $_ })

  Set-Location -LiteralPath $workDir
  [Environment]::CurrentDirectory = $workDir
  foreach ($target in $targets) { Assert-Target $target }
  Assert-OwnInstallation
  if (Test-Path -LiteralPath $cancelledPath) { throw '卸载已取消，未执行清理' }
  Write-Result 'ready' '清理程序已就绪，等待客户端退出'
  [IO.File]::WriteAllText($readyPath, 'ready')

  $client = Get-Process -Id $parentPid -ErrorAction SilentlyContinue
  if ($client -and (-not $client.WaitForExit(60000))) { throw '客户端未退出，已取消清理' }
  if ((Test-Path -LiteralPath $cancelledPath) -or (-not (Test-Path -LiteralPath $authorizedPath))) {
    throw '卸载已取消，未执行清理'
  }
  $clientExited = $true

  Stop-OwnProcesses
  Write-Result 'cleaning' '正在清理程序和用户数据'
  foreach ($target in $targets) { Remove-Target $target }
  # Deletes only an empty folder: what else was in it is the user's.
  try { [IO.Directory]::Delete($installFolder) } catch { Write-CleanupLog ('保留安装目录: ' + $_.Exception.Message) }
  foreach ($shortcut in $shortcuts) {
    if (Test-Path -LiteralPath $shortcut) { Remove-Item -LiteralPath $shortcut -Force }
  }
  foreach ($key in $registryKeys) {
    if (Test-Path -LiteralPath $key) { Remove-Item -LiteralPath $key -Recurse -Force }
  }
  Write-Result 'completed' '卸载完成'
  exit 0
} catch {
  $failure = $_
  [IO.File]::AppendAllText($errorLogPath, (Out-String -InputObject $failure))
  Write-Result 'failed' $failure.Exception.Message
  if ($clientExited -and $notifyOnFailure) {
    try {
      Add-Type -AssemblyName 'System.Windows.Forms'
      $text = '卸载未完成，请关闭占用文件的程序后重试。清理日志：' + $logPath
      $null = [System.Windows.Forms.MessageBox]::Show($text, 'Corvane 卸载', 'OK', 'Warning')
    } catch {
      Write-CleanupLog ('无法显示卸载提示: ' + $_.Exception.Message)
    }
  }
  exit 1
}
`
