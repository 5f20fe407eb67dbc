import type { DialogHandle, Question } from '../../ui/contracts';
import type { ActionErrorDetails } from './sdkClient';

/** An entry of the error table, or what the server answered. It is recognised by its code. */
export interface ShownError {
  code?: string;
  name?: string;
  description?: string;
  message?: string;
}

/** One error dialog at a time, for states, lazy modules and responses that block everything. */
export interface ErrorDialogService {
  /** Nothing when it may not be shown; else settles when the dialog has closed. */
  openErrorDialog(params: { error: ShownError }): angular.IPromise<unknown> | undefined;
  openApiLimitExceededDialog(params: { error: ShownError }): unknown;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ErrorDialogService: ErrorDialogService;
    ErrorsHttpInterceptor: angular.IHttpInterceptor;
    MobileHttpInterceptor: angular.IHttpInterceptor;
    /** What a failed change means to the user; the empty text for empty details. */
    getTranslatedErrorMessage: (details?: ActionErrorDetails | null) => string;
    /** Whether a change failed for lack of a right, so that sending it again is of no use. */
    isRefusal: (details?: ActionErrorDetails | null) => boolean;
    /** Drops a queued change, and tells the user when the server has it, or may have it, all the same. */
    discardAction: (uuid: string) => Promise<void>;
    /** Resolves when the user wants to try again. */
    ActionFailedDialog: (
      details: ActionErrorDetails,
      buttons?: Pick<Question, 'okButtonText' | 'cancelButtonText' | 'showCancelButton'>,
    ) => DialogHandle;
  }
}
