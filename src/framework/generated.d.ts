// Modules that the build generates (`scripts/viteLoading.ts`).

/** Registers the template under its key and loads its style sheet. For templates whose keys are only used by the router. */
declare module '*.html' {}

declare module 'virtual:tavrin:generalSheets' {}

/** Imports the files of a lazy folder, to preload them and for tests. */
declare module 'virtual:tavrin:folder:*' {}

declare module 'virtual:tavrin:dialogs' {
  /** One chunk per area, with the names that it registers. */
  const chunks: { names: string[]; load(): Promise<unknown> }[];
  export default chunks;
}
