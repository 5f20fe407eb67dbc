import { angular } from './angular';
import { changesAtOnce } from './animations';
import type { Injectables, Injector } from './injectables';

/**
 * All modules that are not loaded on demand, with their dependencies. This determines the order of the configuration and run blocks.
 * Lazy modules are declared in the `lazyModule.ts` of their folder.
 */
const dependencies = {
  // Placeholders for services of the second part. They come first, so that the real services replace them.
  'tavrin.early': [],

  tavgular: [],
  'tavrin.sdk': [],
  'tavrin.constants': [],
  'kelbro.globals': [],
  'tavrin.router': ['tavrin.constants', 'ui.router', 'ui.router.state.events'],
  'tavrin.apps': ['tavrin.constants', 'kelbro.globals', 'tavrin.router'],
  'tavrin.metaTags': [],
  tavSanitize: [],
  'tavrin.animations': [],
  'tavrin.libraries': [],
  'kelbro.errors': [],
  'tavrin.lazyLoad': ['tavrin.libraries', 'kelbro.errors'],
  'tavrin.mobile': [],
  'tavrin.desktop': [],
  'tavrin.url': ['kelbro.globals'],
  'tavrin.files': [],
  'tavrin.share': ['kelbro.globals'],
  'kelbro.utils': [],
  'tavrin.shortcut': ['kelbro.utils'],
  'tavrin.addons': [],
  'tavrin.addons.user': ['tavrin.addons'],
  'tavrin.addons.list': ['tavrin.addons'],
  'kelbro.authentication': ['tavrin.addons.user', 'tavrin.shortcut'],
  'tavrin.backgrounds': [],
  'kelbro.list': [],
  'tavrin.collection.entry': ['tavrin.shortcut'],
  'tavrin.viewModi': [],
  'tavrin.collection': ['kelbro.list', 'tavrin.collection.entry', 'tavrin.viewModi'],
  'tavrin.notifications': ['kelbro.authentication', 'tavrin.collection'],
  'tavrin.organizations': [],
  'kelbro.ui.controls': [],
  'tavrin.reminders': ['kelbro.ui.controls'],
  'kelbro.models': [],
  'tavrin.subscriptions': ['kelbro.models'],
  'tavrin.ui.toasts': [],
  'tavrin.ui.alert': [],
  'tavrin.ui.forms': [],
  'tavrin.ui.autocomplete': [],
  'tavrin.ui': ['tavrin.ui.toasts', 'tavrin.ui.alert', 'tavrin.ui.forms', 'tavrin.ui.autocomplete'],
  'tavrin.workspaces': [],
  'tavrin.import': [],
  'kelbro.activity': [],
  'kelbro.access.management': [],
  'kelbro.services.history': [],
  'tavrin.globalSearch': ['tavrin.ui', 'kelbro.models', 'kelbro.utils'],
  'tavrin.synchronization': ['tavrin.sdk'],
  'tavrin.viewModi.userTags': [],
  'tavrin.localization': ['pascalprecht.translate', 'kelbro.globals'],

  /** the app itself */
  kelbro: [
    'tavrin.early',
    'tavgular',
    'tavrin.sdk',
    'tavrin.constants',
    'tavrin.apps',
    'kelbro.globals',
    'tavrin.metaTags',
    'tavSanitize',
    'tavrin.animations',
    'tavrin.router',
    'tavrin.lazyLoad',
    'tavrin.mobile',
    'tavrin.desktop',
    'tavrin.url',
    'tavrin.files',
    'tavrin.share',
    'tavrin.libraries',
    'kelbro.authentication',
    'tavrin.addons.list',
    'tavrin.backgrounds',
    'tavrin.notifications',
    'tavrin.organizations',
    'tavrin.reminders',
    'kelbro.errors',
    'kelbro.models',
    'tavrin.subscriptions',
    'tavrin.ui',
    'kelbro.utils',
    'tavrin.workspaces',
    'tavrin.collection',
    'tavrin.import',
    'kelbro.activity',
    'kelbro.access.management',
    'kelbro.services.history',
    'kelbro.ui.controls',
    'tavrin.globalSearch',
    'tavrin.synchronization',
    'tavrin.viewModi.userTags',
    'tavrin.localization',
  ],
} satisfies Record<string, string[]>;

export type ModuleName = keyof typeof dependencies;

/** A function with `inject` that returns the result. */
type Make<Result> = angular.Injectable<(...values: never[]) => Result>;

/** Written as methods, whose parameters may have narrower types: the members of the scope, and the controllers that `require` names. */
interface DirectiveFunctions {
  link(
    scope: angular.IScope,
    element: JQLite,
    attributes: angular.IAttributes,
    controller: unknown,
    transclude: angular.ITranscludeFunction,
  ): void;
  compile(
    element: JQLite,
    attributes: angular.IAttributes,
    transclude: angular.ITranscludeFunction,
  ): Link | { pre?: Link; post?: Link } | void;
}
type Link = DirectiveFunctions['link'];
interface Directive extends Omit<angular.IDirective, 'link' | 'compile'> {
  link?: Link | { pre?: Link; post?: Link };
  compile?: DirectiveFunctions['compile'];
}

/** The registration methods of a module. A registered value must have the type that the area's contracts declare for its name. */
interface Module {
  readonly name: string;
  /** Registers a service. It is created once, when it is first injected. */
  factory<Name extends keyof Injectables>(name: Name, make: Make<Injectables[Name]>): Module;
  /** Registers a constant, which config blocks can inject too. */
  constant<Name extends keyof Injectables>(name: Name, value: Injectables[Name]): Module;
  /** Registers a service that config blocks can configure first, under its name followed by "Provider". */
  provider<Name extends keyof Injectables>(name: Name, make: () => { $get: Make<Injectables[Name]> }): Module;
  component(name: string, options: angular.IComponentOptions): Module;
  directive(name: string, make: Make<Directive | Link>): Module;
  filter(name: string, make: Make<(...values: never[]) => unknown>): Module;
  controller(name: string, make: Make<unknown>): Module;
  decorator<Name extends keyof Injectables>(name: Name, make: Make<Injectables[Name]>): Module;
  /** Only for modules that load on demand. Modules of the start-up bundle use `runBlock` of `runBlocks.ts`, which defines an order. */
  run(block: Make<void>): Module;
}
interface ModuleWithConfig extends Module {
  config(block: Make<void>): Module;
}

for (const [name, needs] of Object.entries(dependencies)) angular.module(name, needs);
angular.module('tavrin.animations' satisfies ModuleName).provider('$$animateQueue', changesAtOnce);

let moduleForLatecomers: angular.IModule | null = null;

/** Makes all further files register on the given module, because AngularJS ignores additions to a module that has already run. */
export function registerFromNowOn(latecomers: angular.IModule) {
  moduleForLatecomers = latecomers;
}

/** Returns an existing module for areas to register on. Modules are declared only in this file. */
export const module = (name: ModuleName): Module => moduleWithConfig(name);

/** Only for `runBlocks.ts`, where areas register their config blocks. */
export const moduleWithConfig = (name: ModuleName) => (moduleForLatecomers ?? angular.module(name)) as ModuleWithConfig;

/** Names of the modules made by `lazyModule` so far, in the order in which they loaded. */
const lazyPieces: string[] = [];

function declared(name: string) {
  try {
    return angular.module(name);
  } catch {
    // AngularJS has no other way to check whether a module exists
    return angular.module(name, []);
  }
}

/**
 * Returns a module on which files of a lazy module register. AngularJS ignores anything added to a module that has already run, and
 * the chunks of a lazy module may load at different times. So each call creates a separate module, which the named module requires.
 */
export function lazyModule(name: string): Module {
  const piece = angular.module(`${name}#${lazyPieces.length}`, []);
  lazyPieces.push(piece.name);
  declared(name).requires.push(piece.name);
  return piece as Module;
}

/** Returns the loaded parts of a lazy module. */
export const piecesOf = (name: string) => lazyPieces.filter((piece) => piece.startsWith(`${name}#`));

/** Adds the loaded parts of a lazy module to the injector, which skips those that it already has. */
export const activateLazyModule = ($injector: Injector, name: string) => $injector.loadNewModules(piecesOf(name));
