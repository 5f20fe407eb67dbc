// Modules that the build generates (`scripts/viteLoading.ts`).

/** Registers the template under its key and brings its style sheet. For a template whose key only the router names. */
declare module '*.html' {}

declare module 'virtual:tavrin:generalSheets' {}

/** The files of the lazy folder whose path follows: to fetch them ahead of time, and for tests. */
declare module 'virtual:tavrin:folder:*' {}

declare module 'virtual:tavrin:dialogs' {
  /** One chunk for each area, with the names that it registers. */
  const chunks: { names: string[]; load(): Promise<unknown> }[];
  export default chunks;
}
