/*
 * Opens a form dialog in which fields are reordered by drag and drop. Each drop replaces the list
 * in an observable; submitting resolves with that list, and closing in another way rejects.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import type { ListElement } from '../../shared/records';
import type { ModelDrop, TavrinUiDialogService } from '../../ui/contracts';

/** Resolves with the fields in their new order. Does not offer the primary field, which is the card's heading. */
export const makeArrangeElementsDialog = (dialogs: TavrinUiDialogService, primary: ListElement | undefined, fields: ListElement[]) =>
  dialogs.createDialog<ListElement[]>({
    title: 'Configuration of the Badge View',
    templateUrl: '/lazy-modules/tavrin.viewModi.badge/arrange-badge-elements',
    isForm: true,
    controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
      // Works on a copy, so the caller's array keeps its order even if the dialog is cancelled.
      const fields$ = ObservableValue([...fields]);
      // The drop details are the last argument; their target is the list after the drop.
      const onDrop = (...values: unknown[]) => fields$.setValue([...(values.at(-1) as ModelDrop<ListElement>).target]);
      $dialog.setCloseHandler(({ isSubmit, resolve, reject }) => (isSubmit ? resolve(fields$.getValue()) : reject()));
      expose($scope, { primary, fields$, dndScope: $scope, dragAndDrop: { name: 'tavrin-badge-view', on: { 'drop-model': onDrop } } });
    }),
  });
