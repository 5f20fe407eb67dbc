/** Short notices at the bottom right of the window. */
import type { ReadOnlyObservableValue } from '../../binding/contracts';

export type ToastType = '' | 'error' | 'success' | 'warning';
type OnToastClick = (event: Event, toast: Toast) => unknown;

/** Content of a toast. */
export interface ToastFields {
  title?: string;
  message?: string;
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
  /** Only one toast with the same key is shown at a time. */
  uniqueKey?: unknown;
  linkUiSref?: string;
  linkText?: string;
  onOkayButtonClicked?: OnToastClick;
  /** By default the button reloads the page. */
  onReloadButtonClicked?: OnToastClick;
  onCustomButtonClicked?: OnToastClick;
  onLinkButtonClicked?: OnToastClick;
  /** By default a click dismisses the toast. With false or null it does nothing. */
  onClick?: OnToastClick | false | null;
  /** Called by every dismissal; false keeps the toast. */
  onClose?: () => unknown;
}

export interface ToastOptions extends ToastFields {
  /** Milliseconds until the toast disappears. By default it stays. */
  timeout?: number;
  /** Above the other toasts instead of below them. */
  renderOnTop?: boolean;
}

export interface Toast extends ToastFields {
  readonly id: string;
  /** The toast has a click handler of its own. */
  readonly isCustomOnClick?: boolean;
  dismiss(): void;
  setToastTimeout(milliseconds: number): void;
  /** Changes what is shown. A field that is absent stays; false or null clears it. */
  update(fields: { [Name in keyof ToastFields]?: ToastFields[Name] | false | null }): void;
}

export interface ToastService {
  readonly DEFAULT: '';
  readonly ERROR: 'error';
  readonly SUCCESS: 'success';
  readonly WARNING: 'warning';
  readonly toasts$: ReadOnlyObservableValue<readonly Toast[]>;
  /** The toast that is shown: a new one, or the one that has the same `uniqueKey`. */
  create(options: ToastOptions): Toast;
  /** A toast with a spinner for as long as the promise runs; settles as the promise does. */
  createSpinner<Result>(promise: PromiseLike<Result>, options?: ToastOptions): angular.IPromise<Result>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ToastService: ToastService;
  }
}
