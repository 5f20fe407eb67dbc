import type { Loaders, LoaderTable, LoaderTools } from '../types';

/**
 * Each file of `src/sdk/loaders/` creates the loaders for one or more kinds of resource. For an example, see `loaders/userState.ts`.
 * Files without a default export and files in subfolders contain helpers.
 */
const families = import.meta.glob(['../loaders/*.ts', '!../loaders/*.test.ts'], { eager: true }) as Record<
  string,
  { default?: (tools: LoaderTools) => Loaders }
>;

/** Returns all loaders by kind. The pages read all their data through them. */
export function makeLoaders(tools: Omit<LoaderTools, 'loaders'>): LoaderTable {
  const loaders = {} as LoaderTable;
  for (const { default: make } of Object.values(families)) {
    if (make) Object.assign(loaders, make({ ...tools, loaders }));
  }
  return loaders;
}
