import type { AppType, CODES } from '../shared/records';

/**
 * A folder that loads on demand: its `lazyModule.ts` has this row as its default export. The build adds what loads the folder's
 * files and `templates/lazy-modules/<name>/`.
 */
export interface LazyModule {
  /** The name to load the module by. Its files register on it with `lazyModule(name)`. */
  name: string;
  /** Only for modules that are not a folder. Receives the names that will be injected. */
  load?: (wanted?: readonly string[]) => Promise<unknown>;
  /** The views that it draws. */
  viewTypes?: (keyof (typeof CODES)['viewTypes'])[];
  /** Lazy modules that must be there first. */
  dependencies?: string[];
  /** The editions that have it; absent: all. */
  appTypes?: AppType[];
  /** The module belongs to the first screen, so it does not wait for the second part of the client. */
  isForFirstScreen?: boolean;
  /** Scripts and style sheets with fixed URLs, for other documents such as a print preview. */
  files?: string[];
  /** The module's files must load one after another. */
  serie?: boolean;
}

type Loadable = LazyModule & Required<Pick<LazyModule, 'load'>>;

/** Every lazy module of the client. */
export const lazyModules: Loadable[] = Object.values(
  import.meta.glob<{ default: LazyModule; loadFolder: Loadable['load'] }>('/src/**/lazyModule.ts', { eager: true }),
).map((glue) => ({ load: glue.loadFolder, ...glue.default }));
