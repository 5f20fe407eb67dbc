/** Short messages in the lower right corner of the window. */
import type { ReadOnlyObservableValue } from '../../binding/contracts';

export type ToastType = '' | 'error' | 'success' | 'warning';
type OnToastClick = (event: Event | JQuery.TriggeredEvent, toast: Toast) => unknown;

/** Content of a toast. */
/** A part of a toast with its own buttons. */
export interface ToastRow {
  title: string;
  text: string;
  buttons: readonly { text: string; onClick(): unknown }[];
}

export interface ToastFields {
  /** While the user types on a phone, only the text shows, in the bar above the keyboard: the toast would cover what is being written. */
  waitsForTyping?: boolean;
  title?: string;
  message?: string;
  rows?: readonly ToastRow[];
  type?: ToastType;
  showOkayButton?: boolean;
  showDismissButton?: boolean;
  showReloadButton?: boolean;
  showLinkButton?: boolean;
  showCustomButton?: boolean;
  okayButtonTitle?: string;
  reloadButtonTitle?: string;
  linkButtonTitle?: string;
  customButtonTitle?: string;
  customButtonText?: string;
  customButtonIcon?: string;
  showSpinner?: boolean;
  customDropdown?: {
    title: string;
    iconClass: string;
    options: readonly { text: string; onClick: (event: Event) => unknown }[];
  } | null;
  /** If a toast with the same key is visible, no other one is shown. */
  uniqueKey?: unknown;
  linkUiSref?: string;
  linkText?: string;
  onOkayButtonClicked?: OnToastClick;
  /** By default the button reloads the page. */
  onReloadButtonClicked?: OnToastClick;
  onCustomButtonClicked?: OnToastClick;
  onLinkButtonClicked?: OnToastClick;
  /** By default, a click closes the toast. With false or null, it does nothing. */
  onClick?: OnToastClick | false | null;
  /** Called whenever the toast is closed. Return false to keep it open. */
  onClose?: () => unknown;
}

export interface ToastOptions extends ToastFields {
  /** The time in ms after which the toast disappears. By default, it stays. */
  timeout?: number;
  /** Shows the toast above the others instead of below them. */
  renderOnTop?: boolean;
}

export interface Toast extends ToastFields {
  readonly id: string;
  /** Whether the toast has its own click handler. */
  readonly isCustomOnClick?: boolean;
  dismiss(): void;
  setToastTimeout(milliseconds: number): void;
  /** Updates the content. Missing fields stay the same, and false or null clears them. */
  update(fields: { [Name in keyof ToastFields]?: ToastFields[Name] | false | null }): void;
}

export interface ToastService {
  readonly DEFAULT: '';
  readonly ERROR: 'error';
  readonly SUCCESS: 'success';
  readonly WARNING: 'warning';
  readonly toasts$: ReadOnlyObservableValue<readonly Toast[]>;
  /** Returns a new toast, or the visible one with the same `uniqueKey`. */
  create(options: ToastOptions): Toast;
  /** Shows a toast with a spinner while the promise is pending. Resolves or rejects with its result. */
  createSpinner<Result>(promise: PromiseLike<Result>, options?: ToastOptions): angular.IPromise<Result>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ToastService: ToastService;
  }
}
