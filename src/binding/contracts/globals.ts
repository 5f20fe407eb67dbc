import type { BuildConstants } from '../../sdk/types';

/** What was fixed when the client was built: one per edition and shell. The data SDK gets the same record. */
export type Globals = Readonly<BuildConstants>;

declare module '../../framework/injectables' {
  interface Injectables {
    globals: Globals;
  }
}
