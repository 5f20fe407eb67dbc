/** The dialog system: opening dialogs, what their controllers receive, and docking. */

import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { State, StateParams } from '../../framework/rootScope';

export type DialogMode = 'modal' | 'alert' | 'dropdown' | 'inline' | 'overlay';
export type DockMode = 'innerLeft' | 'innerRight' | 'outerLeft' | 'outerRight' | 'none';

/** The reason for closing a dialog. Common reasons are in `reasonsToClose`, but callers may pass any other string. */
export type CloseReason = string;

interface ReasonsToClose {
  readonly clickOutside: CloseReason;
  readonly stateChange: CloseReason;
  readonly escKeyPress: CloseReason;
  readonly submitShortcut: CloseReason;
  readonly submitButtonClicked: CloseReason;
  readonly cancelButtonClicked: CloseReason;
  readonly backButtonClicked: CloseReason;
  readonly toggleButtonClicked: CloseReason;
  readonly toggleButtonDestroyed: CloseReason;
  readonly inlineContainerDestroyed: CloseReason;
  readonly swipeToDismiss: CloseReason;
  readonly replacedDetailsDialogs: CloseReason;
}

export interface CloseRequest<Result = unknown> {
  reasonToClose: CloseReason | undefined;
  isSubmit: boolean;
  isCancel: boolean;
  /** Closes the page; the promise of `open` resolves with the result. */
  resolve(result?: Result): void;
  /** Closes the page; the promise of `open` is rejected with the reason to close. */
  reject(reason?: unknown): void;
}

/**
 * Asked on every submit and cancel. The page closes only when the handler calls `resolve` or `reject`; while a promise that
 * it returned is pending, further requests are ignored.
 */
export type CloseHandler<Result = unknown> = (request: CloseRequest<Result>) => unknown;

export interface StateChange {
  toState: State;
  toStateParams: StateParams;
  fromState: State;
  fromStateParams: StateParams;
}

/** Options that can be set when a dialog is created or opened. */
export interface DialogOptions {
  /** Shown in the header unless the page brings its own; empty by default. */
  title?: string;
  /** `modal` by default. */
  mode?: DialogMode;
  /** The dialog needs only code of the first screen, so it opens without waiting for the second part of the client. */
  isForFirstScreen?: boolean;
  showHeader?: boolean;
  /** Leaves the focus where it is when the dialog opens; by default only inline. */
  keepCurrentFocus?: boolean;
  /** Enter submits the top page. */
  submitOnEnter?: boolean;
  /** Shows submit and cancel buttons instead of a close icon. By default only modal dialogs do. */
  isForm?: boolean;
  /** The result of the last page is the result of all pages in the container. */
  isWizard?: boolean;
  /** The page's action runs only when its own button is clicked. The Back arrow and a second click on the toggle cancel the page. */
  isAction?: boolean;
  /** Maximum height in pixels. By default the dropdown uses the free space that it needs. */
  maxHeightInDropdownMode?: number | null;
  maxWidthInDropdownMode?: number | null;
  /** Shows this page on the left, and pages opened from it beside it, if there is enough room. */
  useAsMaster?: boolean;
  /** The page replaces the other details of a container that shows a master page. */
  useAsDetails?: boolean;
  /** Under this key the client remembers where the dialog is docked. Without it, it cannot be docked. */
  dockableAs?: string;
  /** `innerRight` by default. */
  preferredDockMode?: DockMode;
  alwaysDocked?: boolean;
  shouldCloseOnClickOutsideInInlineMode?: boolean | ((click: { event: JQuery.TriggeredEvent | Event }) => boolean);
  /** Returns true by default. It is not called for transitions with `custom: { keepsDialogsOpen: true }`. */
  shouldCloseOnStateChange?: (change: StateChange) => boolean;
  /** The dialog shows a state of the router, which the browser's Back leaves. On phones, Back closes other dialogs and stays on the page. */
  isOfState?: boolean;
  /** A later dialog with the same recycling key reuses this one's container. */
  recyclableAs?: string;
  /** "right" opens towards the right of the toggle, another text towards the left. */
  preferredDropdownPositionX?: string;
  /** "bottom" opens below the toggle, another text above it. */
  preferredDropdownPositionY?: string;
  /** Places the dropdown on top of its toggle element. */
  coverUpToggleElement?: boolean;
  showDropdownArrow?: boolean;
  /** Created with the page's `$scope`, `$dialog`, `$element` and the values of `resolve`. */
  controller?: angular.Injectable<(...values: never[]) => unknown> | string;
  /** "ctrl" by default. */
  controllerAs?: string;
  /** Settled before the dialog shows, and given to the controller under the same names. One that fails keeps it from opening. */
  resolve?: Record<string, unknown>;
  templateUrl?: string;
  template?: string;
  /** An element that is compiled already becomes the page. */
  renderedElement?: JQLite;
  /** Opens as the next page of the open container with this key. */
  containerKey?: string;
  /** Needed for a dropdown. */
  toggleElement?: JQLite | Element;
  /** Needed inline. */
  inlineContainer?: JQLite | Element;
  swipeToDismiss?: boolean;
  windowClassNames?: string[];
  dialogClassNames?: string[];
  onBeforeDestroy?: () => void;
  onToggle?: (state: { isOpen: boolean }) => void;
  onClosingAnimationComplete?: (reason: CloseReason | undefined) => void;
}

/** An opened page: its options with all defaults, and what opening adds. */
export interface DialogConfig extends DialogOptions {
  id: string;
  mode: DialogMode;
  containerKey: string;
  resolveResults: Record<string, unknown>;
  deferred: angular.IDeferred<unknown>;
  isClosed: boolean;
  closeHandler: CloseHandler;
}

/** The handle that a dialog factory returns. Use it to open the dialog. */
export interface DialogHandle<Result = unknown> {
  /** Resolves with what the close handler resolves with; rejected with the reason when the dialog is cancelled. */
  open(options?: DialogOptions): angular.IPromise<Result>;
  submit(reason?: CloseReason): void;
  cancel(reason?: CloseReason): void;
}

/** The handle `$dialog` that a dialog's controller receives and that its template finds on the scope. */
export interface DialogPage<Result = unknown> {
  readonly id: string;
  /** The mode that the page was opened in; a docked page keeps it. */
  readonly mode: DialogMode;
  /** Opens further pages in the same container when it is given to `open`. */
  readonly containerKey: string;
  readonly isMaster: boolean;
  readonly windowClassNames: string[];
  readonly dialogClassNames: string[];
  readonly docked$: ReadOnlyObservableValue<boolean>;
  readonly dockableAs: string | undefined;
  readonly reasonsToClose: ReasonsToClose;
  submit(reason?: CloseReason): void;
  cancel(reason?: CloseReason): void;
  setCloseHandler(handler: CloseHandler<Result>): void;
  setHeaderVisibility(visible: boolean): void;
  dock(): void;
  undock(): void;
  /** Measures the scroll panes of the dialog again. */
  updateScrollbar(): void;
}

export interface DockSettings {
  dockMode: DockMode;
  sortOrder: number;
  isOpen?: boolean;
}
/** Dock settings by dock key. A dialog that was never docked has no position yet. */
export type DockSettingsMap = Readonly<Record<string, Partial<DockSettings>>>;

/** The container's controller, on the scopes of its pages as `dialogContainerController`. */
export interface DialogContainerController {
  readonly allDialogs$: ReadOnlyObservableValue<readonly DialogConfig[]>;
  readonly masterDialog$: ReadOnlyObservableValue<DialogConfig | undefined>;
  readonly detailsDialogs$: ReadOnlyObservableValue<readonly DialogConfig[]>;
  readonly rootDialog$: ReadOnlyObservableValue<DialogConfig | undefined>;
  readonly currentDialog$: ReadOnlyObservableValue<DialogConfig | undefined>;
  readonly previousDialog$: ReadOnlyObservableValue<DialogConfig | undefined>;
  readonly mode$: ReadOnlyObservableValue<DialogMode | undefined>;
  readonly dockSettings$: ReadOnlyObservableValue<DockSettings>;
  readonly docked$: ReadOnlyObservableValue<boolean>;
  readonly submitInProgressDialogIds$: ObservableValue<readonly string[]>;
  readonly cancelInProgressDialogIds$: ObservableValue<readonly string[]>;
  readonly scrollTopMaster$: ReadOnlyObservableValue<number>;
  readonly scrollTopDetails$: ReadOnlyObservableValue<number>;
  readonly showDockButton$: ReadOnlyObservableValue<boolean>;
  readonly showUndockButton$: ReadOnlyObservableValue<boolean>;
  readonly enabledDockModes$: ReadOnlyObservableValue<readonly DockMode[]>;
  readonly accessoryBarIsVisible$: ReadOnlyObservableValue<boolean>;
  readonly dockableAs: string | undefined;
  readonly toggleElement: JQLite | undefined;
  readonly reasonsToClose: ReasonsToClose;
  readonly swipeToDismiss: boolean;
  /** The scopes of the pages by their ids. */
  readonly dialogScopes: Record<string, angular.IScope>;
  /** True if all pages have closed, or the element around the container was removed. The container then accepts no more dialogs. */
  isLeaving(): boolean;
  /** Resolves with false if the container was already closing. */
  handleAdditionalDialog(config: DialogConfig): angular.IPromise<boolean>;
  recycleDialogController(config: DialogConfig): unknown;
  submitDialog(config: DialogConfig, reason?: CloseReason): angular.IPromise<void>;
  cancelDialog(config: DialogConfig, reason?: CloseReason): angular.IPromise<void>;
  initDialogController(config: DialogConfig, scope: angular.IScope, getElement: () => JQLite): void;
  onClickOutside(event: Event | JQuery.TriggeredEvent): void;
  onBackButtonClicked(): void;
  onSubmitButtonClicked(): void;
  onCancelButtonClicked(): void;
  onDockButtonClicked(): void;
  onUndockButtonClicked(): void;
}

export interface OpenDialogContainer {
  id: string;
  containerKey: string;
  recyclableAs?: string;
  controller: DialogContainerController;
}

/** Opens and tracks all dialogs of the client. */
export interface TavrinUiDialogService {
  readonly modes: { readonly [Mode in DialogMode]: Mode };
  readonly dockModes: { readonly [Mode in DockMode]: Mode };
  readonly openDialogContainers$: ReadOnlyObservableValue<readonly OpenDialogContainer[]>;
  createDialog<Result = unknown>(defaults?: DialogOptions): DialogHandle<Result>;
  /** A dialog without a header that looks like a menu. */
  createContextMenu<Result = unknown>(defaults: DialogOptions): DialogHandle<Result>;
  /** Called by dialog containers only. The returned function unregisters the container. */
  registerDialogContainerController(container: OpenDialogContainer): Unsubscribe;
  isDialogContainerOnTopOfTheStack(controller: DialogContainerController): boolean;
  closeDialogByContainerKey(options: { containerKey: string; closeWhenDocked?: boolean }): void;
  isThereEnoughSpaceForMasterAndDetails(): boolean;

  readonly dockSettings$: ReadOnlyObservableValue<DockSettingsMap>;
  readonly enabledDockModes$: ReadOnlyObservableValue<readonly DockMode[]>;
  readonly widthPerDockMode$: ReadOnlyObservableValue<Readonly<Record<string, number>>>;
  readonly dockableDialogsDragInProgress$: ReadOnlyObservableValue<boolean>;
  getDockSettingsForKey(dockKey: string | undefined): DockSettings;
  streamDockSettingsForKey(dockKey: string | undefined, callback: (settings: DockSettings) => void): Unsubscribe;
  streamIsDockedAndOpenForKey(dockKey: string | undefined, callback: (dockedAndOpen: boolean) => void): Unsubscribe;
  countDocked(dockMode: DockMode): number;
  updateDockSettings(update: { key: string } & Partial<DockSettings>): void;
  setDockSettings(settings: DockSettingsMap): void;
  getAnchorForDockedDialog(settings: DockSettings): JQLite;
  setDockableDialogsDragInProgress(inProgress: boolean): void;
  getWidthForDockMode(dockMode: DockMode): number;
  setWidthForDockMode(dockMode: DockMode, width: number): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinUiDialogService: TavrinUiDialogService;
    /** Available only in a dialog's own controller. */
    $dialog: DialogPage;
  }
}
