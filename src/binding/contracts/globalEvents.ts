import type { ReadOnlyObservableValue, Unsubscribe } from './observables';

/** A browser event, wrapped or not. */
export type AnyEvent = Event | JQuery.Event | JQuery.TriggeredEvent;

/** A key event, wrapped or not. */
export type KeyPress = KeyboardEvent | JQuery.TriggeredEvent;

/** An entry of the key-listener stack. The top-most one that accepts a key owns it. */
export interface KeyListenerAccess {
  identifier: unknown;
  accepts(event: KeyPress): unknown;
}

interface EndOptions {
  element: JQuery;
  /** Skips the event if this returns exactly false. */
  eventFilter?(event: JQuery.TriggeredEvent): unknown;
}

/** Owns all window and document listeners of the page. */
export interface TavrinGlobalEventService {
  /** On top of the stack from the next turn on. Returns the function that releases the access. */
  requestExclusiveKeyListenerAccess(
    identifier: unknown,
    accepts?: KeyListenerAccess['accepts'],
  ): (options?: { useTimeout?: boolean }) => unknown;
  /** Takes effect one timer turn later, or at once if `useTimeout` is false. */
  releaseExclusiveKeyListenerAccess(identifier: unknown, options?: { useTimeout?: boolean }): TavrinGlobalEventService;
  /** Key handlers leave alone every event for which this is false. */
  hasKeyListenerAccess(identifier: unknown, event?: KeyPress): boolean;
  getHandlerForEvent(event?: KeyPress): KeyListenerAccess | null | undefined;
  getHandlerForEventFrom(index: number, event: KeyPress): KeyListenerAccess | null;
  isExclusiveKeyListenerAccessRequested(): boolean;
  onExclusiveKeyListenerAccessChanged(callback: () => void): Unsubscribe;
  triggerExclusiveKeyListenerAccessChanged(): void;

  isAltKeyPressed(): boolean;
  isShiftKeyPressed(): boolean;
  /** Null if no key is pressed. */
  getCurrentKeyCode(): number | null;

  /** Pointer position in the window. Undefined after the last finger has left the screen. */
  clientX$: ReadOnlyObservableValue<number | undefined>;
  clientY$: ReadOnlyObservableValue<number | undefined>;
  getClientX(event: AnyEvent): number | undefined;
  getClientY(event: AnyEvent): number | undefined;
  isMultiTouchGesture(event: AnyEvent): boolean;
  isRightClick(event: AnyEvent): boolean;
  didUserIntentToOpenContentInANewTab(event: AnyEvent): boolean;
  /** True if the pointer moved more than 5 pixels along an axis, which makes it a drag and not a click. */
  didCursorMoveDuringLastClick(): boolean;

  /** Null if no element or only the body has the focus. */
  focusedElement$: ReadOnlyObservableValue<JQuery | null>;
  documentHasFocus$: ReadOnlyObservableValue<boolean>;
  documentIsVisible$: ReadOnlyObservableValue<boolean>;
  /** This tab was opened as a copy of another. */
  readonly currentTabIsADuplicate: boolean;
  readonly theUserIsDraggingAnElementFromOurOwnSite: boolean;

  /** Makes everything measure again that follows "tavrin-resize". */
  triggerResize(event?: AnyEvent): void;
  onTransitionEnd(options: EndOptions & { callback: (event: JQuery.TriggeredEvent) => void }): Unsubscribe;
  onAnimationEnd(options: EndOptions & { callback: (event: JQuery.TriggeredEvent) => void }): Unsubscribe;
  /** Never rejects. */
  awaitTransitionEnd(options: EndOptions & { maxTransitionTime?: number }): angular.IPromise<void>;

  /** Registers a handler for the Back button. The newest handler is called first, and returns true if it has handled the press. */
  registerAndroidBackbuttonHandler(handler: () => boolean): Unsubscribe;
  destroy(): void;
}

type KeyName =
  | 'ESC'
  | 'Enter'
  | 'Tabulator'
  | 'Space'
  | 'Backspace'
  | 'Delete'
  | 'LeftArrow'
  | 'UpArrow'
  | 'RightArrow'
  | 'DownArrow'
  | 'Plus'
  | 'Minus'
  | 'PageUp'
  | 'PageDown'
  | 'End'
  | 'Home'
  | `F${1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10 | 11 | 12}`
  | 'A'
  | 'B'
  | 'C'
  | 'F'
  | 'I'
  | 'K'
  | 'M'
  | 'O'
  | 'U'
  | 'X'
  | 'Y'
  | 'Z'
  | 'P'
  | 'LeftParenthesis'
  | 'LeftSquareBracket';

export type EventKeyCodes = Readonly<Record<KeyName, number>>;

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinGlobalEventService: TavrinGlobalEventService;
    EventKeyCodes: EventKeyCodes;
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    'tavrin-resize': [event?: unknown];
  }
}
