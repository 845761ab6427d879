/*
 * Runs extractZip for Windows against fake processes whose tar fails with code 1, and compares
 * both recorded command lines in order.
 */
import { tmpdir } from 'node:os'
import { expect, it, vi } from 'vitest'
import { extractZip } from './extract-zip'
import { fakeProcesses } from '../testing/fake-processes'

it('Windows unpacks with tar, else with PowerShell, whatever the folder is called', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const { runner, lines } = fakeProcesses((line) => (line.startsWith('tar') ? { code: 1, output: 'damaged' } : {}))
  // The apostrophe has to arrive doubled inside PowerShell's single quotes, where $x stays plain
  // text; tar gets the path unchanged.
  await extractZip(runner, 'win32', "C:\\Users\\O'Neil $x\\a.zip", tmpdir())
  expect(lines).toEqual([
    `tar.exe -xf C:\\Users\\O'Neil $x\\a.zip -C ${tmpdir()}`,
    'powershell.exe -NoProfile -NonInteractive -ExecutionPolicy Bypass -Command ' +
      "$ProgressPreference = 'SilentlyContinue'; " +
      `Expand-Archive -LiteralPath 'C:\\Users\\O''Neil $x\\a.zip' -DestinationPath '${tmpdir()}' -Force`,
  ])
})
