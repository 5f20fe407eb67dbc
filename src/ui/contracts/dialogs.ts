/** Opening dialogs, the API for their controllers, and docking. */

import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { State, StateParams } from '../../framework/rootScope';
import type { Uuid } from '../../shared/records';
import type { Permission } from '../../shared/roles';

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
  /** The list was archived, or the user's access to it has ended. What they have typed is offered for copying. */
  readonly listLost: CloseReason;
  /** Somebody else has removed the record that the dialog is about. What the user has typed is offered for copying. */
  readonly recordRemoved: CloseReason;
  /** The user has removed it, so that nothing is offered. */
  readonly removedByUser: CloseReason;
}

export interface CloseRequest<Result = unknown> {
  reasonToClose: CloseReason | undefined;
  isSubmit: boolean;
  isCancel: boolean;
  /** Whether somebody else has removed what the page is about, or the right to use it has ended. */
  isLost: boolean;
  /** Whether `reject` asks before it discards what was typed, because the user would leave more than the dialog. */
  asksToDiscard: boolean;
  /** Closes the page; the promise of `open` resolves with the result. */
  resolve(result?: Result): void;
  /** Closes the page; the promise of `open` is rejected with the reason to close. */
  reject(reason?: unknown): void;
  /**
   * The same, but never asks whether to discard what was typed, and does not offer it for copying if the button of the page has disappeared.
   * Call it if the page keeps the text, or has asked the user itself.
   */
  rejectWithoutQuestion(): void;
}

/**
 * Called when the user submits or cancels the page. The page only closes if the handler calls `resolve` or `reject`. While a returned
 * promise is pending, further requests are ignored.
 */
export type CloseHandler<Result = unknown> = (request: CloseRequest<Result>) => unknown;

export interface StateChange {
  toState: State;
  toStateParams: StateParams;
  fromState: State;
  fromStateParams: StateParams;
}

/** The record that a dialog is about, besides the list. */
export interface DialogSubject {
  listId?: number;
  workspaceId?: number;
  entryUuid?: Uuid;
  fieldUuid?: Uuid;
  viewUuid?: Uuid;
  /** What the dialog does needs this permission in the list or workspace. */
  permission?: Permission;
}

/** Options that can be set when a dialog is created or opened. */
export interface DialogOptions {
  /** Shown in the header unless the page has its own. Empty by default. */
  title?: string;
  /** The list that the dialog is about. The dialog closes when the user loses the list, unless it is docked. */
  listId?: number;
  /** The dialog closes when this record is removed, or when the user may no longer see it or has lost the permission. What is typed in a form is offered for copying. */
  about?: DialogSubject;
  /** `modal` by default. */
  mode?: DialogMode;
  /** Set if the dialog only needs code of the first screen, so that it does not wait for the second part of the client. */
  isForFirstScreen?: boolean;
  showHeader?: boolean;
  /** Does not move the focus when the dialog opens. This is only the default for inline dialogs. */
  keepCurrentFocus?: boolean;
  /** Whether Enter submits the current page. */
  submitOnEnter?: boolean;
  /** Shows submit and cancel buttons instead of a close icon. This is only the default for modal dialogs. */
  isForm?: boolean;
  /** The dialog keeps what is typed itself, in a draft, so that closing it loses nothing. */
  keepsTexts?: boolean;
  /** The result of the last page becomes the result of all pages in the container. */
  isWizard?: boolean;
  /** The page's action runs only when its own button is clicked. The Back arrow and a second click on the toggle cancel the page. */
  isAction?: boolean;
  /** The maximum height in pixels. By default, the dropdown uses the available space. */
  maxHeightInDropdownMode?: number | null;
  maxWidthInDropdownMode?: number | null;
  /** If there is enough space, shows this page on the left and pages that are opened from it next to it. */
  useAsMaster?: boolean;
  /** Replaces the details next to a master page. */
  useAsDetails?: boolean;
  /** The key under which the position of a docked dialog is stored. Without it, the dialog cannot be docked. */
  dockableAs?: string;
  /** `innerRight` by default. */
  preferredDockMode?: DockMode;
  alwaysDocked?: boolean;
  shouldCloseOnClickOutsideInInlineMode?: boolean | ((click: { event: JQuery.TriggeredEvent | Event }) => boolean);
  /** Returns true by default. It is not called for transitions with `custom: { keepsDialogsOpen: true }`. */
  shouldCloseOnStateChange?: (change: StateChange) => boolean;
  /**
   * Set if the dialog belongs to a router state, which the browser's Back button leaves. On phones, Back closes other dialogs and
   * stays on the page.
   */
  isOfState?: boolean;
  /** A later dialog with the same key reuses the container of this one. */
  recyclableAs?: string;
  /** "right" opens the dropdown to the right of the toggle, and any other value to the left. */
  preferredDropdownPositionX?: string;
  /** "bottom" opens the dropdown below the toggle, and any other value above it. */
  preferredDropdownPositionY?: string;
  /** Places the dropdown on top of its toggle element. */
  coverUpToggleElement?: boolean;
  showDropdownArrow?: boolean;
  /** Can inject the page's `$scope`, `$dialog` and `$element`, and the values of `resolve`. */
  controller?: angular.Injectable<(...values: never[]) => unknown> | string;
  /** "ctrl" by default. */
  controllerAs?: string;
  /** These values are loaded before the dialog is shown, and can be injected by the controller. If one fails, the dialog does not open. */
  resolve?: Record<string, unknown>;
  templateUrl?: string;
  template?: string;
  /** An element that is already compiled, which is used as the page. */
  renderedElement?: JQLite;
  /** Opens the dialog as the next page of the open container with this key. */
  containerKey?: string;
  /** Required for dropdowns. */
  toggleElement?: JQLite | Element;
  /** Required for inline dialogs. */
  inlineContainer?: JQLite | Element;
  swipeToDismiss?: boolean;
  windowClassNames?: string[];
  dialogClassNames?: string[];
  /** If it returns true when the dependencies have loaded, the dialog does not open. */
  isWithdrawn?: () => boolean;
  onBeforeDestroy?: () => void;
  onToggle?: (state: { isOpen: boolean }) => void;
  onClosingAnimationComplete?: (reason: CloseReason | undefined) => void;
}

/** An open page with all its options and their defaults. */
export interface DialogConfig extends DialogOptions {
  id: string;
  mode: DialogMode;
  containerKey: string;
  resolveResults: Record<string, unknown>;
  deferred: angular.IDeferred<unknown>;
  isClosed: boolean;
  /** The user is removing the record that the dialog is about. */
  isRemovedByUser?: boolean;
  closeHandler: CloseHandler;
}

/** The handle that a dialog factory returns. Use it to open the dialog. */
export interface DialogHandle<Result = unknown> {
  /** Resolves with the value that the close handler passes. Rejects with the reason if the dialog is cancelled. */
  open(options?: DialogOptions): angular.IPromise<Result>;
  submit(reason?: CloseReason): void;
  cancel(reason?: CloseReason): void;
}

/** The `$dialog` object that is injected into a dialog's controller and available in its template. */
export interface DialogPage<Result = unknown> {
  readonly id: string;
  /** The mode in which the page was opened. It does not change when the page is docked. */
  readonly mode: DialogMode;
  /** Pass it to `open` to open further pages in the same container. */
  readonly containerKey: string;
  readonly isMaster: boolean;
  readonly windowClassNames: string[];
  readonly dialogClassNames: string[];
  readonly docked$: ReadOnlyObservableValue<boolean>;
  readonly dockableAs: string | undefined;
  readonly reasonsToClose: ReasonsToClose;
  submit(reason?: CloseReason): void;
  cancel(reason?: CloseReason): void;
  /** To be awaited before a button of the page reads its values. `submit` does so by itself. Resolves to false if the dropdown stays open. */
  closeDropdown(): Promise<boolean>;
  setCloseHandler(handler: CloseHandler<Result>): void;
  setHeaderVisibility(visible: boolean): void;
  setTitle(title: string): void;
  dock(): void;
  undock(): void;
  /** Updates the scroll panes of the dialog. */
  updateScrollbar(): void;
}

export interface DockSettings {
  dockMode: DockMode;
  sortOrder: number;
  isOpen?: boolean;
}
/** The dock settings of each dialog by its key. A dialog that was never docked has no position. */
export type DockSettingsMap = Readonly<Record<string, Partial<DockSettings>>>;

/** The controller of the container, which its pages can access as `dialogContainerController`. */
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
  /** The scopes of the pages, by id. */
  readonly dialogScopes: Record<string, angular.IScope>;
  /** True if all pages have closed, or the element around the container was removed. The container then accepts no more dialogs. */
  isLeaving(): boolean;
  /** Resolves with false if the container was already closing. */
  handleAdditionalDialog(config: DialogConfig): angular.IPromise<boolean>;
  recycleDialogController(config: DialogConfig): unknown;
  submitDialog(config: DialogConfig, reason?: CloseReason): angular.IPromise<void>;
  /** A half-filled form stays open after an accidental click, unless the user confirms that it is discarded. */
  cancelDialog(config: DialogConfig, reason?: CloseReason, confirmDiscard?: () => PromiseLike<boolean>): angular.IPromise<void>;
  /**
   * Returns what the user has typed into forms, which closing would discard. `fields` is a selector of the fields to include. `includesAll`
   * adds dialogs of a state, which open again with what was typed, and the field that the user is in, which is saved when they leave it.
   */
  getTypedTexts(fields?: string, includesAll?: boolean): string[];
  /** Whether the user has typed something into one of the forms, also if it keeps a draft. */
  isHalfFilled(): boolean;
  /** Whether the user has typed something into a field for several lines of this form. */
  hasLongText(config: DialogConfig): boolean;
  initDialogController(config: DialogConfig, scope: angular.IScope, getElement: () => JQLite): void;
  onClickOutside(event: Event | JQuery.TriggeredEvent): void;
  /** A half-filled step of a wizard is only discarded if the user confirms it. Without the question, it is always discarded. */
  onBackButtonClicked(confirmDiscard?: () => PromiseLike<boolean>): void;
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

/** Opens all dialogs of the client, and keeps track of them. */
export interface TavrinUiDialogService {
  readonly modes: { readonly [Mode in DialogMode]: Mode };
  readonly dockModes: { readonly [Mode in DockMode]: Mode };
  readonly openDialogContainers$: ReadOnlyObservableValue<readonly OpenDialogContainer[]>;
  createDialog<Result = unknown>(defaults?: DialogOptions): DialogHandle<Result>;
  /** Creates a dialog without a header that looks like a menu. */
  createContextMenu<Result = unknown>(defaults: DialogOptions): DialogHandle<Result>;
  /** Only called by dialog containers. Returns a function that unregisters the container. */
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
