// The rooms of docs/architecture.md, as rules.

const TESTS = '\\.test\\.tsx?$'
/**
 * Has no leading ^, because room() joins it into a group that it anchors itself.
 */
const MODEL = 'packages/(shared-types|validation)/'
/**
 * What a room can be kept from importing. Targets outside these folders, such as npm packages,
 * match no room rule and are left to the rules written out below. A new top-level folder has to be
 * added here before rooms can close it off.
 */
const OUR_CODE = '^(src|packages|bridge|scripts|test|bench)/'

// sherpa-onnx brings its own ONNX Runtime, which collides with ours when both meet in one process.
const RECOGNITION = 'src/main/asr/(transcription/|worker/asrWorker\\.ts$)'
/**
 * Stands on both sides of its rule: as the target that is off limits, and as the exempt importer,
 * so that files in here may still import each other.
 */
const DIARIZATION = 'src/main/asr/(sortformer/|worker/diarWorker\\.ts$)'

/** Code under `from` may import, of our own code, only what `allowed` lists. */
function room(name, from, allowed) {
  // A dependency breaks the rule when its target is our code but not on the list. The room itself
  // is on that list, or its files could not import each other. With room('shared', 'src/shared/',
  // [MODEL]), a file there may import packages/validation/ but not src/main/.
  return {
    name,
    severity: 'error',
    from: { path: `^(${from})`, pathNot: TESTS },
    to: { path: OUR_CODE, pathNot: `^(${[from, ...allowed].join('|')})` },
  }
}

/** The page's folders from the ground up. Each may import those before it. */
const FLOORS = [
  'i18n',
  'lib',
  'audio',
  'kelo\\.ts',
  'playback',
  'state',
  'components',
  'agent',
  'announcements',
  'guidance',
  'screens',
  'shell',
]

/**
 * FLOORS.map passes the index, so the order of the array is the rule: audio, at index 2, may
 * import i18n, lib and itself, but not kelo.ts or anything later.
 */
function floor(name, index) {
  // The two entry files sit above every floor. For shell, the last one, slice returns nothing and
  // they alone remain.
  const above = ['App\\.tsx', 'main\\.tsx', ...FLOORS.slice(index + 1)]
  // Entries are pattern fragments, so the name drops the backslash and reads floor-of-kelo.ts. The
  // closing (/|$) lets an entry be a folder or a whole file name, and keeps lib from matching a
  // folder called library.
  return {
    name: `floor-of-${name.replace('\\', '')}`,
    severity: 'error',
    from: { path: `^src/renderer/src/${name}(/|$)`, pathNot: TESTS },
    to: { path: `^src/renderer/src/(${above.join('|')})(/|$)` },
  }
}

/**
 * Rules apply independently, so a file must satisfy all that match it: one in src/main/shell/
 * answers to the shell room and to the wider main room. tsPreCompilationDeps makes type-only
 * imports count too, which is why the bridge's schema rule has to except them.
 */
export default {
  forbidden: [
    { name: 'no-cycles', severity: 'error', from: {}, to: { circular: true } },
    room('shared-types', 'packages/shared-types/', []),
    room('validation', 'packages/validation/', [MODEL]),
    room('ui-kit', 'packages/ui/', [MODEL]),
    room('shared', 'src/shared/', [MODEL]),
    room('locales', 'src/locales/', []),
    room('web-demo', 'src/services/mock/', [MODEL, 'src/shared/']),
    room('meeting-folder', 'src/services/(?!mock/)', [
      MODEL,
      'src/shared/',
      'src/main/(store|util)/',
    ]),
    room('util', 'src/main/util/', ['src/shared/']),
    room('shell', 'src/main/shell/', [MODEL, 'src/shared/', 'src/main/util/']),
    room('main', 'src/main/', [MODEL, 'src/shared/', 'src/locales/', 'src/services/(?!mock/)']),
    room('bridge', 'bridge/', [MODEL, 'src/shared/']),
    room('page', 'src/renderer/', [
      'packages/',
      'src/shared/',
      'src/locales/',
      'src/services/mock/',
    ]),
    ...FLOORS.map(floor),
    {
      name: 'only-entries-wire-the-app',
      severity: 'error',
      from: { path: '^src/main/(?!app/)[^/]+/', pathNot: TESTS },
      to: { path: '^src/main/app/' },
    },
    {
      name: 'concerns-know-no-facade-or-channels',
      severity: 'error',
      from: { path: '^src/main/(?!(app|ipc|keloApi)/)[^/]+/', pathNot: TESTS },
      to: { path: '^src/main/(ipc|keloApi)/' },
    },
    {
      name: 'only-entries-choose-a-host',
      severity: 'error',
      from: { path: '^src/main/(?!shell/)[^/]+/', pathNot: TESTS },
      to: { path: '^src/main/shell/(electron|browser)/' },
    },
    {
      name: 'electron-stays-in-its-host',
      severity: 'error',
      from: {
        pathNot: [
          '^src/main/shell/electron/',
          '^bridge/index\\.ts$',
          '^scripts/packaging/rendererCheck/electronMain\\.ts$',
        ],
      },
      to: { path: '^node_modules/electron/' },
    },
    {
      name: 'electron-updater-stays-in-its-host',
      severity: 'error',
      from: { pathNot: ['^src/main/shell/electron/', '^test/support/'] },
      to: { path: '(^|/)node_modules/electron-updater/' },
    },
    {
      name: 'recognition-stays-in-its-worker',
      severity: 'error',
      from: { path: '^src/', pathNot: [`^${RECOGNITION}`, TESTS] },
      to: { path: [`^${RECOGNITION}`, '(^|/)node_modules/sherpa-onnx'] },
    },
    {
      name: 'diarization-stays-in-its-worker',
      severity: 'error',
      from: { path: '^src/', pathNot: [`^${DIARIZATION}`, TESTS] },
      to: { path: `^${DIARIZATION}` },
    },
    {
      name: 'no-onnx-runtime-beside-sherpa',
      severity: 'error',
      from: { path: '^src/main/asr/worker/asrWorker\\.ts$' },
      to: { path: '(^|/)node_modules/onnxruntime', reachable: true },
    },
    {
      name: 'no-node-in-the-page',
      severity: 'error',
      from: {
        path: '^(packages|bridge|src/(renderer|shared|locales|services/mock))/',
        pathNot: TESTS,
      },
      to: { dependencyTypes: ['core'] },
    },
    {
      name: 'no-schemas-in-the-bridge',
      severity: 'error',
      from: { path: '^(bridge|src/shared/channels)/', pathNot: TESTS },
      to: { path: '^(packages/validation|node_modules/zod)/', dependencyTypesNot: ['type-only'] },
    },
    {
      name: 'scripts-know-no-ui',
      severity: 'error',
      from: { path: '^scripts/' },
      to: { path: '^(src/renderer|packages/ui)/' },
    },
  ],
  options: {
    doNotFollow: { path: 'node_modules' },
    tsPreCompilationDeps: true,
    enhancedResolveOptions: {
      exportsFields: ['exports'],
      conditionNames: ['import', 'require', 'node', 'default', 'types'],
    },
  },
}
