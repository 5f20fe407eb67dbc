/*
 * Lets the user pick a column, a section and a position for a card in a dialog, and moves the card
 * when the dialog is confirmed. A click loads the entry and opens the dialog, whose controller
 * keeps the choice in selected$. The smaller dialogs for a combination or a position only update
 * this value. The close handler compares it with the card's current place and reorders the card if
 * they differ.
 */
import { isEqual, range } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListElement, ListEntry } from '../../shared/records';
import type { DialogPage } from '../../ui/contracts';
import { reorderEntry } from './cardDragAndDrop';
import { valuesToPath } from './combinations';
import type { Axis, HeaderObject, HeaderObjectsHandler } from './contracts';
import { toIdentifiers } from './headerObjects';

interface Place {
  x: HeaderObject[];
  y?: HeaderObject[];
  /** Counts from 1. */
  position: number;
}

const getKey = (objects: HeaderObject[] | undefined) => valuesToPath(objects && toIdentifiers(objects));
/**
 * Compares paths and not the header objects, so that two sets of objects for the same values count
 * as equal.
 */
const isSameCell = (one: Place, other: Place) => isEqual([getKey(one.x), getKey(one.y)], [getKey(other.x), getKey(other.y)]);

function controlDialog($injector: Injector, $scope: angular.IScope, $dialog: DialogPage, entry: ListEntry, handler: HeaderObjectsHandler) {
  const selectDialog = $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');
  const elements = { x: handler.getElementForAxis('x') as ListElement, y: handler.getElementForAxis('y') };
  const indexIn = ({ x, y }: Omit<Place, 'position'>) => handler.findIndexOfListEntryForHeaderObjects(x, y, entry);
  // A card that is not in the cell has the index -1, which becomes position 1, the top. A card at
  // index 3 has position 4.
  const placeIn = (cell: Omit<Place, 'position'>): Place => ({ ...cell, position: Math.max(0, indexIn(cell)) + 1 });
  const getCurrentPlace = () =>
    placeIn({
      x: handler.getHeaderObjectsForAxisWithListEntry('x', entry),
      y: elements.y && handler.getHeaderObjectsForAxisWithListEntry('y', entry),
    });
  const selected$ = ObservableValue(getCurrentPlace());
  const getName = (axis: Axis, objects: HeaderObject[] | undefined) => {
    const element = elements[axis];
    return element && objects ? handler.makeGetJoinedNameForHeaderObjects(element)(objects) : '';
  };

  async function changePosition() {
    // The current place is read again, since the card may have moved while the dialog was open.
    const [current, selected] = [getCurrentPlace(), selected$.getValue()];
    // The card itself still occupies a position above its target.
    const index = selected.position - 1 + (isSameCell(current, selected) && selected.position > current.position ? 1 : 0);
    const anchor = await handler.getListEntryAtIndexForHeaderObjects(selected.x, selected.y, index - 1);
    // Not awaited, so the dialog closes as soon as the anchor is known and does not wait for the
    // move itself.
    void reorderEntry(
      $injector,
      { listId: entry.listId, elementIdX: elements.x.id, elementIdY: elements.y?.id },
      {
        uuid: entry.uuid,
        valuesX: toIdentifiers(selected.x),
        valuesY: selected.y && toIdentifiers(selected.y),
        beforeAnchorUuid: anchor?.uuid,
      },
    );
  }

  // Recomputed when the selection changes. Choosing the original place again makes it false, and
  // confirming then moves nothing.
  const positionChanged$ = computed($scope, [selected$], (selected) => {
    const current = getCurrentPlace();
    return !isSameCell(current, selected) || current.position !== selected.position;
  });
  $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
    if (isCancel) return reject();
    if (positionChanged$.getValue()) await changePosition();
    resolve(undefined);
  });

  expose($scope, {
    elements,
    selected$,
    positionChanged$,
    getName,
    // A new combination also resets the position: to the card's own one if it is in that cell,
    // otherwise to 1. A position chosen for the previous cell could be beyond the end of the new
    // one.
    selectCombination: (axis: Axis, objects: HeaderObject[]) => selected$.setValue(placeIn({ ...selected$.getValue(), [axis]: objects })),
    selectPosition: (position: number) => selected$.setValue({ ...selected$.getValue(), position }),
    getCombinationDialog: (axis: Axis) =>
      selectDialog({
        title: elements[axis]?.name,
        options: handler.getAllHeaderObjectsForAxis(axis),
        initialOption: selected$.getValue()[axis],
        getKeyForOption: (objects) => getKey(objects as HeaderObject[]),
        getTitleForOption: (objects) => getName(axis, objects as HeaderObject[]),
        getIconClassNamesForOption: () => $injector.get('CollectionService').getIconClassNamesForListElement(elements[axis]),
        submitOnSelect: true,
      }),
    getPositionDialog() {
      const selected = selected$.getValue();
      // A card that comes from another cell adds one possible position. In a cell with 3 cards it
      // can take 1 to 4, while a card that is already among them can take 1 to 3.
      const count = handler.getCountDataForHeaderObjects(selected.x, selected.y).filteredTotal + (indexIn(selected) === -1 ? 1 : 0);
      return selectDialog({
        titleTranslateId: 'KANBAN_VIEW.CHANGE_POSITION_CONTROL.POSITION',
        options: range(1, count + 1),
        initialOption: selected.position,
        getKeyForOption: String,
        getTitleForOption: String,
        submitOnSelect: true,
      });
    },
  });
}

/** Added to a row of a card's menu. Moves the card to another column, section or position without dragging. */
lazyModule('tavrin.viewModi.kanban').directive(
  'tavrinKanbanChangePosition',
  inject(
    ['$injector', '$translate', 'TavrinStore', 'TavrinUiDialogService'],
    ($injector, $translate, TavrinStore, TavrinUiDialogService) => ({
      restrict: 'A',
      link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
        // Only the identifiers are kept from the time of linking. The entry itself is loaded at
        // each click.
        const { listId, uuid }: ListEntry = scope.$eval(attributes.listEntry);
        const handler: HeaderObjectsHandler = scope.$eval(attributes.headerObjectsHandler);

        // The menu closes before the dialog, and the card may have moved since it was drawn.
        async function open() {
          const entry = await TavrinStore.entry({ listId, uuid }).load();
          const dialog = TavrinUiDialogService.createDialog({
            listId,
            title: $translate.instant('KANBAN_VIEW.CHANGE_POSITION_CONTROL.CHANGE_POSITION'),
            templateUrl: '/lazy-modules/tavrin.viewModi.kanban/kanban-change-position',
            dialogClassNames: ['tavrin-ui-dialog--small'],
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => controlDialog($injector, $scope, $dialog, entry, handler)),
          });
          return dialog.open({ mode: 'modal' });
        }
        // Cancelling the dialog rejects its promise, which is a normal outcome here and not an
        // error to report.
        element.on('click', () => void ignoreCancel(open()));
      },
    }),
  ),
);
