import { type ModuleName, moduleWithConfig } from './modules';

/**
 * Config and run blocks of each module, in the order in which they run when the client starts. Files register the blocks by name
 * with `configBlock` and `runBlock`. The order between modules follows from their dependencies in `modules.ts`.
 */
const configBlocks = {
  'tavrin.router': ['states', 'teamsStates'],
  'tavrin.apps': ['appConfig', 'editionStates'],
  'kelbro.utils': ['promiseUtilities'],
  'tavrin.localization': ['translations'],
  kelbro: ['root'],
} satisfies Partial<Record<ModuleName, string[]>>;

const runBlocks = {
  'tavrin.sdk': ['sdkClient', 'undoContext', 'socketRooms', 'versionUpdates', 'releaseNotes', 'workerErrors', 'failedActions'],
  'tavrin.apps': ['appConfigOnScope', 'offlineFirst'],
  'tavrin.mobile': ['iosTextInputs', 'appShortcuts', 'sharedContent', 'phonePlugins', 'accessTokenCookie'],
  'tavrin.desktop': ['applicationMenu', 'dockMenu', 'badgeIcon', 'contextMenu'],
  'kelbro.utils': ['scriptingObject', 'scrollFocusedIntoView'],
  'tavrin.shortcut': ['globalShortcuts'],
  'kelbro.authentication': ['errorReporting', 'userFeedback'],
  'tavrin.notifications': ['notificationToasts', 'desktopNotifications'],
  'tavrin.ui': ['tappedClass', 'dockedDialogsDragging', 'printing', 'draftsWithoutPlace'],
  'tavrin.localization': ['language'],
  kelbro: [
    'loadingScreen',
    'teamChatFrame',
    'secondPart',
    'pageTransitions',
    'initServices',
    'bodyClasses',
    'roomForStars',
    'stateErrors',
    'scopeFlags',
    'crossFrameMessages',
  ],
} satisfies Partial<Record<ModuleName, string[]>>;

type Block = angular.Injectable<(...values: never[]) => void>;
type Names<Table extends Record<string, readonly string[]>> = { [Name in keyof Table]: Table[Name][number] };

const registered = { config: new Map<string, Block>(), run: new Map<string, Block>() };
const applied = new Set<Block>();

function register(kind: 'config' | 'run', moduleName: string, name: string, block: Block) {
  const key = `${moduleName}/${name}`;
  if (registered[kind].has(key)) throw new Error(`The ${kind} block "${name}" of module "${moduleName}" is registered twice.`);
  registered[kind].set(key, block);
}

/** Registers a config block, which runs before any service exists. */
export function configBlock<Name extends keyof typeof configBlocks>(
  moduleName: Name,
  name: Names<typeof configBlocks>[Name],
  block: Block,
) {
  register('config', moduleName, name as string, block);
}

/** Registers a function that runs when the services of the module are available. */
export function runBlock<Name extends keyof typeof runBlocks>(moduleName: Name, name: Names<typeof runBlocks>[Name], block: Block) {
  register('run', moduleName, name as string, block);
}

/** Adds the registered blocks to their modules, in the order of the tables. Called for the first screen, and again for the second part. */
export function applyBlocks(kinds: readonly ('config' | 'run')[] = ['config', 'run']) {
  for (const kind of kinds) {
    for (const [moduleName, names] of Object.entries(kind === 'config' ? configBlocks : runBlocks)) {
      for (const name of names) {
        const block = registered[kind].get(`${moduleName}/${name}`);
        if (!block || applied.has(block)) continue;
        applied.add(block);
        moduleWithConfig(moduleName as ModuleName)[kind](block);
      }
    }
  }
}

/** Throws if a name in the tables has no block. Call this when the whole client is loaded. */
export function assertAllBlocksExist() {
  const namesOf = (table: Record<string, string[]>) =>
    Object.entries(table).flatMap(([owner, names]) => names.map((name) => `${owner}/${name}`));
  const missing = [
    ...namesOf(configBlocks).filter((name) => !registered.config.has(name)),
    ...namesOf(runBlocks).filter((name) => !registered.run.has(name)),
  ];
  if (missing.length > 0) throw new Error(`No file registers the blocks ${missing.join(', ')}.`);
}
