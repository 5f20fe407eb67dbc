// Modules that the build generates (`scripts/viteLoading.ts`).

/** Registers the template under its key and loads its style sheet. For templates whose keys are only used by the router. */
declare module '*.html' {}

declare module 'virtual:tavrin:generalSheets' {}

/** Imports the files of a lazy folder, to preload them and for tests. */
declare module 'virtual:tavrin:folder:*' {}

declare module 'virtual:tavrin:lazyFiles' {
  /** Loads the folder of each lazy module. */
  export const folders: Record<string, () => Promise<unknown>>;
  /** The chunks of "tavrin.dialogs", one per area, with the names that each registers. */
  export const dialogs: { names: string[]; load(): Promise<unknown> }[];
}
