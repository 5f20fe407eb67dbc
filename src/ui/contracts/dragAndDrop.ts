/** Drag and drop by mouse and touch: containers, their arrays, automatic scrolling, and the swipe menu. */

/** The events of a drake, each with the values that its listeners receive. */
export interface DragEvents {
  drag: [item: HTMLElement, source: HTMLElement];
  cloned: [clone: HTMLElement, item: HTMLElement, kind: 'copy' | 'mirror'];
  over: [item: HTMLElement, container: HTMLElement, source: HTMLElement];
  out: [item: HTMLElement, container: HTMLElement, source: HTMLElement];
  shadow: [item: HTMLElement, container: HTMLElement, source: HTMLElement];
  drop: [item: HTMLElement, target: HTMLElement, source: HTMLElement, sibling: HTMLElement | null];
  cancel: [item: HTMLElement, container: HTMLElement, source: HTMLElement];
  remove: [item: HTMLElement, container: HTMLElement, source: HTMLElement];
  dragend: [item: HTMLElement];
  // the arrays belong to the caller, whose listener defines the type of their items
  'drag-model': [item: HTMLElement, source: HTMLElement, move: Pick<ModelDrop<never>, 'source' | 'sourceIndex'>];
  'drop-model': [item: HTMLElement, target: HTMLElement, source: HTMLElement, move: ModelDrop<never>];
  'remove-model': [item: HTMLElement, source: HTMLElement, move: Pick<ModelDrop<never>, 'source' | 'sourceIndex'>];
}

export type DragEventName = keyof DragEvents;

type InJQuery<Values extends unknown[]> = { [Index in keyof Values]: Values[Index] extends HTMLElement | null ? JQLite : Values[Index] };

export interface DragOptions {
  /** Makes further elements accept drops, in addition to the given containers. */
  isContainer?: (element: Element) => boolean;
  /** Whether the item can be dragged. */
  moves?: (item: Element, source: Element, handle: Element, sibling: Element | null) => boolean;
  /** Whether the item may be dropped into `target`, before `sibling` (null means at the end). */
  accepts?: (item: Element, target: Element, source: Element, sibling: Element | null) => boolean;
  /** Whether a press on `handle` must not start a drag. */
  invalid?: (item: Element, handle: Element) => boolean;
  /** The direction in which the items of a container are laid out. */
  direction?: 'vertical' | 'horizontal' | 'mixed';
  /** Locks the floating copy to one axis. */
  axis?: 'x' | 'y';
  copy?: boolean | ((item: Element, source: Element) => boolean);
  copySortSource?: boolean;
  /** A drop outside every container puts the item back. */
  revertOnSpill?: boolean;
  removeOnSpill?: boolean;
  /** The parent of the floating copy, or a function that returns it for each source. The default is the body. */
  mirrorContainer?: Element | ((source: Element) => Element | undefined) | null;
  /** The duration in ms of the animation in which other items move. */
  animationDuration?: number;
  ignoreInputTextSelection?: boolean;
}

/** An instance of the drag-and-drop library, with containers between which items can be dragged. */
export interface Drake {
  readonly dragging: boolean;
  containers: Element[];
  /** The arrays that the containers display, in the same order. Only if they are used. */
  models?: unknown[][];
  start(item: Element): void;
  end(): void;
  cancel(revert?: boolean): void;
  remove(): void;
  canMove(item: Element): boolean;
  destroy(): void;
  on<Name extends DragEventName>(name: Name, handler: (...values: DragEvents[Name]) => void): Drake;
  off<Name extends DragEventName>(name: Name, handler: (...values: DragEvents[Name]) => void): Drake;
  emit(name: DragEventName, ...values: unknown[]): Drake;
}

/** The value of the attribute `tavrin-ui-drag-and-drop`. */
export interface DragAndDropConfiguration {
  /** Items can be dragged by elements with the attribute `<name>-item-handle`. */
  name?: string;
  options?: DragOptions;
  /** Listeners by event name. They receive the scope event and the event's values, with elements wrapped in jQuery. */
  on?: { [Name in DragEventName]?: (event: angular.IAngularEvent, ...values: InJQuery<DragEvents[Name]>) => void };
  /** A class that the body has during a drag. */
  inProgressClass?: string;
  dragAndDropScrolling?: boolean;
}

/** The last argument of the event "drop-model": the arrays after the move. */
export interface ModelDrop<Item> {
  source: Item[];
  sourceIndex: number;
  target: Item[];
  targetIndex: number;
}

export interface DragBag {
  name: string;
  drake: Drake;
}

export interface TavrinUiDragAndDropService {
  add(scope: angular.IScope, name: string, drake: Drake): DragBag;
  find(scope: angular.IScope, name: string): DragBag | undefined;
  destroy(scope: angular.IScope, name: string): void;
}

export interface TavrinUiDragAndDropInterface {
  readonly classes: {
    readonly container: 'tavrin-ui-drag-and-drop';
    readonly dragInProgress: 'tavrin-ui-drag-in-progress';
    readonly mirrorContainer: 'tavrin-ui-drag-and-drop-mirror-container';
    readonly mirror: 'gu-mirror';
  };
  readonly attributes: { readonly itemHandle: 'item-handle' };
  readonly data: { readonly scope: 'tavrinUiDragAndDropScope' };
  /** `namespace` also identifies the key listener during a drag. */
  readonly events: { readonly namespace: 'tavrinUiDragAndDrop' };
}

export interface TavrinUiDragAndDropScrollInterface {
  readonly name: 'tavrinUiDragAndDropScroll';
  readonly events: {
    readonly namespace: 'tavrinUiDragAndDropScroll';
    readonly start: 'tavrin-ui-drag-and-drop-scroll-start';
    readonly end: 'tavrin-ui-drag-and-drop-scroll-end';
  };
}

/** The API of a row's swipe menu, which is stored in the data of the row's container under `TavrinUiSwipeMenuApi.data.api`. */
export interface SwipeMenuHandle {
  onSlidingFinished(): PromiseLike<void>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    /** Creates an instance of the drag-and-drop library for these containers. */
    makeDrake: (containers: Element[], options?: DragOptions) => Drake;
    TavrinUiDragAndDropService: TavrinUiDragAndDropService;
    TavrinUiDragAndDropInterface: TavrinUiDragAndDropInterface;
    TavrinUiDragAndDropScrollInterface: TavrinUiDragAndDropScrollInterface;
    /** Cancels the drag when the user presses Escape. */
    handleEscDuringDragAndDrop: (drake: Drake) => void;
    /** Scrolls containers when an item is dragged to their edges. */
    attachDragAndDropScrollingToDrake: (drake: Drake) => void;
    TavrinUiSwipeMenuApi: { readonly data: { readonly api: 'tavrinUiSwipeMenuApi' } };
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    /** Sent for every drag, regardless of its name. */
    [name: `tavrin-ui-drag-and-drop.${string}`]: unknown[];
  }
}
