import type { Unsubscribe } from '../../binding/contracts';
import type { SourceFilter } from '../../collection/contracts';
import type { CardImagePosition } from '../../entries/contracts';
import type { ElementConfig, FilterTree, ListElement, ShortId, Uuid, View } from '../../shared/records';
import type { DispatchOptions, ResourceModels } from '../../shell/contracts';

export type { ElementConfig };

/**
 * The settings that more than one part of the client reads. View types declare their own, see `getSettings`. The configuration of each
 * field is stored under its uuid: `readElementConfig` reads it, and `setElementConfig` changes it. A type, so that it is assignable to
 * a record, unlike an interface.
 */
export type ViewSettings = {
  elementOrder?: Uuid[];
  /** The saved filter with which the view opens. */
  filterId?: number | null;
  filter?: FilterTree | null;
  /** The ShortID of the field whose values a board adds up. */
  aggregateBy?: string | null;
  /** The ShortID of the Subentries field from which the view builds its tree. */
  subentriesElementShortId?: ShortId;
  /** Null shows all fields on a card. */
  maxNumberOfElementsInBadge?: number | 'MAX' | null;
  badgeImagePosition?: CardImagePosition;
  zoomFactor?: number;
  /** For views over many lists. The filter uses virtual fields. */
  sourceFilter?: SourceFilter;
  filterTree?: FilterTree;
  /** For the view of assigned entries. */
  recentUserIds?: number[];
};

export interface SaveOptions extends DispatchOptions {
  /** The displayed values of settings that the view did not have yet. */
  formerSettings?: object;
  /**
   * Set this if the user has edited the view, and may do so. Once the session has ended, the view cannot check the right itself, and
   * would not save the change for the user's next sign-in.
   */
  isPermitted?: boolean;
}

/** A saved view of a list, a workspace or the user. Has all properties of its record. */
export interface ViewModel extends Omit<View, 'settings'> {
  settings: ViewSettings;
  iconClassNames: string;
  /** The view's model in the data store. */
  getModel(): ReturnType<ResourceModels['listView' | 'workspaceView' | 'userView']>;
  /** A view type that declares its own settings names them: `getSettings<WikiViewSettings>()`. So does `extendSettings`. */
  getSettings<Settings extends object = ViewSettings>(): Settings;
  setSettings(settings: ViewSettings): void;
  /** Merges the keys into the settings, one level deep. */
  extendSettings<Settings extends object = ViewSettings>(settings: Partial<NoInfer<Settings>>): void;
  /** Creates the configuration if there is none, which counts as a change. */
  getElementConfig(element: ListElement, defaultConfig?: ElementConfig): ElementConfig;
  /** Keeps the other keys of the configuration. A key that is undefined is removed. */
  setElementConfig(element: ListElement, config: ElementConfig): void;
  setDefaultElementConfig(element: ListElement): void;
  setElementOrder(elements: readonly ListElement[]): void;
  getElementOrder(): Uuid[] | undefined;
  getVisibleElements(elements: readonly ListElement[]): ListElement[];
  /** Emits "list-element-width-changed" unless `shouldEmit` is false. */
  setWidthOfElement(element: ListElement, width: string, shouldEmit?: boolean): void;
  getWidthOfElement(element: ListElement): string | undefined;
  /** Saves the view. Sends nothing for guests, or if nothing has changed since the last save. */
  save(options?: SaveOptions): angular.IPromise<ViewModel>;
  /**
   * Like `save`, for settings that were replaced because their field is missing. Does not save a shared view for members with field
   * restrictions. The field may only be hidden from them, and other users would lose their settings.
   */
  saveRepairs(): angular.IPromise<ViewModel>;
  /** Restores the last saved state. */
  reset(): void;
  /** Calls back on changes. The view only follows its stored record while it has such callbacks. */
  onChange(callback: () => void): Unsubscribe;
  triggerChange(): void;
}

export type ViewModelConstructor = new (record: Partial<View> | ViewModel) => ViewModel;

declare module '../../framework/injectables' {
  interface Injectables {
    ViewModel: ViewModelConstructor;
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    'list-element-width-changed': [change: { listElement: ListElement }];
  }
}
