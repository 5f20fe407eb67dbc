import type { DialogHandle, Question } from '../../ui/contracts';
import type { ActionErrorDetails } from './sdkClient';

/** An entry of the error table, or an error response of the server. It is identified by its code. */
export interface ShownError {
  code?: string;
  name?: string;
  description?: string;
  message?: string;
}

/** Shows one error dialog at a time, for states, lazy modules and responses that block the whole client. */
export interface ErrorDialogService {
  /** Returns undefined if the dialog may not be shown. Otherwise the promise settles when the dialog has closed. */
  openErrorDialog(params: { error: ShownError }): angular.IPromise<unknown> | undefined;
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
    /** Drops a queued change. Tells the user if the server has already received it, or may have. */
    discardAction: (uuid: string) => Promise<void>;
    /** Resolves when the user wants to try again. */
    ActionFailedDialog: (
      details: ActionErrorDetails,
      buttons?: Pick<Question, 'okButtonText' | 'cancelButtonText' | 'showCancelButton'>,
    ) => DialogHandle;
  }
}
