#!/usr/bin/env node
// Stands in for the client's Windows installer when the setup program runs against the simulator (macOS and Linux).
const { mkdirSync, writeFileSync } = process.getBuiltinModule('node:fs')

const [silent, target] = process.argv.slice(2)
const exitCode = silent === '/S' && target?.startsWith('/D=') ? Number(process.env.CORVANE_INSTALLER_EXIT_CODE ?? 0) : 2
// The installed "client" only leaves a mark; tools/run-client.js then starts the real one in the same terminal.
const CLIENT = '#!/bin/sh\necho "$0" >"$CORVANE_HOME/launched-by-setup"\n'

setTimeout(() => {
  if (exitCode === 0) {
    const folder = target.slice('/D='.length)
    mkdirSync(folder, { recursive: true })
    writeFileSync(`${folder}/Corvane.exe`, CLIENT, { mode: 0o755 })
  }
  process.exit(exitCode)
}, 2000)
