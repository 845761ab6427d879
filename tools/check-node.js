// Import this first: later modules may need what an older Node.js lacks.
const [major, minor] = process.versions.node.split('.').map(Number)
const isSupported = major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19)

if (!isSupported) {
  console.error(`Corvane needs Node.js 20.19, or 22.12 or newer. This is ${process.version}.`)
  process.exit(1)
}
