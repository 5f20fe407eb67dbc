import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { errorOf } from '../../shared/utils/errorOf';
import type { DialogHandle, DialogOptions, DialogPage } from '../../ui/contracts';
import type { ListImporterKey } from '../contracts';

/** What the importers share. */
export interface ImportLogic {
  /** A wizard titled with the importer's name, or null when the importer is not offered. `getOptions` runs only when it is. */
  createDialog<Result>(key: ListImporterKey, getOptions: () => DialogOptions): DialogHandle<Result> | null;
  /** A submit runs the import and closes with its result. Without a request, or after a failure, the page stays open. */
  importOnSubmit(page: DialogPage, startImport: () => PromiseLike<unknown> | null, onFailure?: (error: unknown) => void): void;
  showMessage(message: string): void;
  /** With the server's description if there is one. */
  showError(error: unknown): void;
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
  inject(
    ['$translate', 'TavrinListImporters', 'TavrinUiDialogService', 'ToastService'],
    ($translate, importers, TavrinUiDialogService, ToastService): ImportLogic => {
      const showMessage = (message: string) => void ToastService.create({ type: 'error', message, showOkayButton: true });

      function showError(failure: unknown) {
        const error = errorOf(failure);
        showMessage(error?.description || error?.message || $translate.instant('LIST_IMPORT.REQUEST_FAILED'));
      }

      return {
        showMessage,
        showError,
        createDialog(key, getOptions) {
          const importer = importers[key];
          if (importer) return TavrinUiDialogService.createDialog({ title: importer.name, isWizard: true, ...getOptions() });
          console.error(`${namesInLog[key]} is not available in this context.`);
          return null;
        },
        importOnSubmit(page, startImport, onFailure = showError) {
          page.setCloseHandler(({ isCancel, resolve, reject }) => (isCancel ? reject() : startImport()?.then(resolve, onFailure)));
        },
      };
    },
  ),
);
