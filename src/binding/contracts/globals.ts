import type { AppType } from '../../shared/records';

/** What was fixed when the client was built. The page injects it as `globals`; the data SDK gets the same record. */
export interface Globals {
  readonly version: string;
  readonly environment: 'production' | 'staging' | 'development';
  /** The service's origin, without a slash at the end. */
  readonly serverUrl: string;
  /** Address of the script that runs the data SDK in a worker. */
  readonly workerScript: string;
  /** The build runs in the phone shell. */
  readonly isMobileApp: boolean;
  /** A switch for developers: page and SDK behave as if there were no network. */
  readonly pretendToBeOffline: boolean;
  /** The edition that this build serves. */
  readonly appType: AppType;
}

declare module '../../framework/injectables' {
  interface Injectables {
    globals: Globals;
  }
}
