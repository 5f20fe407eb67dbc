import type { ReadOnlyObservableValue, Unsubscribe } from './observables';

/** A native or jQuery event. */
export type AnyEvent = Event | JQuery.Event | JQuery.TriggeredEvent;

/** A native or jQuery key event. */
export type KeyPress = KeyboardEvent | JQuery.TriggeredEvent;

/** An entry in the stack of key listeners. The topmost listener that accepts a key handles it. */
export interface KeyListenerAccess {
  identifier: unknown;
  accepts(event: KeyPress): unknown;
}

interface EndOptions {
  element: JQuery;
  /** The event is only skipped if this returns false, not another falsy value. */
  eventFilter?(event: JQuery.TriggeredEvent): unknown;
}

/** Manages all listeners of the window and the document. */
export interface TavrinGlobalEventService {
  /** Adds a listener on top of the stack in the next turn of the event loop. Returns a function that removes it. */
  requestExclusiveKeyListenerAccess(
    identifier: unknown,
    accepts?: KeyListenerAccess['accepts'],
  ): (options?: { useTimeout?: boolean }) => unknown;
  /** Takes effect in the next turn of the event loop, or immediately if `useTimeout` is false. */
  releaseExclusiveKeyListenerAccess(identifier: unknown, options?: { useTimeout?: boolean }): TavrinGlobalEventService;
  /** Key handlers must ignore all events for which this returns false. */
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

  /** The position of the pointer in the window. Undefined after the last finger has left the screen. */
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
  /** Whether this tab was duplicated from another one. */
  readonly currentTabIsADuplicate: boolean;
  readonly theUserIsDraggingAnElementFromOurOwnSite: boolean;

  /** Tells all listeners of "tavrin-resize" to measure again. */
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
