/*
 * Checks the control definitions of all pages before a form opens, and returns one of two dialogs
 * from that. If a definition has an error, the user gets a list of the errors and no page;
 * otherwise the starting page opens and leads to the others. The promise of that page is wrapped
 * so that a restart opens it again, while other rejections reach the caller.
 */
import { expose } from '../../binding/screen';
import { type Injectables, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { formCloseReasons } from '../../shared/constants/dialogs';
import type { ListEntry } from '../../shared/records';
import type { DialogOptions } from '../../ui/contracts';
import type { FormControl, FormDialogOptions, FormPage } from '../contracts';
import { forcedCloseReasons, getFormWindowOptions, InternalFormPageDialog } from './formPageDialog';

interface FormDefinitionError {
  control: FormControl;
  pageKey: string;
  pageIndex: number;
  message: string;
}

lazyModule('tavrin.forms').factory(
  'FormDialog',
  inject(
    ['$injector', '$q', '$translate', 'FormService', 'TavrinUiDialogService'],
    ($injector, $q, $translate, FormService, TavrinUiDialogService): Injectables['FormDialog'] => {
      const findDefinitionErrors = (pages: readonly FormPage[]): FormDefinitionError[] =>
        pages.flatMap(({ key: pageKey, controls }, pageIndex) =>
          controls.flatMap((control) => {
            // A control without a message yields an empty array, which flatMap drops, so an empty
            // result means that the form can open.
            const message = FormService.getErrorMessageForControlDefinition(control);
            return message ? { control, pageKey, pageIndex, message } : [];
          }),
        );

      const InvalidFormDialog = (options: FormDialogOptions, errors: FormDefinitionError[]) =>
        TavrinUiDialogService.createDialog<ListEntry>({
          ...getFormWindowOptions(options),
          title: $translate.instant('FORMS.INVALID_FORM'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.forms/invalid-form',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            console.error('controlDefinitionErrors', errors);
            const cancelable = options.cancelable ?? true;
            // A request that is not rejected here leaves the dialog open. Without the forced
            // reasons, an uncancelable dialog would outlive its container.
            $dialog.setCloseHandler(({ reasonToClose, reject }) => {
              if (cancelable || forcedCloseReasons.includes(reasonToClose)) reject();
            });
            expose($scope, { errors, cancelable });
          }),
        });

      return (options) => {
        const errors = findDefinitionErrors(options.pages);
        if (errors.length > 0) return InvalidFormDialog(options, errors);
        // A missing or non-finite index starts at page 0. The handle is made once, outside open,
        // so each restart opens the same starting page.
        const firstPage = InternalFormPageDialog($injector, options, Number.isFinite(options.index) ? Number(options.index) : 0);

        // After a failed commit, the user starts again with the cached answers, and the caller keeps waiting for the same promise.
        function open(dialogOptions?: DialogOptions): angular.IPromise<ListEntry> {
          const result = firstPage
            .open(dialogOptions)
            .catch((reason) => (reason === formCloseReasons.startAgain ? open(dialogOptions) : $q.reject(reason)));
          // as in all dialogs, cancelling is not an error if nothing handles the result
          result.catch(() => {});
          return result;
        }
        // Replaces just open; the other methods still act on the first page itself.
        return { ...firstPage, open };
      };
    },
  ),
);
