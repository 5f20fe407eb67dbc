/*
 * Keeps the edited name and the hide option in two observables and saves nothing while the dialog
 * is open. Saving and deleting both take place in the close handler, which tells them apart by the
 * reason for closing. Converting to subentries does not go that way: it cancels the dialog itself
 * and then dispatches to the store.
 */
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

/**
 * Passed to `submit` by the delete row. The close handler has to compare it before it looks at
 * `isSubmit`, or a deletion would be treated as an ordinary save.
 */
const reasonToDelete = 'checklist-options-dialog-delete';

/** Edits the options of a checklist: its name, and whether checked items are hidden. It can also be deleted or converted to subentries. */
lazyModule('tavrin.dialogs').factory(
  'ChecklistOptionsDialog',
  inject(
    ['$injector', '$translate', 'TavrinConfirmService', 'TavrinStore', 'TavrinUiDialogService', 'ToastService'],
    ($injector, $translate, TavrinConfirmService, TavrinStore, TavrinUiDialogService, ToastService) =>
      ({ list, listEntry, checklist, updateChecklist, deleteChecklist }) =>
        TavrinUiDialogService.createDialog({
          listId: list.id,
          title: $translate.instant('DETAILS_VIEW.CHECKLIST.DEFAULT_NAME'),
          templateUrl: '/lazy-modules/tavrin.dialogs/checklist-options-dialog',
          isForm: true,
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const checklistName$ = ObservableValue(checklist.name);
            // A missing flag becomes false here, as it does in the comparison on closing, so
            // opening and submitting such a checklist does not count as a change.
            const shouldCheckedItemsBeHidden$ = ObservableValue(checklist.shouldCheckedItemsBeHidden === true);

            // The element for subentries is fetched or created first. If that fails, the dialog
            // has not been cancelled and nothing is converted. Cancelling also drops a name that
            // was typed but not saved.
            async function convert() {
              const element = await $injector
                .get('ListElementGenerator')
                .getOrCreateSubentriesElementForList({ list, elementcategories: Object.values(TavrinStore.getEcMap()) });
              $dialog.cancel();
              await TavrinStore.dispatch(
                TavrinStore.entry({ listId: listEntry.listId, uuid: listEntry.uuid }).convertChecklistToSubentries({
                  listElementUuid: element.uuid,
                  checklistUuid: checklist.uuid,
                }),
              );
            }

            expose($scope, {
              list,
              checklistName$,
              shouldCheckedItemsBeHidden$,
              toggleShouldCheckedItemsBeHidden: () => shouldCheckedItemsBeHidden$.setValue(!shouldCheckedItemsBeHidden$.getValue()),

              async deleteChecklist() {
                // An empty checklist has nothing to lose, so the question is skipped. Otherwise
                // the answer decides, and after a "no" the dialog stays as it is.
                const isToBeDeleted =
                  checklist.items.length === 0 ||
                  (await TavrinConfirmService.confirmAsBoolean({
                    title: $translate.instant('CHECKLIST_DELETE_CONFIRMATION.TITLE'),
                    text: $translate.instant('CHECKLIST_DELETE_CONFIRMATION.TEXT'),
                    okButtonText: $translate.instant('BUTTONS.DELETE'),
                    okButtonClass: 'tavrin-button-danger',
                  }));
                if (isToBeDeleted) $dialog.submit(reasonToDelete);
              },

              async convertToSubentries() {
                const isToBeConverted = await TavrinConfirmService.confirmAsBoolean({
                  title: $translate.instant('CONVERT_CHECKLIST_TO_SUBENTRIES'),
                  text: $translate.instant('CONFIRM_CONVERTING_CHECKLIST_TO_SUBENTRIES'),
                });
                if (!isToBeConverted) return;
                // Not awaited: the spinner gets the promise of the whole conversion, which goes on
                // after the dialog has been cancelled.
                void ToastService.createSpinner(convert(), { title: $translate.instant('CONVERTING_CHECKLIST_TO_SUBENTRIES') });
              },
            });

            $dialog.setCloseHandler(async ({ isSubmit, reasonToClose, resolve, reject }) => {
              if (reasonToClose === reasonToDelete) {
                await deleteChecklist();
                resolve();
                return;
              }
              // A click outside saves just as a submit does. Other ways of closing without a
              // submit reject with their reason and leave the checklist unchanged.
              if (!isSubmit && reasonToClose !== $dialog.reasonsToClose.clickOutside) {
                reject(reasonToClose);
                return;
              }
              const changes = { name: checklistName$.getValue(), shouldCheckedItemsBeHidden: shouldCheckedItemsBeHidden$.getValue() };
              const isChanged =
                changes.name !== checklist.name || changes.shouldCheckedItemsBeHidden !== (checklist.shouldCheckedItemsBeHidden ?? false);
              // The changes are applied to the checklist as it is at the time of saving. Only the
              // name and the flag are overwritten, so items that were added or checked while the
              // dialog was open are kept.
              if (isChanged) await updateChecklist((latest) => ({ ...latest, ...changes }));
              resolve();
            });
          }),
        }),
  ),
);
