import type { AppType, CODES } from '../shared/records';

/**
 * The configuration of a folder that is loaded on demand. It is the default export of its `lazyModule.ts`. The build adds the
 * function that loads the folder's files and `templates/lazy-modules/<name>/`.
 */
export interface LazyModule {
  /** The name by which the module is loaded. Its files register on it with `lazyModule(name)`. */
  name: string;
  /** Only for modules without a folder. Receives the names that will be injected. */
  load?: (wanted?: readonly string[]) => Promise<unknown>;
  /** The types of views that it renders. */
  viewTypes?: (keyof (typeof CODES)['viewTypes'])[];
  /** Lazy modules that must be loaded before. */
  dependencies?: string[];
  /** The editions that have this module. Defaults to all. */
  appTypes?: AppType[];
  /** Set if the module belongs to the first screen, so that it does not wait for the second part of the client. */
  isForFirstScreen?: boolean;
  /** Scripts and style sheets with fixed URLs, for other documents such as a print preview. */
  files?: string[];
  /** Whether the files of the module must be loaded one after the other. */
  serie?: boolean;
}

type Loadable = LazyModule & Required<Pick<LazyModule, 'load'>>;

/** The table of all files is large, so it comes with the second part, for which these modules wait. */
const loadFolder = async (name: string) => (await import('virtual:tavrin:lazyFiles')).folders[name]();

/** All lazy modules of the client. */
export const lazyModules: Loadable[] = Object.values(
  import.meta.glob<{ default: LazyModule; loadFolder?: Loadable['load'] }>('/src/**/lazyModule.ts', { eager: true }),
).map((glue) => ({ load: glue.loadFolder ?? (() => loadFolder(glue.default.name)), ...glue.default }));
