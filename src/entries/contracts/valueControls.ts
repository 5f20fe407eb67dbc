import type { ObservableValue } from '../../binding/contracts';

export interface ControlModi {
  readonly READ: 'read';
  readonly SELECTED: 'selected';
  readonly EDIT: 'edit';
}
export type ControlMode = ControlModi[keyof ControlModi];

export interface ControlOptions {
  handlesVertical: boolean;
  /** The control takes the Enter key itself. */
  handlesEnter: boolean | ((event: any) => boolean);
  /** False: a click selects the control but starts no edit. */
  hasEditMode: boolean;
  setToReadWhenKeyboardWillHideOnIOS: boolean;
  [more: string]: unknown;
}

/** What a value control of the entry details gets and what it offers to whoever drives it. */
export interface ValueControlScope extends angular.IScope {
  ControlModi: ControlModi;
  controlMode$: ObservableValue<ControlMode>;
  controlOptions: ControlOptions;
  /** Saves the edit when something has changed. */
  update?(): unknown;
  /** Brings the stored value back. */
  reset?(event?: any): unknown;
  focusMe?(): void;
  [more: string]: any;
}

/** The modes of value controls, and the one control of the entry details that is selected or edited. */
export interface EntryServiceArrowNavigation {
  readonly ControlModi: ControlModi;
  /** Under this key the element of a control holds the control's scope. */
  readonly DATA_SCOPE: 'control-scope';
  /** Only the entry details set it. */
  selectedControl: JQLite | null;
  /** Every value control calls this when it is linked. */
  initControl(scope: angular.IScope, element: JQLite, options?: Partial<ControlOptions>): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    EntryServiceArrowNavigation: EntryServiceArrowNavigation;
  }
}
