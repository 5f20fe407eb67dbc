/*
 * Registers a factory for a dialog in which the user picks a field, a bulk mode and a value. The
 * chosen field and mode are observables, and the available modes, the selected action and the
 * disabled state are computed from them, so a change of field reaches all of them without further
 * calls. The close handler checks the disabled state again, asks for confirmation and only then
 * resolves with the field, the value and the mode.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListElement } from '../../shared/records';
import type { SetValueResult } from '../../workspaces/contracts';
import { type BulkMode, getBulkModes, getEmptyValue, isBlank, settableCategories } from './bulkModes';

/** Asks which field of several entries to change, and how. The caller makes the change. */
lazyModule('tavrin.dialogs').factory(
  'SetValueDialog',
  inject(
    [
      '$translate',
      'CollectionService',
      'TavrinConfirmService',
      'TavrinStore',
      'TavrinUiDialogService',
      'TavrinUiSelectDialog',
      'tavrinLazyLoad',
      'utils',
    ],
    (
      $translate,
      { getIconClassNamesForListElement },
      TavrinConfirmService,
      TavrinStore,
      TavrinUiDialogService,
      TavrinUiSelectDialog,
      tavrinLazyLoad,
      utils,
    ) =>
      ({ list, listElements, selectedListElement, numberOfSelectedListEntries, filteredItemCount }) =>
        TavrinUiDialogService.createDialog<SetValueResult>({
          listId: list?.id,
          about: { listId: list?.id, permission: 'updateListEntries' },
          title: $translate.instant('BULK_OPERATIONS.MODAL_HEADING'),
          dialogClassNames: ['tavrin-ui-dialog--medium'],
          templateUrl: '/lazy-modules/tavrin.dialogs/set-value-dialog',
          resolve: { editors: inject([], () => tavrinLazyLoad.load('tavrin.controls.setValue')) },
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            // A selection of 0 falls back to the filter: with 0 selected and 40 filtered entries,
            // count is 40 and the texts speak of 40 entries.
            const count = numberOfSelectedListEntries || filteredItemCount;
            const changeValuesTranslateParams = { count, entryName: utils.getListEntryNameForList({ list, amount: count }) };
            // The category is looked up in the store's map on each call. Without an element the
            // result is undefined, so code that reads the name needs the optional access.
            const categoryOf = (element?: ListElement) => element && TavrinStore.getEcMap()[element.elementcategory];
            const selectableListElements = listElements.filter((element) => settableCategories.includes(categoryOf(element)?.name));

            // A field passed by the caller wins, even if it is not among the selectable ones.
            // Otherwise the first selectable field is the start, which is undefined if there is
            // none.
            const selectedListElement$ = ObservableValue(selectedListElement ?? selectableListElements[0]);
            const bulkActions$ = computed($scope, [selectedListElement$], (element) => getBulkModes(element, categoryOf(element)));
            // Starts with the first mode that is enabled for the initial field. If all are
            // disabled, the mode falls back to 'set'.
            const mode$ = ObservableValue<BulkMode['mode']>(bulkActions$.getValue().find(({ disabled }) => !disabled)?.mode ?? 'set');
            // Finds the chosen mode again among the modes of the current field, so that the
            // disabled flag belongs to that field while the user's choice of mode is kept. The
            // cast relies on the chosen mode being in the list for each field, because isDisabled$
            // destructures the result.
            const selectedBulkAction$ = computed(
              $scope,
              [bulkActions$, mode$],
              (all, chosen) => all.find(({ mode }) => mode === chosen) as BulkMode,
            );
            const [value$, replaceWith$] = [ObservableValue<unknown>(null), ObservableValue<unknown>(null)];
            // The mode 'empty' needs no input, so only its own flag counts. In 'replace' the value
            // to look for may be null, which is also its initial value, while the replacement must
            // not be blank. Looking for null and replacing it with 5 is therefore possible, but
            // looking for 5 with a blank replacement is not.
            const isDisabled$ = computed($scope, [selectedBulkAction$, value$, replaceWith$], ({ disabled, mode }, value, replaceWith) => {
              if (disabled || mode === 'empty') return disabled;
              // Only the mode "Empty" clears a field. An invalid number is undefined.
              return mode === 'replace' ? value === undefined || isBlank(replaceWith) : isBlank(value);
            });

            expose($scope, {
              changeValuesTranslateParams,
              selectedListElement$,
              selectedBulkAction$,
              value$,
              replaceWith$,
              isDisabled$,
              category$: computed($scope, [selectedListElement$], (element) => categoryOf(element)?.name),
              setSelectedListElement(element: ListElement) {
                // Fields are compared by uuid, so choosing the same field again changes nothing,
                // even if it arrives as another object.
                if (element.uuid !== selectedListElement$.getValue()?.uuid) selectedListElement$.setValue(element);
              },
              setBulkAction: ({ mode }: BulkMode) => mode$.setValue(mode),
              // The options and the initial choice are read at the time of the call, so each
              // opening starts from the current state.
              SelectListElementDialog: () =>
                TavrinUiSelectDialog({
                  titleTranslateId: 'BULK_OPERATIONS.FIELD',
                  options: selectableListElements,
                  initialOption: selectedListElement$.getValue(),
                  key: 'uuid',
                  displayKey: 'name',
                  getIconClassNamesForOption: getIconClassNamesForListElement,
                }),
              SelectBulkActionDialog: () =>
                TavrinUiSelectDialog({
                  titleTranslateId: 'BULK_OPERATIONS.ACTION',
                  options: bulkActions$.getValue(),
                  initialOption: selectedBulkAction$.getValue(),
                  key: 'mode',
                  displayKey: 'label',
                  translateOptions: true,
                  isOptionDisabled: ({ disabled }) => disabled,
                }),
            });

            // The outcome is reported through resolve or reject. A disabled or unconfirmed submit
            // returns without calling either, so no result reaches the opener.
            $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
              if (isCancel) return reject();
              if (isDisabled$.getValue()) return undefined;
              // Mode and field are read once, before the wait for the confirmation, so the
              // question and the result refer to the same ones.
              const mode = mode$.getValue();
              const listElement = selectedListElement$.getValue();
              const words = { ...changeValuesTranslateParams, field: listElement.name };
              const isConfirmed = await TavrinConfirmService.confirmAsBoolean(
                mode === 'empty'
                  ? {
                      title: $translate.instant('BULK_OPERATIONS.EMPTY_FIELD', words),
                      text: $translate.instant('ENTRY_DELETE_CONFIRMATION.TEXT'),
                      okButtonText: $translate.instant('BULK_OPERATIONS.TABS.EMPTY'),
                      okButtonClass: 'tavrin-button-danger',
                    }
                  : {
                      title: $translate.instant('BULK_OPERATIONS.CHANGE_VALUE_OF_ENTRIES_BUTTON', words),
                      text: $translate.instant('BULK_OPERATIONS.CONFIRM', words),
                      okButtonText: $translate.instant('BUTTONS.CHANGE'),
                    },
              );
              if (!isConfirmed) return undefined;
              // Emptying is passed on as 'set' with the empty value of the field's category, so
              // the caller never receives the mode 'empty' and needs no handling for it.
              if (mode === 'empty') return resolve({ value: getEmptyValue(categoryOf(listElement)?.name), mode: 'set', listElement });
              // The key replaceWith exists only in the mode 'replace'. A replacement that was
              // entered before switching to another mode is not passed on.
              const replacement = mode === 'replace' ? { replaceWith: replaceWith$.getValue() } : {};
              return resolve({ value: value$.getValue(), ...replacement, mode, listElement });
            });
          }),
        }),
  ),
);
