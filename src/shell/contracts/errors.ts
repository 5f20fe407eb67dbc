import type { DialogHandle, Question } from '../../ui/contracts';
import type { ActionErrorDetails } from './sdkClient';

/** An item of the error table, or an error response of the server. Its code identifies it. */
export interface ShownError {
  code?: string;
  name?: string;
  description?: string;
  message?: string;
  /** The id of the text in `description`. */
  descriptionId?: string;
}

/** Shows error dialogs one at a time, for states, lazy modules and responses that affect the whole client. */
export interface ErrorDialogService {
  /** Returns undefined if the dialog must not be shown. Otherwise, the promise resolves when the dialog is closed. */
  openErrorDialog(params: {
    error: ShownError;
    /** Called if the connection returns while the dialog is open. The dialog then closes. */
    onConnected?(): void;
    /** Called if the user chooses "Back". By default, this leads to the home screen. */
    onBack?(): void;
  }): angular.IPromise<unknown> | undefined;
  openApiLimitExceededDialog(params: { error: ShownError }): unknown;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ErrorDialogService: ErrorDialogService;
    ErrorsHttpInterceptor: angular.IHttpInterceptor;
    MobileHttpInterceptor: angular.IHttpInterceptor;
    /** Returns the message for a failed change. Returns an empty string if the details are empty. */
    getTranslatedErrorMessage: (details?: ActionErrorDetails | null) => string;
    /** Whether a change failed because the user lacks a permission, so that retrying is useless. */
    isRefusal: (details?: ActionErrorDetails | null) => boolean;
    /** Drops a queued change. Notifies the user if the server has already received it, or may have. */
    discardAction: (uuid: string) => Promise<void>;
    /** Resolves if the user wants to try again. */
    ActionFailedDialog: (
      details: ActionErrorDetails,
      buttons?: Pick<Question, 'okButtonText' | 'cancelButtonText' | 'showCancelButton' | 'ignoresEscape'>,
    ) => DialogHandle;
  }
}
