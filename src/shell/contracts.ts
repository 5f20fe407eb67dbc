/** The door of the application shell: what other areas may use. */
import type { ReadOnlyObservableValue } from '../binding/contracts';

export type * from './contracts/apps';
export type * from './contracts/authentication';
export type * from './contracts/lazyLoad';
export type * from './contracts/resourceModels';
export type * from './contracts/sdkClient';
export type * from './contracts/url';

/** Tells whether one page is sliding over another on a phone. */
export interface MobileStateTransitionService {
  inProgress$: ReadOnlyObservableValue<boolean>;
  start(): void;
  done(): void;
}

declare module '../framework/injectables' {
  interface Injectables {
    MobileStateTransitionService: MobileStateTransitionService;
  }
}
