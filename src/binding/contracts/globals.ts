import type { BuildConstants } from '../../sdk/types';

/** Build-time constants of the client, one set for each edition and shell. The data SDK gets the same record. */
export type Globals = Readonly<BuildConstants>;

declare module '../../framework/injectables' {
  interface Injectables {
    globals: Globals;
  }
}
