/*
 * Defines the application's events with their arguments, and the emitter that delivers them.
 * `Event` supplies the names, `BusEvents` maps each name to its argument tuple, and `EventBus`
 * ties the two together, so that the compiler checks publishers and listeners alike. Subscribing
 * and unsubscribing replace the listener array instead of changing it, so a `publish` in progress
 * goes on with the array it started with.
 */
import type { Document, Node } from './model';

/**
 * `as const` keeps the literal types, which have to match the keys of `BusEvents`.
 */
export const Event = {
  DOCUMENT_OPENED: 'DocumentOpenedEvent',
  DOCUMENT_SAVED: 'DocumentSavedEvent',
  DOCUMENT_CLOSED: 'DocumentClosedEvent',
  DOCUMENT_DIMENSIONS_CHANGED: 'DocumentDimensionsChangedEvent',
  NODE_SELECTED: 'NodeSelectedEvent',
  NODE_MOVED: 'NodeMovedEvent',
  NODE_TEXT_CAPTION_CHANGED: 'NodeTextCaptionChangedEvent',
  NODE_FONT_CHANGED: 'NodeFontChangedEvent',
  NODE_FONT_COLOR_PREVIEW: 'NodeFontColorPreviewEvent',
  NODE_BRANCH_COLOR_CHANGED: 'NodeBranchColorChangedEvent',
  NODE_BRANCH_COLOR_PREVIEW: 'NodeBranchColorPreviewEvent',
  NODE_CREATED: 'NodeCreatedEvent',
  NODE_DELETED: 'NodeDeletedEvent',
  NODE_OPENED: 'NodeOpenedEvent',
  NODE_CLOSED: 'NodeClosedEvent',
  ZOOM_CHANGED: 'ZoomChangedEvent',
  SET_ZOOM: 'SetZoomEvent',
  NOTIFICATION_INFO: 'NotificationInfoEvent',
  NOTIFICATION_WARN: 'NotificationWarnEvent',
  NOTIFICATION_ERROR: 'NotificationErrorEvent',
  DESTROY: 'DestroyEvent',
} as const;

export type BusEvents = {
  DocumentOpenedEvent: [document: Document, shouldCenter: boolean];
  DocumentSavedEvent: [document: Document];
  DocumentClosedEvent: [];
  DocumentDimensionsChangedEvent: [document: Document];
  /**
   * `previous` is null if nothing was selected before.
   */
  NodeSelectedEvent: [node: Node, previous: Node | null];
  NodeMovedEvent: [node: Node];
  NodeTextCaptionChangedEvent: [node: Node];
  NodeFontChangedEvent: [node: Node];
  NodeFontColorPreviewEvent: [node: Node, color: string];
  NodeBranchColorChangedEvent: [node: Node];
  NodeBranchColorPreviewEvent: [node: Node, color: string];
  NodeCreatedEvent: [node: Node];
  /**
   * The former parent is passed along because removing a node from the map sets its `parent` to
   * null.
   */
  NodeDeletedEvent: [node: Node, formerParent: Node];
  NodeOpenedEvent: [node: Node];
  NodeClosedEvent: [node: Node];
  ZoomChangedEvent: [factor: number];
  SetZoomEvent: [factor: number];
  NotificationInfoEvent: [message: string];
  NotificationWarnEvent: [message: string];
  NotificationErrorEvent: [message: string];
  DestroyEvent: [];
};

/** The name of an event, followed by its arguments. */
export type BusEvent = { [Name in keyof BusEvents]: [Name, ...BusEvents[Name]] }[keyof BusEvents];

/**
 * Results are ignored, so a promise returned by a listener is not awaited.
 */
type Listener<Values extends unknown[]> = (...values: Values) => unknown;

/** Calls listeners synchronously in `publish`, in the order in which they subscribed. */
export class EventEmitter<Events extends Record<string, unknown[]>> {
  private listeners: { [Name in keyof Events]?: { listener: Listener<Events[Name]>; isOnce: boolean }[] } = {};

  /** Returns a function that unsubscribes. */
  subscribe<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>, isOnce = false) {
    // A listener added while the same event is being published is first called at the next
    // `publish`.
    this.listeners[name] = [...(this.listeners[name] ?? []), { listener, isOnce }];
    return () => this.unsubscribe(name, listener);
  }
  once<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>) {
    return this.subscribe(name, listener, true);
  }
  unsubscribe<Name extends keyof Events>(name: Name, listener: Listener<Events[Name]>) {
    // Removes every subscription of this function to the event, including one made with `once`. If
    // a `publish` of the event is under way, the listener can still be called by it.
    this.listeners[name] = this.listeners[name]?.filter((subscription) => subscription.listener !== listener);
  }
  publish<Name extends keyof Events>(name: Name, ...values: Events[Name]) {
    for (const { listener, isOnce } of this.listeners[name] ?? []) {
      // Unsubscribing before the call keeps the listener from running again if it publishes the
      // same event itself.
      if (isOnce) this.unsubscribe(name, listener);
      // An exception ends the loop and reaches the publisher, so later listeners are not called.
      listener(...values);
    }
  }
  removeAllListeners() {
    this.listeners = {};
  }
}

export class EventBus extends EventEmitter<BusEvents> {}
