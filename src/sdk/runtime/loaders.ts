import type { Loaders, LoaderTable, LoaderTools } from '../types';

/**
 * A file of `src/sdk/loaders/` makes the loaders of one or more kinds of resource: see `loaders/userState.ts` there.
 * Files without a default export, and those in folders below, help them.
 */
const families = import.meta.glob(['../loaders/*.ts', '!../loaders/*.test.ts'], { eager: true }) as Record<
  string,
  { default?: (tools: LoaderTools) => Loaders }
>;

/** Every read of the pages goes through this table. */
export function makeLoaders(tools: Omit<LoaderTools, 'loaders'>): LoaderTable {
  const loaders = {} as LoaderTable;
  for (const { default: make } of Object.values(families)) {
    if (make) Object.assign(loaders, make({ ...tools, loaders }));
  }
  return loaders;
}
