import type { AppType, CODES } from '../shared/records';

/** A folder that loads on demand: its `lazyModule.ts` has this row as its default export. */
export interface LazyModule {
  /** The name under which the client asks for it, and of the framework module that its `main.ts` declares. */
  name: string;
  load: () => Promise<unknown>;
  /** The views that it draws. */
  viewTypes?: (keyof (typeof CODES)['viewTypes'])[];
  /** Lazy modules that must be there first. */
  dependencies?: string[];
  /** The editions that have it; absent: all. */
  appTypes?: AppType[];
  /** It belongs to the first screen, and does not wait for the second part of the client. */
  isForFirstScreen?: boolean;
  /** Scripts and style sheets with fixed addresses, for other documents such as a print preview. */
  files?: string[];
  /** Its files must load one after another. */
  serie?: boolean;
}

/** Every lazy module of the client. */
export const lazyModules: LazyModule[] = Object.values(
  import.meta.glob('/src/**/lazyModule.ts', { eager: true, import: 'default' }) as Record<string, LazyModule>,
);
