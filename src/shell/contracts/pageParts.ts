import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { SyncStatus } from '../../sdk/types';
import type { Edition } from '../../shared/editions';
import type { CurrentUser, List, Workspace } from '../../shared/records';
import type { TextId } from '../../shared/textIds';

export interface SynchronizationService {
  syncStatus$: ReadOnlyObservableValue<SyncStatus | undefined>;
  /** Only true for synchronizations that take longer than a second. */
  showSyncStatus$: ReadOnlyObservableValue<boolean>;
}

/** Sets the title of the browser tab. */
export interface TavrinTitleService {
  /** The name of the current edition. */
  readonly appTitle: string;
  /** The title of the newest open details, or else of the current screen. */
  readonly currentTitle: string;
  /** The most specific part comes first. Without parts, only the name of the app is shown. */
  setTitle(...parts: string[]): void;
  /** Shows a text of the app, which is translated again when the language changes. */
  setTranslatedTitle(textId: TextId): void;
  /** Follows a change of the name that the screen has as its title. Any other title stays. */
  renameScreen(formerName: string, name: string): void;
  /** The title of entry details precedes that of the screen until they are closed. */
  openDetails(): { setTitle(...parts: string[]): void; close(): void };
  onChange(callback: () => void): Unsubscribe;
}

export interface GlobalSearchService {
  isDialogOpen$: ObservableValue<boolean>;
  readonly FOCUS_INPUT_EVENT: 'tavrin-global-search-focus-input';
  emitFocusInputEvent(): void;
  /** Opens the search, or focuses its input again. */
  handleShortcut(): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    SynchronizationService: SynchronizationService;
    TavrinTitleService: TavrinTitleService;
    GlobalSearchService: GlobalSearchService;
    /** Returns the other editions in which a list or workspace can be opened. */
    getOpenInAppOptions: (options: { list?: List | null; workspace?: Workspace | null; user?: CurrentUser | null }) => Edition[];
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    'tavrin-global-search-focus-input': [];
  }
}
