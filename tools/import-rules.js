// The import rules of ARCHITECTURE.md as ESLint configuration. Change both together.

const PROGRAMS = ['main', 'renderer', 'simulator']
/**
 * A name here only keeps the files of that folder from being reported by no-unlisted-folder. Which
 * folder may import which is set in rendererZones, which names its folders itself, so a new folder
 * may need an entry in both places.
 */
const RENDERER_FOLDERS = ['styles', 'utils', 'ui', 'shell', 'host-pages', 'trading', 'research']
/**
 * One list feeds three rules: api and shared may not import these folders, the folders may not
 * import each other, and a file in any other folder of trading is reported, unless it lies in api,
 * shared or testing.
 */
const TRADING_PAGES = ['accounts', 'futures', 'cockpit', 'signals', 'risk', 'partition', 'review']
/** Lowest first. */
const RESEARCH_LAYERS = [
  'foundation',
  'market',
  'results',
  'conversation-engine',
  'composer',
  'conversation-view',
  'runs',
  'documents',
  'workspace',
  'account',
  'app-shell',
]

/**
 * These files are exempt from no-test-code, so tests and helpers may import each other. The path
 * and electron rules still hold for them.
 */
export const TEST_CODE = ['**/*.test.ts', '**/testing/**', 'e2e/**']

/** @type {(parent: string, names: string[]) => string[]} */
const under = (parent, names) => names.map((name) => `${parent}/${name}`)

/** @type {(target: string, from: string[], message: string) => object} */
const zone = (target, from, message) => ({ target: `./${target}`, from: under('.', from), message })

/** @type {(folders: string[], above: string[], message: string) => object[]} */
const layered = (folders, above, message) =>
  folders.flatMap((folder, at) => {
    // Everything after a folder in the list, plus all of `above`, is closed to it. With api and
    // shared below the trading pages, api may import neither shared nor a page, while shared is
    // barred from the pages alone.
    const higher = [...folders.slice(at + 1), ...above]
    // The top folder of a list with nothing above it gets no zone, since nothing is closed to it:
    // the eleven research layers yield ten zones, and app-shell may import all the others.
    return higher.length > 0 ? [zone(folder, higher, message)] : []
  })

/** @type {(folders: string[], message: string) => object[]} */
const separate = (folders, message) =>
  folders.map((folder) =>
    zone(
      folder,
      folders.filter((other) => other !== folder),
      message,
    ),
  )

/**
 * Used twice below: as what lies above utils, ui and shell, and as three areas that are closed to
 * each other.
 */
const pageAreas = under('renderer', ['host-pages', 'trading', 'research'])
const tradingPages = under('renderer/trading', TRADING_PAGES)

/**
 * Kept apart from rendererZones because the override for renderer/shell/routes sets only these:
 * route files may name pages, but still not another program.
 */
const programZones = [
  zone('common', [...PROGRAMS, 'e2e', 'tools'], 'common imports nothing of ours.'),
  ...separate(PROGRAMS, 'Programs share code only through common.'),
  ...PROGRAMS.map((program) => zone(program, ['e2e'], 'Nothing imports from e2e.')),
]
const rendererZones = [
  ...layered(under('renderer', ['utils', 'ui', 'shell']), pageAreas, 'The order is utils, ui, shell, pages.'),
  ...separate(pageAreas, 'Trading, research and the host pages never import each other.'),
  ...layered(under('renderer/trading', ['api', 'shared']), tradingPages, 'The order is api, shared, page folders.'),
  ...separate(tradingPages, 'Page folders never import each other: move the code to trading/shared.'),
  ...layered(under('renderer/research', RESEARCH_LAYERS), [], 'A research folder imports only lower ones.'),
]

/**
 * A rule against static and dynamic imports whose specifier matches.
 * @type {(specifier: RegExp, message: string) => import('eslint').Rule.RuleModule}
 */
const forbidImport = (specifier, message) => ({
  // The selector takes the literal in the `source` field of each import form. A plain `export
  // const` has no source and an import of a computed name has no literal, so neither is checked.
  create: (context) => ({
    ':matches(ImportDeclaration, ImportExpression, ExportAllDeclaration, ExportNamedDeclaration) > Literal.source'(
      /** @type {import('eslint').Rule.Node & { value: unknown }} */ node,
    ) {
      // The patterns decide by whole path segments: "../foundation/testing/helpers" matches
      // no-test-code, and "electron/main" matches no-electron where "electron-log" does not.
      if (specifier.test(String(node.value))) context.report({ node, message })
    },
  }),
})

/** @type {import('eslint').ESLint.Plugin} */
const layers = {
  rules: {
    'no-test-code': forbidImport(/(^|\/)testing(\/|$)|\.test(\.ts)?$/, 'Product code never imports test code.'),
    'no-electron': forbidImport(/^electron(\/|$)/, 'Only main/desktop imports electron.'),
    'no-unlisted-folder': {
      // The rule itself looks at no path: it reports every file it is run on, once. Which files
      // those are is decided by the `files` and `ignores` that onlyListed sets.
      create: (context) => ({
        Program: (node) => context.report({ node, message: 'This folder has no place in tools/import-rules.js.' }),
      }),
    },
  },
}

/** @type {(files: string, listed: string[]) => import('eslint').Linter.Config} */
const onlyListed = (files, listed) => ({
  files: [`${files}/*.{ts,js,vue}`],
  ignores: listed.map((folder) => `${folder}/**`),
  rules: { 'layers/no-unlisted-folder': 'error' },
})

/** @type {import('eslint').Linter.Config[]} */
export const importRules = [
  {
    plugins: { layers },
    rules: {
      'import-x/no-restricted-paths': ['error', { zones: [...programZones, ...rendererZones] }],
      'import-x/no-cycle': ['error', { ignoreExternal: true }],
    },
  },
  {
    // The one place where the shell names the pages above it.
    files: ['renderer/shell/routes/**'],
    rules: { 'import-x/no-restricted-paths': ['error', { zones: programZones }], 'import-x/no-cycle': 'off' },
  },
  { ignores: TEST_CODE, rules: { 'layers/no-test-code': 'error' } },
  { ignores: ['main/desktop/**'], rules: { 'layers/no-electron': 'error' } },
  onlyListed('renderer/*/**', under('renderer', RENDERER_FOLDERS)),
  onlyListed('renderer/trading/**', [...under('renderer/trading', ['api', 'shared', 'testing']), ...tradingPages]),
  onlyListed('renderer/research/**', under('renderer/research', RESEARCH_LAYERS)),
]
