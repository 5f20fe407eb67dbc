/** The types of forms, inline editing and suggestions for other areas. */
import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { TextKey } from '../../shared/utils/texts/textPlace';

/** The controller of `tavrin-form`. Fields require it as `tavrinForm`. */
export interface TavrinFormController {
  /** True if no field has an error. */
  readonly isValid$: ReadOnlyObservableValue<boolean>;
  readonly showErrors$: ReadOnlyObservableValue<boolean>;
  /** Makes the form invalid while the message is not empty. The returned function unregisters the message. */
  registerErrorMessage(key: string, message$: ReadOnlyObservableValue<string | null | undefined>): Unsubscribe;
  setErrorMessage(key: string, message: string | null | undefined): void;
}

export interface TavrinInlineEditInterface {
  readonly classes: {
    readonly inProgress: 'tavrin-inline-edit-in-progress';
    readonly input: 'tavrin-inline-edit-input';
    readonly multiline: 'tavrin-inline-edit-multiline';
  };
  readonly attributes: { readonly container: 'tavrin-inline-edit-container'; readonly trigger: 'tavrin-inline-edit-trigger' };
  readonly events: { readonly namespace: 'tavrinInlineEdit'; readonly longClick: 'tavrin-long-click' };
  /** The key under which an element's data contains its inline edit API. */
  readonly data: { readonly api: 'tavrinInlineEditApi' };
}

/**
 * The result of `on-edit-start` for a text that others may change during the edit. It then follows the rules of `TextEditing`, and its
 * draft is kept under the key.
 */
export interface InlineEditText {
  key: TextKey;
  stored$: ReadOnlyObservableValue<string>;
  /** For titles and other values of one line. */
  isOneLine?: boolean;
  /** Opens the edit again when Ctrl+Z brings its text back, unless it starts as usual. */
  reopen?(): void;
}

export interface InlineEditHandle {
  getValue(options?: { trim?: boolean }): string;
  setValue(value: string): JQLite;
  /** Returns null as soon as the edit ends, although the field stays until its text is saved. */
  getInputElement(): JQLite | null;
  hasKeyListenerAccess(event?: KeyboardEvent | JQuery.TriggeredEvent): boolean;
  start(options?: { selectText?: boolean; caretPosition?: number }): void;
  end(options?: { value?: string; keyCode?: number }): void;
  /** Cancels the edit and restores the original text. */
  abort(): void;
  /** Prevents the edit from ending while it is set. */
  setKeepOpen(keepOpen: boolean): void;
  focus(): void;
}

export interface AutocompleteSuggestion {
  key: string | number;
  /** Positions the menu at this character instead of the text cursor. */
  characterIndexForPositioning?: number;
  onSelect: () => unknown;
  title?: string;
  /** HTML that is sanitized before it is displayed. */
  titleHtml?: string;
  subtitle?: string;
  subtitleHtml?: string;
  user?: object;
  iconClassNames?: string;
}

export interface AutocompleteState {
  text: string;
  caretPosition: number;
}

export interface AutocompleteConfiguration {
  element: JQLite;
  getSuggestions: (state: AutocompleteState) => readonly AutocompleteSuggestion[];
  limit?: number;
  /** On phones, returns the element above which the menu is placed. */
  getMobileOffsetBottomAnchor?: () => JQLite | null;
  onToggle?: (isOpen: boolean, wasOpen?: boolean) => void;
  scrollTop$?: ReadOnlyObservableValue<number>;
}

export type TavrinUiAutocomplete = (configuration: AutocompleteConfiguration) => {
  readonly isOpen$: ReadOnlyObservableValue<boolean>;
  destroy: () => void;
};

export interface Transformation {
  originX: number;
  originY: number;
  translateX: number;
  translateY: number;
  scale: number;
}

export type TavrinZoomLogic = (options: { getPosition: () => { left: number; top: number } }) => {
  readonly transformation$: ObservableValue<Transformation>;
  reset(): void;
  zoom(options: { deltaScale: number; x: number; y: number }): void;
  panBy(options: { originX: number; originY: number }): void;
  panTo(options: { originX: number; originY: number; scale: number }): void;
  isZoomedIn(): boolean;
  isZoomedOut(): boolean;
};

/** The sizes of entry cards, so that all lists reserve the same height for them. */
export interface TavrinBadgeUtils {
  getMinHeightForBadge(): number;
  getMinHeightForWrapper(): number;
  getWrapper(options: { badgeElement: JQLite }): JQLite;
  getPlaceholder(options: { rowHeight: number }): JQLite;
}

export interface TavrinBadgeEditShadowInterface {
  readonly tags: { readonly shadow: 'tavrin-badge-edit-shadow' };
  readonly classes: {
    readonly controlsPlaceholder: 'tavrin-badge-edit-shadow__additional-controls';
    readonly controlsList: 'tavrin-badge-edit-shadow__controls-list';
    readonly control: 'tavrin-badge-edit-shadow__control';
    readonly badgeContainer: 'tavrin-badge-edit-shadow__badge-container';
  };
  readonly events: { readonly namespace: 'tavrin-badge-edit-shadow' };
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinInlineEditInterface: TavrinInlineEditInterface;
    TavrinUiAutocomplete: TavrinUiAutocomplete;
    TavrinZoomLogic: TavrinZoomLogic;
    TavrinBadgeUtils: TavrinBadgeUtils;
    TavrinBadgeEditShadowInterface: TavrinBadgeEditShadowInterface;
  }
}
