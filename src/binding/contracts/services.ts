import type { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { ReadOnlyObservableValue } from './observables';

export interface DimensionsService {
  /** The size of the window in pixels. */
  app$: ReadOnlyObservableValue<{ width: number; height: number }>;
  /** Starts tracking the window size. */
  init(): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinChangeCallbackMixin: typeof ChangeCallbackMixin;
    DimensionsService: DimensionsService;
    convertHtmlToMarkdown: (html: string) => string;
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    /** A view that failed to load calls `preventDefault` and loads again. */
    'tavrin-retry-failed-view': [];
  }
}
