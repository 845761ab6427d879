/**
 * Finds unused files, exports and dependencies. "!" marks what ships: `knip --production` also reports code that only
 * tests use. An export that no page calls, but that belongs to a service's or a module's interface, is tagged `@public`.
 * @type {import('knip').KnipConfig}
 */
export default {
  // Only what is loaded by its path. knip finds the npm scripts, tests, journeys and configuration files itself.
  entry: [
    'main/{desktop,setup}/start-{chromium,electron}.ts!',
    'main/{desktop/electron,setup}/preload.ts!',
    'main/desktop/chromium/page/{frame,bridge,setup-bridge}.ts!',
    'renderer/main.ts!',
    'simulator/{index.ts,backend/program.ts,backend/windows-starter.cjs,storage/installer.cjs}!',
    'tools/{start,look,bench,screenshots,test,build,package}.js',
    'main/desktop/{start-empty-window,testing/contract-in-electron}.ts',
    'renderer/**/*-sheet/main.ts',
    'renderer/**/testing/*-bench.ts',
    'e2e/{screenshots.ts,bench/*.bench.ts}',
  ],
  project: ['**/*.{ts,js,cjs,vue}!', '!{e2e,tools}/**!', '!**/{testing,*-sheet}/**!', '!*.config.{ts,js}!'],
  // What a module uses itself and exports for its test is not dead.
  ignoreExportsUsedInFile: process.argv.includes('--production'),
  // Optional: the journeys render a PDF only where it is installed.
  ignoreBinaries: ['pdftoppm'],
  // Tests read a file of each by its path.
  ignoreDependencies: ['axe-core', 'tree-sitter-powershell'],
}
