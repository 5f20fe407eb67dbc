import { startAttempt } from '../../binding/failureToast';
import { followRight } from '../../binding/followRight';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { computed, expose, followResource, onScopeEnd } from '../../binding/screen';
import { editName } from '../../binding/texts/recordText';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { filterTermModi } from '../../shared/constants/filters';
import type { ListElement } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { describedError } from '../../shared/utils/errorOf';
import { makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import { textPlaceIn } from '../../shared/utils/texts/textPlace';
import { describePlace, indexOfCombination, valuesToPath } from './combinations';
import type { AddItemPosition, Combination, KanbanListHeaderDialogParameters as Parameters } from './contracts';

/** Sets the value of the menu's field in all entries of the cell. */
const setValues = ($injector: Injector, { list, filter, element$ }: Parameters, valueToSet: Combination) =>
  $injector.get('BulkOperationService').setValuesOfListEntriesViaFilter({
    list,
    filter,
    listElement: element$.getValue(),
    valueToSet,
    bulkOperationMode: $injector.get('BulkOperationModi').set,
  });

function makeNameHandler($injector: Injector, scope: angular.IScope, parameters: Parameters, hide: () => void) {
  const { list, element$, identifiers, joinedName$, headerObjectsHandler } = parameters;
  const TavrinStore = $injector.get('TavrinStore');
  const listId = list.id;
  const isOneLabel = getElementCategoryName(element$.getValue(), TavrinStore.getEcMap()) === 'Categories' && identifiers.length <= 1;
  const mayRename$ = followRight(scope, TavrinStore, isOneLabel ? list : null, 'updateListElements');
  const { uuid: fieldUuid } = element$.getValue();
  const hasLabel = ({ elementData }: ListElement) =>
    identifiers.every((id) => elementData.predefinedCategories?.some((label) => label.id === id && !label.deprecated_at));
  // entries may still have a label that was removed earlier, and other fields have none
  const hadLabel = hasLabel(element$.getValue());
  /** Whether the field and the label of the column are there, or somebody else has deleted them. */
  const isThere$ = followResource(scope, TavrinStore.elements({ listId }), true, ({ elements }) => {
    const field = elements.find(({ uuid }) => uuid === fieldUuid);
    return field !== undefined && (hasLabel(field) || !hadLabel);
  });
  const canBeRenamed$ = computed(scope, [mayRename$, isThere$], (mayRename, isThere) => mayRename && isThere);

  function renameCategory(name: string) {
    const { uuid, elementData } = element$.getValue();
    const predefinedCategories = elementData.predefinedCategories?.map((category) =>
      category.id === identifiers[0] ? { ...category, name } : category,
    );
    return TavrinStore.dispatch(TavrinStore.element({ listId, uuid }).update({ elementData: { ...elementData, predefinedCategories } }));
  }

  /** Naming the column of entries without a value creates a category and assigns the entries to it. */
  async function createCategory(name: string) {
    const listElement = element$.getValue();
    const order = headerObjectsHandler.getSortOrderForListElement(listElement);
    const beforeAnchorId = order[indexOfCombination(order, identifiers) - 1] ?? -1;
    const { id } = await $injector.get('createCategoryForListElement')({ listElement, name });
    await TavrinStore.dispatch(
      TavrinStore.categorySortOrder({ listId, elementId: listElement.id }).sort({ beforeAnchorId, toSortId: [id] }),
    );
    // Hide the column last. If the entries cannot be changed, they must stay visible.
    await setValues($injector, parameters, [id]);
    hide();
  }

  async function rename({ name }: { name: string }) {
    if (!isThere$.getValue()) throw new Error('the column is gone');
    await (identifiers.length > 0 ? renameCategory(name) : createCategory(name));
  }

  const column$ = computed(scope, [joinedName$], (name) => ({ uuid: `${fieldUuid}_${identifiers}`, name }));
  // Creating a category takes several steps, which an ending page cannot complete. The next page offers the name for copying.
  const draftKey = identifiers.length > 0 ? undefined : textPlaceIn({ uuid: fieldUuid, listId }, 'new-label');
  const name = editName(scope, $injector, column$, rename, { draftKey });

  return { name, canBeRenamed$, isThere$ };
}

/** The menu of a column or a section. It always changes the entries of the one cell from which it was opened. */
lazyModule('tavrin.viewModi.kanban').factory(
  'KanbanListHeaderDialog',
  inject(
    [
      '$injector',
      '$rootScope',
      '$translate',
      'BulkOperationService',
      'CollectionService',
      'TavrinStore',
      'TavrinUiDialogService',
      'tavrinLazyLoad',
      'utils',
    ],
    (
      $injector,
      $rootScope,
      $translate,
      BulkOperationService,
      CollectionService,
      TavrinStore,
      TavrinUiDialogService,
      tavrinLazyLoad,
      utils,
    ) =>
      (parameters) =>
        TavrinUiDialogService.createDialog({
          listId: parameters.list.id,
          title: $translate.instant('KANBAN_VIEW.KANBAN_LIST'),
          templateUrl: '/lazy-modules/tavrin.viewModi.kanban/kanban-list-header-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const { list, element$, identifiers, joinedName$, headerObjectsHandler, filter, filteredTotal = 0 } = parameters;
            const elementcategories = Object.values(TavrinStore.getEcMap());
            const isPersons = getElementCategoryName(element$.getValue(), TavrinStore.getEcMap()) === 'Persons';
            const entries = utils.getListEntryNameForList({ list, plural: true });
            const actionText = (id: string) => $translate.instant(`KANBAN_VIEW.KANBAN_ACTIONS.${id}`, { entries });
            /** Closes the menu if the operation succeeds. The store reports a failure, and the menu stays open for another attempt. */
            const closeAfter = (operation: PromiseLike<unknown>) =>
              ignoreCancel(Promise.resolve(operation).then(() => $dialog.submit())).catch((reason) =>
                console.warn('The entries were not changed.', reason),
              );

            const takeOffBoard = () =>
              void $rootScope.$emit('tavrin-kanban-list-header--hide-column-or-section', element$.getValue(), identifiers);
            function hide() {
              $dialog.submit();
              takeOffBoard();
            }
            const { name, canBeRenamed$, isThere$ } = makeNameHandler($injector, $scope, parameters, hide);
            onScopeEnd(
              $scope,
              isThere$.onChange(() => $dialog.cancel()),
            );

            function getMoveTargets() {
              const element = element$.getValue();
              const getName = headerObjectsHandler.makeGetJoinedNameForHeaderObjects(element);
              return headerObjectsHandler
                .getSortOrderForListElement(element)
                .filter((other) => valuesToPath(other) !== valuesToPath(identifiers))
                .map((other) => ({
                  id: valuesToPath(other),
                  name: getName(headerObjectsHandler.getHeaderObjectsForElementWithIdentifiers(element, other)),
                  identifiers: other,
                }));
            }

            async function deleteKanbanList() {
              const values = { name: joinedName$.getValue(), deprecateEntriesOfKanbanList: actionText('DEPRECATE_ENTRIES_OF_KANBAN_LIST') };
              const isConfirmed = await ignoreCancel(
                $injector.get('TavrinConfirmService').confirmDelete({
                  title: $translate.instant('KANBAN_VIEW.DELETE_LIST_OR_SECTION_CONFIRMATION.TITLE', values),
                  text: $translate.instant('KANBAN_VIEW.DELETE_LIST_OR_SECTION_CONFIRMATION.KANBAN_LIST_TEXT', values),
                }),
              );
              if (!isConfirmed) return;
              const tellFailure = startAttempt($injector, { action: 'delete column' });
              const element = element$.getValue();
              const order = headerObjectsHandler.getSortOrderForListElement(element);
              const place = describePlace(order, indexOfCombination(order, identifiers));
              const restore = TavrinStore.categorySortOrder({ listId: list.id, elementId: element.id }).sort(place);
              const path = `lists/${list.id}/elements/${element.id}/categories-sort-order-combination`;
              async function remove() {
                await $injector.get('TavrinRest').delete(path, undefined, { combination: identifiers });
                takeOffBoard();
              }
              try {
                await remove();
                $dialog.submit();
                const undo = () => {
                  void TavrinStore.dispatch(restore, { addToUndoStack: false });
                  return true;
                };
                TavrinStore.addUndo({ ...restore, keys: [] }, { undo, redo: remove });
              } catch {
                tellFailure(describedError($translate.instant('KANBAN_VIEW.ERRORS.DELETE_ERROR', values)));
              }
            }

            expose($scope, {
              list,
              actionText,
              name,
              canBeRenamed$,
              joinedName$,
              hasEntries: filteredTotal > 0,
              hasMoveTargets: getMoveTargets().length > 0,
              canBeHidden: filteredTotal === 0 && identifiers.length === 0,
              canBeDeleted: identifiers.length > (isPersons ? 1 : 0),
              useDialogForCreationOfEntriesInList: $injector.get('EntryService').useDialogForCreationOfEntriesInList({ list }),
              organizationId$: computed(
                $scope,
                [$injector.get('WorkspacesAndListsLiveCache').workspacesById$],
                (workspaces) => workspaces?.[list.workspaceId]?.organizationId,
              ),

              openAddItemControl(position: AddItemPosition) {
                $dialog.submit();
                // Wait until the closing menu has returned the focus to its button.
                setTimeout(() => parameters.openAddItemControl(position));
              },
              getMoveEntriesToListDialog: () =>
                tavrinLazyLoad.makeDialog(
                  'tavrin.dialogs',
                  'TavrinUiSelectDialog',
                )({
                  title: actionText('MOVE_ENTRIES_TO_KANBAN_LIST'),
                  options: getMoveTargets(),
                  key: 'id',
                  displayKey: 'name',
                  submitOnSelect: true,
                  getIconClassNamesForOption: () => CollectionService.getIconClassNamesForListElement(element$.getValue()),
                }),
              moveEntriesToList: (target: { identifiers: Combination } | null) =>
                target && closeAfter(setValues($injector, parameters, target.identifiers)),
              openBulkActionDialog: () =>
                closeAfter(
                  BulkOperationService.openModalAndSetValues({
                    list,
                    filter,
                    listEntriesFilteredTotal: filteredTotal,
                    selectedListElementInDialog: element$.getValue(),
                    availableListElementsInDialog: CollectionService.getElements(),
                    elementcategories,
                  }),
                ),
              getAutomationDialog() {
                const builder = makeFilterTreeBuilder({ listElements: CollectionService.getElements(), elementcategories });
                const term = builder.term({ elementId: element$.getValue().id, modus: filterTermModi.EQUALS, value: identifiers });
                const makeDialog = tavrinLazyLoad.makeDialog('tavrin.automations', 'CreateAutomationWithMatchedEntryTriggerDialog');
                return makeDialog({ listId: list.id, toFilter: builder.filterTree({ terms: [term] }) });
              },
              deprecateEntriesOfKanbanList: () =>
                closeAfter(
                  BulkOperationService.deprecateListEntriesViaFilter({
                    list,
                    listElements: CollectionService.getElements(),
                    filter,
                    shouldDeleteAll: true,
                    listEntryUuids: [],
                  }),
                ),
              hideKanbanList: hide,
              deleteKanbanList,
            });
          }),
        }),
  ),
);
