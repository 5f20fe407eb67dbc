import type { KeyPress, ObservableValue } from '../../binding/contracts';

export interface ControlModi {
  readonly READ: 'read';
  readonly SELECTED: 'selected';
  readonly EDIT: 'edit';
}
export type ControlMode = ControlModi[keyof ControlModi];

export interface ControlOptions {
  handlesVertical: boolean;
  /** Whether the control handles the Enter key itself. */
  handlesEnter: boolean | ((event: KeyPress) => boolean);
  /** If false, a click selects the control but does not start an edit. */
  hasEditMode: boolean;
  setToReadWhenKeyboardWillHideOnIOS: boolean;
  [more: string]: unknown;
}

/** The scope of a value control in the entry details: its inputs, and the functions that control it. */
export interface ValueControlScope extends angular.IScope {
  ControlModi: ControlModi;
  controlMode$: ObservableValue<ControlMode>;
  controlOptions: ControlOptions;
  /** Saves the edit if the value has changed. Resolves to false if the user has decided to continue the edit. */
  update?(): unknown;
  /** Saves what was entered so far, and the edit goes on. Only for controls whose editor is higher than the value. */
  saveSoFar?(): void;
  /** Restores the stored value. Resolves to false if the user has decided to continue the edit. */
  reset?(event?: unknown): unknown;
  focusMe?(): void;
  /** Replaces texts of the control. */
  wording?: Readonly<Record<string, string>>;
  /** Options for the dialog of a date. */
  getDefaultDateEditDialogParams?(): object;
  [more: string]: unknown;
}

/** The modes of value controls, and the control of the entry details that is selected or edited. */
export interface EntryServiceArrowNavigation {
  readonly ControlModi: ControlModi;
  /** The control's element has its scope in its data under this key. */
  readonly DATA_SCOPE: 'control-scope';
  /** Set only by the entry details. */
  selectedControl: JQLite | null;
  /** Called by every value control when it is linked. */
  initControl(scope: angular.IScope, element: JQLite, options?: Partial<ControlOptions>): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    EntryServiceArrowNavigation: EntryServiceArrowNavigation;
  }
}
