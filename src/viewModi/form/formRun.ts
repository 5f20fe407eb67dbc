import { pick } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { FormDialogOptions, FormPage, FormViewSettings } from '../../forms/contracts';
import type { Injector } from '../../framework/injectables';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import type { List } from '../../shared/records';
import type { DialogHandle, DialogOptions } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';

export interface FormSource {
  list: List;
  view: ViewModel;
  pages: FormPage[];
}

interface RunOptions {
  getSource(): FormSource;
  formOptions: Partial<FormDialogOptions>;
  getDialogOptions(): DialogOptions;
}

/** Runs the form and then its success page, in the preview or inside the view. Ends with the scope. */
export function makeFormRun($injector: Injector, scope: angular.IScope, { getSource, formOptions, getDialogOptions }: RunOptions) {
  const FormService = $injector.get('FormService');
  const currentDialog$ = ObservableValue<DialogHandle | null>(null);
  let hasEnded = false;

  function show<Result>(dialog: DialogHandle<Result>) {
    function onToggle({ isOpen }: { isOpen: boolean }) {
      if (isOpen) currentDialog$.setValue(dialog);
      else if (currentDialog$.getValue() === dialog) currentDialog$.setValue(null);
      // the user has left the view while the dialog was loading
      if (isOpen && hasEnded) setTimeout(cancel);
    }
    return dialog.open({ ...getDialogOptions(), onToggle });
  }

  async function run() {
    const { list, view, pages } = getSource();
    await show(
      $injector.get('FormDialog')({
        ...FormService.getFillingSettings({ settings: view.getSettings() }),
        list,
        pages,
        formViewId: view.id,
        ...formOptions,
      }),
    );
    if (hasEnded) return;
    const successPage = FormService.buildSuccessPage(view.getSettings<FormViewSettings>().successPage);
    await show($injector.get('FormSuccessPageDialog')({ ...pick(formOptions, ['isPreview', 'cancelable']), successPage, restartForm }));
  }

  const start = () => ignoreCancel(run());
  const cancel = () => currentDialog$.getValue()?.cancel(reasonsToCloseDialog.inlineContainerDestroyed);
  function restartForm() {
    cancel();
    return start();
  }

  onScopeEnd(scope, () => {
    hasEnded = true;
    cancel();
  });
  return { start, currentDialog$: currentDialog$.readOnly() };
}
