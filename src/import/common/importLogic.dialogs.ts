import { makeFailureToast } from '../../binding/failureToast';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { describedError, describeError, isPopupClosed } from '../../shared/utils/errorOf';
import type { DialogHandle, DialogOptions, DialogPage } from '../../ui/contracts';
import type { ListImporterKey } from '../contracts';

/** Shared by the importers. */
export interface ImportLogic {
  /**
   * Makes a wizard with the importer's name as title. Returns null if the importer is not available. `getOptions` is only called if it
   * is.
   */
  createDialog<Result>(key: ListImporterKey, getOptions: () => DialogOptions): DialogHandle<Result> | null;
  /** Runs the import on submit, and closes the page with its result. The page stays open without a request or after a failure. */
  importOnSubmit(page: DialogPage, startImport: () => PromiseLike<unknown> | null, onFailure?: (error: unknown) => void): void;
  /** Shows the message, unless the user has only closed the pop-up of the other service. */
  showConnectionError(error: unknown, message: string): void;
  /** Shows the server's description if there is one. */
  showError(error: unknown): void;
  /** Removes the message of the last attempt. */
  clearError(): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ImportLogic: ImportLogic;
  }
}

const namesInLog: Record<ListImporterKey, string> = {
  TRELLO: 'Trello import',
  ASANA: 'Asana import',
  MS_TODO: 'MS Todo import',
  WUNDERLIST: 'Wunderlist import',
  CALENDAR_SYNC: 'Calendar sync',
  CSV: 'CSV import',
};

lazyModule('tavrin.dialogs').factory(
  'ImportLogic',
  inject(['$injector', 'TavrinListImporters', 'TavrinUiDialogService'], ($injector, importers, TavrinUiDialogService): ImportLogic => {
    const { show: showReason, clear } = makeFailureToast($injector, undefined, 'import');
    const show = (error: unknown) =>
      showReason(describeError(error) ? error : describedError($injector.get('$translate').instant('LIST_IMPORT.REQUEST_FAILED')));

    return {
      showConnectionError: (error, message) => isPopupClosed(error) || show(describedError(message)),
      showError: show,
      clearError: clear,
      createDialog(key, getOptions) {
        const importer = importers[key];
        if (importer) return TavrinUiDialogService.createDialog({ title: importer.name, isWizard: true, ...getOptions() });
        console.error(`${namesInLog[key]} is not available in this context.`);
        return null;
      },
      importOnSubmit(page, startImport, onFailure = show) {
        page.setCloseHandler(({ isCancel, resolve, reject }) => {
          // a message that the dialog has left behind stays
          if (isCancel) return reject();
          clear();
          return startImport()?.then(resolve, onFailure);
        });
      },
    };
  }),
);
