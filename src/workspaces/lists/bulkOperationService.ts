import { followAdded } from '../../binding/followAdded';
import { holdKeysForDialog } from '../../binding/keys/dialogKeys';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { moment } from '../../shared/dateTime';
import { CODES, type FilterTree, type List } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { now } from '../../shared/utils/now';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { ActionParams } from '../../shell/contracts';
import type { BulkOperationModi, BulkOperationService, FilterOrTree } from '../contracts';

/** The categories for which the dialog has a text field. */
const typedCategories: readonly (string | undefined)[] = ['Textfield', 'Number', 'Link'];
const { SET, ADD, REMOVE, REPLACE } = CODES.bulkActions;
const modi = { set: SET, add: ADD, remove: REMOVE, replace: REPLACE } as BulkOperationModi;

const object = { type: 'object' } as const;
const array = { type: 'array' } as const;
const number = { type: 'number' } as const;
const boolean = { type: 'boolean' } as const;
const optionalObject = { type: ['object', 'undefined'] } as const;

const valueDialogParameters = {
  list: optionalObject,
  listElements: array,
  selectedListElement: optionalObject,
  filteredItemCount: number,
  numberOfSelectedListEntries: number,
};
const valueParameters = {
  filter: object,
  returnLimit: { type: 'number', default: 100 },
  bulkOperationMode: { type: 'string', customCheck: (mode: string) => mode in modi },
  list: object,
  listElement: object,
  valueToSet: { type: ['any', 'null', 'undefined'] },
  valueToReplace: { type: ['any', 'null', 'undefined'] },
  useSelection: { type: 'boolean', default: false },
  leftOut: { type: 'array', default: [] },
} as const;
const dialogAndValueParameters = {
  filter: object,
  listEntriesFilteredTotal: number,
  availableListElementsInDialog: array,
  selectedListElementInDialog: optionalObject,
  list: object,
  elementcategories: array,
  useSelection: { type: 'boolean', default: false },
} as const;
const archiveParameters = { list: object, listElements: array, listEntryUuids: array, shouldDeleteAll: boolean, filter: object };
const archivedParameters = { list: object, listEntryUuids: array };

const treeOf = (filter: FilterOrTree): FilterTree => ('buildFilterCriteria' in filter ? filter.buildFilterCriteria() : filter);

/** Converts dates, because the objects of the date library cannot be sent to the data SDK. */
const toPlainDate = (value: unknown) => (moment.isMoment(value) ? value.toDate() : value);

module('kelbro.list')
  .constant('BulkOperationModi', modi)
  .factory(
    'BulkOperationService',
    inject(
      [
        '$injector',
        '$q',
        '$translate',
        'CollectionService',
        'CollectionServiceSelectedEntries',
        'EntryService',
        'TavrinConfirmService',
        'TavrinStore',
        'tavrinLazyLoad',
        'ToastService',
        'utils',
      ],
      (
        $injector,
        $q,
        $translate,
        CollectionService,
        SelectedEntries,
        EntryService,
        TavrinConfirmService,
        TavrinStore,
        tavrinLazyLoad,
        ToastService,
        utils,
      ): BulkOperationService => {
        const text = (id: TextId, values?: object): string => $translate.instant(id, values);
        const pluralOf = (list: List) => utils.getListEntryNameForList({ list, plural: true });

        /** Sends one request for all entries. The toast stays until the request has settled. */
        function send(action: ActionParams, title: string) {
          const sending = $q.resolve(TavrinStore.dispatch(action));
          // the toast only shows the progress; the caller handles a failure
          ToastService.createSpinner(sending, { title }).catch(() => {});
          return sending;
        }

        const service: BulkOperationService = {
          openSetValueDialog(parameters) {
            const valid = validateParameters(parameters, valueDialogParameters);
            return $q
              .when(
                tavrinLazyLoad.makeDialog(
                  'tavrin.dialogs',
                  'SetValueDialog',
                )({ ...valid, selectedListElement: valid.selectedListElement ?? valid.listElements[0] }),
              )
              .then((dialog) => dialog.open());
          },

          setValuesOfListEntriesViaFilter(parameters) {
            const valid = validateParameters(parameters, valueParameters);
            const { list, listElement, bulkOperationMode, valueToSet, valueToReplace } = valid;
            const listId = list.id;
            const selection = valid.useSelection
              ? {
                  selectAll: SelectedEntries.getSelectAllFlag({ listId }),
                  listEntryUuids: SelectedEntries.getSelectedListEntryUuids({ listId }),
                }
              : { selectAll: true, listEntryUuids: valid.leftOut };
            const isReplacing = bulkOperationMode === modi.replace;
            return send(
              TavrinStore.entries({ listId }).bulkAction({
                ...selection,
                listElementId: listElement.id,
                filter: treeOf(valid.filter),
                returnLimit: valid.returnLimit,
                bulkAction: bulkOperationMode,
                value: toPlainDate(isReplacing ? valueToReplace : valueToSet),
                ...(isReplacing ? { replaceWith: toPlainDate(valueToSet) } : {}),
              }),
              text('BULK_OPERATIONS.CHANGING_VALUES'),
            );
          },

          openModalAndSetValues(parameters) {
            const valid = validateParameters(parameters, dialogAndValueParameters);
            const { list, useSelection, availableListElementsInDialog: listElements } = valid;
            const selected = valid.selectedListElementInDialog ?? listElements.find(({ isPrimary }) => isPrimary);
            if (!valid.elementcategories.some(({ id }) => id === selected?.elementcategory)) return $q.reject();
            const filter = treeOf(valid.filter);
            const added = followAdded($injector, list);
            return service
              .openSetValueDialog({
                list,
                listElements,
                selectedListElement: selected,
                filteredItemCount: valid.listEntriesFilteredTotal,
                numberOfSelectedListEntries: useSelection ? SelectedEntries.countSelectedListEntries({ listId: list.id }) : 0,
              })
              .finally(added.end)
              .then(({ listElement, mode, value, replaceWith }) =>
                service.setValuesOfListEntriesViaFilter({
                  ...{ list, filter, useSelection, listElement, bulkOperationMode: mode, leftOut: added.uuids },
                  ...(mode === modi.replace ? { valueToReplace: value, valueToSet: replaceWith } : { valueToSet: value }),
                }),
              );
          },

          openBulkActionModalForSelectedEntries(listElement) {
            const closed = $q.when(TavrinStore.elementcategories().load()).then((elementcategories) =>
              service.openModalAndSetValues({
                filter: CollectionService.getFilter() ?? {},
                listEntriesFilteredTotal: CollectionService.countFilteredEntries(),
                availableListElementsInDialog: CollectionService.getElements(),
                selectedListElementInDialog: listElement,
                list: CollectionService.getList()!,
                elementcategories,
                useSelection: true,
              }),
            );
            const hasField = !listElement || typedCategories.includes(getElementCategoryName(listElement, TavrinStore.getEcMap()));
            holdKeysForDialog({ closed, hasField });
            return closed;
          },

          deprecateSelectedListEntries() {
            const list = CollectionService.getList()!;
            const listId = list.id;
            return service
              .deprecateListEntriesViaFilter({
                list,
                listElements: CollectionService.getElements(),
                listEntryUuids: SelectedEntries.getSelectedListEntryUuids({ listId }),
                shouldDeleteAll: SelectedEntries.getSelectAllFlag({ listId }),
                filter: CollectionService.getFilter() ?? {},
              })
              .then((response) => {
                SelectedEntries.resetSelection({ listId });
                return response;
              });
          },

          deprecateListEntriesViaFilter(parameters) {
            const { list, listElements, listEntryUuids, shouldDeleteAll, filter } = validateParameters(parameters, archiveParameters);
            const tree = treeOf(filter);
            const entryNamePlural = pluralOf(list);
            const ecMap = TavrinStore.getEcMap();
            const hasReferences = listElements.some((element) => getElementCategoryName(element, ecMap) === 'References');
            const added = followAdded($injector, list);
            return TavrinConfirmService.confirmDeprecateListEntries({ entryNamePlural })
              .then(() =>
                hasReferences
                  ? EntryService.openDeprecationConfirmationForEntriesContainingReferences({
                      list,
                      listEntriesTotal: listEntryUuids.length,
                    })
                  : false,
              )
              .finally(added.end)
              .then((removeEntriesFromReferences) =>
                send(
                  TavrinStore.entries({ listId: list.id }).deprecate({
                    ...{ shouldDeleteAll, removeEntriesFromReferences },
                    listEntryUuids: shouldDeleteAll ? [...listEntryUuids, ...added.uuids] : listEntryUuids,
                    filter: tree,
                    deprecatedAt: now(),
                  }),
                  text('LIST_ENTRIES.DEPRECATING_ENTRIES', { entryNamePlural }),
                ),
              );
          },

          deleteListEntries(parameters) {
            const { list, listEntryUuids } = validateParameters(parameters, archivedParameters);
            const count = listEntryUuids.length;
            const entryNamePlural = pluralOf(list);
            return TavrinConfirmService.confirm({
              title: text('LIST_ENTRIES.DELETE_ENTRIES', { count, entryName: utils.getListEntryNameForList({ list, amount: count }) }),
              text: text('LIST_ENTRIES.CONFIRM_DELETION', { entryNamePlural }),
              okButtonText: text('BUTTONS.DELETE'),
              okButtonClass: 'tavrin-button-danger',
            }).then(() =>
              send(
                TavrinStore.entries({ listId: list.id }).delete({ listEntryUuids }),
                text('LIST_ENTRIES.DELETING_ENTRIES', { entryNamePlural }),
              ),
            );
          },

          restoreListEntries(parameters) {
            const { list, listEntryUuids } = validateParameters(parameters, archivedParameters);
            const count = listEntryUuids.length;
            const entryNamePlural = pluralOf(list);
            return TavrinConfirmService.confirm({
              title: text('LIST_ENTRIES.RESTORE_ENTRIES', { count, entryName: utils.getListEntryNameForList({ list, amount: count }) }),
              text: text('LIST_ENTRIES.CONFIRM_RESTORE', { entryNamePlural }),
              okButtonText: text('BUTTONS.RESTORE'),
              okButtonClass: 'tavrin-button-primary',
            }).then(() =>
              send(
                TavrinStore.entries({ listId: list.id }).restore({ listEntryUuids }),
                text('LIST_ENTRIES.RESTORING_ENTRIES', { entryNamePlural }),
              ),
            );
          },
        };
        return service;
      },
    ),
  );
