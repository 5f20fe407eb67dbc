/** The door of the application shell: what other areas may use. */
import type { ReadOnlyObservableValue } from '../binding/contracts';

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
