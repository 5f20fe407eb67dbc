import type { Unsubscribe } from '../../binding/contracts';
import type { ListElement, Uuid, View } from '../../shared/records';
import type { DispatchOptions } from '../../shell/contracts';

/** How a view shows one field; view modes add keys of their own. */
export interface ElementConfig {
  isHidden?: boolean;
  /** Pixels, as in "120px". */
  width?: string;
  [key: string]: any;
}

export interface SaveOptions extends DispatchOptions {
  /** What was shown for settings that the view did not have yet. */
  formerSettings?: Record<string, unknown>;
}

/** A saved view of a list, a workspace or the user. Carries every field of its record. */
export interface ViewModel extends Omit<View, 'settings'> {
  settings: Record<string, any>;
  iconClassNames: string;
  /** The view's model in the data store. */
  getModel(): any;
  getSettings(): Record<string, any>;
  setSettings(settings: Record<string, any>): void;
  /** Merges the keys, one level deep. */
  extendSettings(settings: Record<string, any>): void;
  /** Creates the configuration when there is none, which counts as a change. */
  getElementConfig(element: ListElement, defaultConfig?: ElementConfig): ElementConfig;
  setElementConfig(element: ListElement, config: ElementConfig): void;
  setDefaultElementConfig(element: ListElement): void;
  setElementOrder(elements: readonly ListElement[]): void;
  getElementOrder(): Uuid[] | undefined;
  getVisibleElements(elements: readonly ListElement[]): ListElement[];
  /** Emits "list-element-width-changed" unless told not to. */
  setWidthOfElement(element: ListElement, width: string, shouldEmit?: boolean): void;
  getWidthOfElement(element: ListElement): string | undefined;
  /** Sends nothing for a guest or when nothing has changed since the last save. */
  save(options?: SaveOptions): angular.IPromise<ViewModel>;
  /**
   * `save` for settings that were replaced because their field is missing. A shared view is not saved by a member with field
   * restrictions: the field may only be withheld, and the others would lose their settings.
   */
  saveRepairs(): angular.IPromise<ViewModel>;
  /** Back to what was saved last. */
  reset(): void;
  /** The view follows its stored record while somebody listens. */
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
