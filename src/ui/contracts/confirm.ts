/** Simple dialogs: confirmations, alerts and prompts. Their texts must already be translated. */
import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import type { DialogHandle } from './dialogs';

export interface Question {
  title?: string;
  /** Takes precedence over `title`. The displayed title is updated when it changes. */
  title$?: ReadOnlyObservableValue<string | undefined>;
  text?: string;
  text$?: ReadOnlyObservableValue<string | undefined>;
  okButtonText?: string;
  /** For example "tavrin-button-primary" or "tavrin-button-danger". */
  okButtonClass?: string;
  cancelButtonText?: string;
  cancelButtonClass?: string;
  showOkayButton?: boolean;
  showCancelButton?: boolean;
  /** Escape does not cancel the question, because that would lose something. */
  ignoresEscape?: boolean;
  showInput?: boolean;
  showSpinner?: boolean;
  inputPlaceholder?: string;
  inputValue?: string;
  /** A checkbox below the text. */
  box?: { text: string; isTicked$: ObservableValue<boolean> };
}

type Named = { name?: string | null };

/** Confirmation dialogs, alerts and prompts. They resolve on OK, and otherwise reject with the reason for closing. */
export interface TavrinConfirmService {
  getConfirmDialog(question: Question): DialogHandle<true>;
  confirm(question: Question): angular.IPromise<true>;
  /** Never rejects. Resolves with false unless the user chooses OK. */
  confirmAsBoolean(question: Question): angular.IPromise<boolean>;
  getAlertDialog(question: Question): DialogHandle<true>;
  alert(question: Question): angular.IPromise<true>;
  /** Resolves with the entered text, which may be empty. */
  prompt(question: Question): angular.IPromise<string>;
  confirmDelete(question: Question): angular.IPromise<true>;
  /** Asks whether to save changes. Never rejects: closing the question without an answer, as by Escape, means to stay. */
  askToSave(): angular.IPromise<'save' | 'discard' | 'stay'>;
  /** `otherLists` names the lists that the user does not see in this edition. */
  confirmDeprecateWorkspace(
    workspace: Named,
    options?: { translationValues?: Record<string, unknown>; otherLists?: string },
  ): angular.IPromise<true>;
  confirmDeleteList(list: Named): angular.IPromise<true>;
  confirmDeprecateList(list: Named): angular.IPromise<true>;
  confirmDeleteElement(element: Named): angular.IPromise<true>;
  /** `forms` ask for the field, and cannot be filled in without it. The question names them as soon as they have loaded. */
  confirmDeprecateElement(element: Named, forms: PromiseLike<readonly Named[]>): angular.IPromise<true>;
  /** If `displayString` is given, the question names that single entry. */
  confirmDeprecateListEntries(options: { entryNamePlural: string; displayString?: string }): angular.IPromise<true>;
  /** Waits for the promise. Shows a spinner with a Cancel button if it takes longer than `minTime` milliseconds. */
  cancelableSpinner<Result>(options: Question & { promise: PromiseLike<Result>; minTime?: number }): angular.IPromise<Result>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinConfirmService: TavrinConfirmService;
  }
}
