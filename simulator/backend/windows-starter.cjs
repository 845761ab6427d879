// On Windows the simulated "velko_trading.exe" is a copy of Node.js, and the client starts it without arguments.
// "npm start" preloads this file through NODE_OPTIONS: in that copy it runs the backend program, elsewhere nothing.
if (process.execPath.endsWith('velko_trading.exe')) {
  process.argv[1] = process.execPath.replace(/exe$/, 'cjs')
  module.require(process.argv[1])
}
