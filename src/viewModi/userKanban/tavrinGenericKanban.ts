/*
 * Renders a board of columns and turns drags into calls to its host, without saving anything
 * itself. The size of the pane feeds a virtual scroller, which decides which columns are rendered.
 * When a card is dropped, its data, columns and neighbours are read back from the DOM and passed
 * to the host as a CardMove, after which the columns involved are redrawn. Dragging a column only
 * reports the new order. Cards can be dragged once the rights for their lists have been loaded.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { hasRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, loadResource, onScopeEnd } from '../../binding/screen';
import type { GroupedListEntriesApi, ListEntriesDndConfig, ListEntriesDropEvent } from '../../entries/contracts';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { lazyModule } from '../../framework/modules';
import type { List, ListEntry } from '../../shared/records';
import type { DragAndDropConfiguration, ModelDrop } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import type { CardMove, Column, GroupKey, SecondaryGroup } from './contracts';

const COLUMN_WIDTH = 310;
const MAX_COLUMN_WIDTH_ON_PHONES = 370;
/** The total height of a column's header and add-entry input, and of the padding below its cards. */
const COLUMN_CHROME_HEIGHT = 110;
/**
 * Also forms the attribute selector for the column handles further down, so the two must change
 * together.
 */
const columnDrag = 'tavrin-user-kanban-view-group-dnd';

type Observable<Value> = ReadOnlyObservableValue<Value>;

interface Bindings {
  groups$: Observable<Column[]>;
  lists$: Observable<List[]>;
  filterDependencies$: Observable<unknown>;
  secondaryGroupDependencies$: Observable<unknown>;
  view?: ViewModel;
  getOrderBy(locals: object): unknown;
  getFilterForGroup(locals: object): unknown;
  isListValidForGroup?(locals: object): boolean;
  buildSecondaryGroups(locals: object): SecondaryGroup[];
  moveListEntry(locals: { args: CardMove }): unknown;
  hideGroup(locals: { group: Column }): void;
  sortGroups(locals: { sortedGroups: Column[] }): void;
}

/** The data stored on each row of the grouped entries. */
interface Row {
  type: 'title' | 'listEntry';
  listEntry?: ListEntry;
  groupId: GroupKey | null;
  index: number;
}

const wrap = (element: Element) => jQuery(element as HTMLElement);
/**
 * Gives undefined for a missing element, so the siblings at either end of a column can be passed
 * in unchecked.
 */
const rowOf = (element: Element | null | undefined): Row | undefined => (element ? wrap(element).data('row') : undefined);
/**
 * An attribute is always text, so a column with the key 7 gives '7' here. Compare it with
 * String(key). The result is empty outside a column.
 */
const columnKeyOf = (container: Element) => container.closest('.tavrin-generic-kanban__group')?.getAttribute('group-key') ?? '';
const entriesOf = (container: Element): GroupedListEntriesApi | undefined =>
  wrap(container).closest('tavrin-grouped-list-entries').data('tavrinGroupedListEntriesApi');

/**
 * Must run before the columns are redrawn, because it reads the new neighbours of the card from
 * the DOM. Returns undefined if the row has no entry, or if neither column has the fields of the
 * entry's list.
 */
function describeMove({ listEntryElement, sourceElement, targetElement }: ListEntriesDropEvent): CardMove | undefined {
  const row = rowOf(listEntryElement);
  const listEntry = row?.listEntry;
  if (!listEntry) return undefined;
  // Either column will do, as only the list and its fields are taken from it. The source is tried
  // first.
  const column = [entriesOf(sourceElement), entriesOf(targetElement)].find(
    (api) => api?.listElementsPerList$.getValue()?.[listEntry.listId],
  );
  if (!column) return undefined;

  // The row above decides the new secondary group. If it is a title without an entry, there is no
  // previousListEntry, but its groupId still names the group. The dragged row keeps the groupId of
  // its old place, which gives the source. Without a row above, or if the card's own groupId is
  // null, both secondary keys are left out.
  const [previous, next] = [rowOf(listEntryElement.previousElementSibling), rowOf(listEntryElement.nextElementSibling)];
  return {
    sourceGroupKey: columnKeyOf(sourceElement),
    targetGroupKey: columnKeyOf(targetElement),
    listEntry,
    previousListEntry: previous?.listEntry,
    nextListEntry: next?.listEntry,
    list: column.listsById$.getValue()[listEntry.listId],
    listElements: column.listElementsPerList$.getValue()![listEntry.listId],
    ...(row.groupId !== null &&
      previous && { secondarySourceGroupKey: row.groupId, secondaryTargetGroupKey: previous.groupId ?? undefined }),
  };
}

/** Shows entries of many lists in columns. The host decides which entries a column contains, and what moving a card changes. */
lazyModule('tavrin.viewModi.userKanban').component('tavrinGenericKanban', {
  templateUrl: '/templates/viewModi/userKanban/tavrin-generic-kanban',
  controller: inject(
    [
      '$attrs',
      '$element',
      '$injector',
      '$scope',
      '$translate',
      'DimensionsService',
      'TavrinStore',
      'VirtualScrollerLogic',
      'tavgularComponentBindings',
      'tavrinIsOnMobilePhone',
    ],
    (
      $attrs,
      $element,
      $injector,
      $scope,
      $translate,
      DimensionsService,
      TavrinStore,
      VirtualScrollerLogic,
      tavgularComponentBindings,
      isOnPhone,
    ) => {
      const host = tavgularComponentBindings<Bindings>($scope, $attrs, {
        groups$: '$',
        lists$: '<',
        filterDependencies$: '$',
        secondaryGroupDependencies$: '$',
        view: '?*',
        getOrderBy: '&',
        getFilterForGroup: '&',
        isListValidForGroup: '?&',
        buildSecondaryGroups: '&',
        moveListEntry: '&',
        hideGroup: '&',
        sortGroups: '&',
      });
      const getPane = () => $element.children('.tavrin-generic-kanban');

      /* ------------------------------------------------------- the rendered columns */

      const kanbanWidth$ = ObservableValue(0);
      const kanbanHeight$ = ObservableValue(0);
      // On a phone 360 pixels wide, a column takes 330, so a strip of the next one can stay in
      // sight. From a width of 400 on, the maximum of 370 applies.
      const columnWidth$ = computed($scope, [DimensionsService.app$], ({ width }) =>
        isOnPhone ? Math.min(width - 30, MAX_COLUMN_WIDTH_ON_PHONES) : COLUMN_WIDTH,
      );
      // The board is a single row as high as its viewport, so only the columns are virtualised.
      const scroller = VirtualScrollerLogic({
        viewportWidth$: kanbanWidth$,
        viewportHeight$: kanbanHeight$,
        rowHeight$: kanbanHeight$,
        rowCount$: ObservableValue(1),
        columnWidth$,
        columnCount$: computed($scope, [host.groups$], ({ length }) => length),
        preRenderColumns: 0,
        cleanUpThresholdColumns: 10,
      });
      onScopeEnd($scope, scroller.destroy);

      /* ---------------------------------------------------------------- dragging */

      const ownAccesses = TavrinStore.accesses();
      // Holds the ids of the lists whose entries the user may update. As long as there is no
      // value, moves() below refuses every card.
      const { value$: editableListIds$, reload: reloadPermissions } = loadResource($scope, ownAccesses, async () => {
        // Read once before the wait, so that the results still match the lists by index if lists$
        // changes in the meantime.
        const lists = host.lists$.getValue();
        const results = await Promise.all(lists.map((list) => hasRight(TavrinStore, list, 'updateListEntries')));
        return lists.filter((_, index) => results[index]).map(({ id }) => id);
      });
      onScopeEnd($scope, host.lists$.onChange(reloadPermissions));

      const listEntryDndInProgress$ = ObservableValue(false);
      const listEntriesDnd: ListEntriesDndConfig = {
        containerSelector: '.tavrin-generic-kanban__group [tavrin-list-entries-dnd]',
        listEntryElementSelector: '[list-entry-uuid]',
        // Stretches the drop zone over the free height of a column, so that short and empty
        // columns are easy to hit. A board 800 pixels high gives 690.
        getMinDropzoneHeightDuringDragAndDrop: () => kanbanHeight$.getValue() - COLUMN_CHROME_HEIGHT,
        dragConfig: {
          direction: 'vertical',
          revertOnSpill: true,
          moves: (item: Element) => Boolean(editableListIds$.getValue()?.includes(rowOf(item)?.listEntry?.listId ?? 0)),
          accepts(_item: Element, target: Element, source: Element, sibling: Element | null) {
            const [key, sourceKey] = [columnKeyOf(target), columnKeyOf(source)];
            // Cards can still be reordered within a column that takes no entries, but none can
            // come in from another column.
            if (key !== sourceKey && host.groups$.getValue().find((group) => String(group.key) === key)?.takesNoEntries) return false;
            // Refuses the place above the first title, where a card would belong to no group.
            return !(rowOf(sibling)?.type === 'title' && rowOf(sibling)?.index === 0);
          },
        },
        drop(event) {
          // A set, so that a drop within one column redraws it only once.
          const columns = new Set([entriesOf(event.sourceElement), entriesOf(event.targetElement)]);
          try {
            const args = describeMove(event);
            if (args) host.moveListEntry({ args });
          } catch (error) {
            // An error thrown by the host is logged and goes no further, so the redraw below still
            // takes place.
            console.error('tavrinGenericKanban:bindings.moveListEntry', error);
          }
          // The dropped element still belongs to its old column. Redraw both from the data, also if the move is rejected.
          for (const column of columns) column?.forceRerender();
        },
        onDragInstanceReady({ dragInstance }) {
          const { start, end } = $injector.get('TavrinUiDragAndDropScrollInterface').events;
          // The pane is informed by an event and the scope through a digest, because the drag
          // events come from outside Angular.
          const setDragging = (isDragging: boolean) => {
            getPane().trigger(isDragging ? start : end);
            inDigest($scope, () => listEntryDndInProgress$.setValue(isDragging));
          };
          dragInstance.on('drag', () => setDragging(true)).on('dragend', () => setDragging(false));
          $injector.get('attachDragAndDropScrollingToDrake')(dragInstance);
          // wait until the pane's own directives are linked
          $scope.$evalAsync(() => {
            // A drag that starts on a card, a column handle or the add control must not scroll the
            // board as well.
            for (const selector of ['[list-entry-uuid]', `[${columnDrag}-item-handle]`, 'tavrin-add-item-control']) {
              $scope.$broadcast('tavrin-ui-drag-scrollable:ignore-selector', selector);
            }
          });
        },
      };

      // Hands the host a copy of the new column order, so that it does not share the array the
      // library works on.
      const groupsDnd: DragAndDropConfiguration = {
        name: columnDrag,
        options: { direction: 'horizontal', axis: 'x', mirrorContainer: document.body, animationDuration: 200 },
        on: {
          'drop-model': (_event, _item, _target, _source, { target }: ModelDrop<Column>) => host.sortGroups({ sortedGroups: [...target] }),
        },
      };

      // iOS resets the scroll position of a pane when it becomes scrollable again
      $element.on('tavrin-ui-drag-and-drop:on-before-in-progress-class-removed', ({ target }) => {
        // The event can bubble up from panes inside the columns, so only the board's own pane is
        // handled. Its position is read now, before the class is removed, and restored in the next
        // frame.
        if (target !== getPane()[0] || !document.body.classList.contains('tavrin-ios')) return;
        const { scrollLeft } = target;
        requestAnimationFrame(() => target.scrollTo({ left: scrollLeft }));
      });

      const textCategoryId = Object.values(TavrinStore.getEcMap()).find(({ name }) => name === 'Textfield')?.id;

      // The last rendered index is inclusive, hence the + 1 in renderedGroups$: the indexes 2 to 4
      // become slice(2, 5), which gives three columns.
      expose($scope, {
        lists$: host.lists$,
        view: host.view,
        filterDependencies$: host.filterDependencies$,
        secondaryGroupDependencies$: host.secondaryGroupDependencies$,
        kanbanWidth$,
        kanbanHeight$,
        columnWidth$,
        scroller,
        /** A copy, because the drag-and-drop library moves the columns in it. */
        dragModel$: computed($scope, [host.groups$], (groups) => [...groups]),
        renderedGroups$: computed(
          $scope,
          [host.groups$, scroller.firstRenderedColumnIndex$, scroller.lastRenderedColumnIndex$],
          (groups, first, last) => groups.slice(first, last + 1),
        ),
        listEntryDndInProgress$,
        listEntriesDnd,
        groupsDnd,

        getOrderBy: host.getOrderBy,
        getFilterForGroup: host.getFilterForGroup,
        isListValidForGroup: host.isListValidForGroup ?? (() => true),
        // Repeats the key of each group as its id. It is null for a group whose key is null.
        buildGroups: (locals: object) => host.buildSecondaryGroups(locals).map((group) => ({ id: group.key, ...group })),
        hideGroup: host.hideGroup,
        // Describes a text field with a fixed value, the name of the list, since the board mixes
        // entries of several lists.
        getCustomSplitElements: (list: List) => [
          { uuid: 'list-name', name: $translate.instant('LIST'), elementcategory: textCategoryId, fixedText: list.name },
        ],
        // Starts from the clicked element, so the focus goes to the input of the same column.
        focusAddItemControl: ({ currentTarget }: JQuery.ClickEvent) =>
          void wrap(currentTarget).closest('.tavrin-generic-kanban__group').find('.tavrin-ui-dynamic-input').trigger('focus'),
      });
    },
  ),
});
