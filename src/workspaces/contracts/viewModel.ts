import type { Unsubscribe } from '../../binding/contracts';
import type { ListElement, Uuid, View } from '../../shared/records';
import type { DispatchOptions } from '../../shell/contracts';

/** Defines how a view shows a field. View types add their own keys. */
export interface ElementConfig {
  isHidden?: boolean;
  /** A length in pixels, for example "120px". */
  width?: string;
  [key: string]: any;
}

export interface SaveOptions extends DispatchOptions {
  /** The displayed values of settings that the view did not have yet. */
  formerSettings?: Record<string, unknown>;
}

/** A saved view of a list, a workspace or the user. Has all properties of its record. */
export interface ViewModel extends Omit<View, 'settings'> {
  settings: Record<string, any>;
  iconClassNames: string;
  /** The view's model in the data store. */
  getModel(): any;
  getSettings(): Record<string, any>;
  setSettings(settings: Record<string, any>): void;
  /** Merges the keys into the settings, one level deep. */
  extendSettings(settings: Record<string, any>): void;
  /** Creates the configuration if there is none, which counts as a change. */
  getElementConfig(element: ListElement, defaultConfig?: ElementConfig): ElementConfig;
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
