import { debounce } from 'lodash-es';
import { makeLoadFailure } from '../../binding/failedLoad';
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followChanges, followResource, onScopeEnd } from '../../binding/screen';
import type { ListFilter } from '../../collection/contracts';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FilterTree, List, ListElement, ListEntry, Uuid } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { toEntryValues } from '../../shared/utils/entries/entryValue';
import { isFilterEmpty, makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import type { ViewModel } from '../../workspaces/contracts';
import { followEntryCounts } from '../entryData/entryCounts';
import { followTree } from '../entryData/followTree';
import { makeRetries } from '../entryData/retries';
import { collapseAround, hasChildren, INSET_PER_LEVEL, type Place, planDepthChange, sortOrderOf } from '../entryData/tree';
import { followUnconnectedCountOfTree } from '../entryData/unconnectedCount';
import { makeTreeFieldChoice } from '../treeFieldChoice';
import { makeDragAndDrop } from './dragAndDrop';
import { makeEntryScroller } from './entryScroller';
import { makeRowPool } from './rowPool';
import { makeShortcuts } from './shortcuts';
import type { RowContext } from './tavrinHierarchyViewRow';
import { followTreeRows } from './treeEntries';
import type { TreeRows } from './treeRows';
import { makeUnconnectedEntriesDialog } from './unconnectedEntriesDialog';

const FILTER_DELAY_MS = 500;
const SORT_ORDER_STEP = 0.000001;
const distinct = { distinctUntilChanged: true };

interface Bindings {
  list: List;
  listElements: ListElement[];
  view: ViewModel;
  filter?: ListFilter | null;
}

/**
 * Returns a function that creates the records on request, and only once for several calls in a row. It must not refer to the view, because
 * the page keeps it after the view has ended.
 */
function readEntries(parts: readonly TreeRows[]): () => ListEntry[] {
  let entries: ListEntry[] | undefined;
  return () => {
    if (!entries) {
      entries = parts.flatMap((rows) => rows.toEntries());
      queueMicrotask(() => {
        entries = undefined;
      });
    }
    return entries;
  };
}

/** Shows the entries of a list as an indented tree, built from a Subentries field. */
lazyModule('tavrin.viewModi.hierarchy').component('tavrinHierarchyView', {
  templateUrl: '/lazy-modules/tavrin.viewModi.hierarchy/hierarchy-view',
  controller: inject(
    ['$attrs', '$element', '$injector', '$scope', '$translate', 'CollectionService', 'TavrinStore', 'tavgularComponentBindings'],
    ($attrs, $element, $injector, $scope, $translate, CollectionService, TavrinStore, tavgularComponentBindings) => {
      const given = tavgularComponentBindings<Bindings>($scope, $attrs, { list: '*', filter: '*', listElements: '*', view: '*' });
      const { list, view } = given;
      const listId = list.id;
      const isOnMobile = $injector.get('tavrinIsOnMobile');
      const ecMap = TavrinStore.getEcMap();
      const elementcategories = Object.values(ecMap);
      const list$ = followResource($scope, TavrinStore.list({ id: listId }), list);
      const listElements$ = followResource($scope, TavrinStore.elements({ listId }), given.listElements, ({ elements }) => elements);
      const settings$ = followChanges($scope, view, () => view.getSettings());
      const mayCreate$ = followRight($scope, TavrinStore, list, 'createListEntries');
      const mayUpdate$ = followRight($scope, TavrinStore, list, 'updateListEntries');

      /* ------------------------------------------------------------------ tree field */

      function findTreeField(): ListElement | undefined {
        const fields = listElements$.getValue().filter((element) => getElementCategoryName(element, ecMap) === 'Subentries');
        return fields.find(({ shortId }) => shortId === view.getSettings().subentriesElementShortId) ?? fields[0];
      }
      const firstField = findTreeField();
      if (!firstField) {
        console.error('No subentries element found.');
        return;
      }
      const selectedElement$ = ObservableValue(firstField);
      function chooseTreeField() {
        const field = findTreeField();
        if (!field) return;
        if (field.id !== selectedElement$.getValue().id) selectedElement$.setValue(field);
        if (view.getSettings().subentriesElementShortId) return;
        view.extendSettings({ subentriesElementShortId: field.shortId });
        void view.save();
      }
      onScopeEnd($scope, ObservableValue.onChange([settings$, listElements$], chooseTreeField));

      /* --------------------------------------------------------------------- entries */

      const query$ = ObservableValue<string | null>('');
      function getQueryTerms() {
        const [value, listElements] = [query$.getValue(), listElements$.getValue()];
        const primary = listElements.find(({ isPrimary }) => isPrimary);
        return value && primary ? [makeFilterTreeBuilder({ listElements, elementcategories }).term({ elementId: primary.id, value })] : [];
      }
      const source = { $injector, scope: $scope, listId, selectedElement$, listElements$ };
      // A filter collapses the tree down to its matches, for which it needs all entries.
      const connected = followTreeRows({
        ...source,
        connected: true,
        beginsEarly: () => !hasFilter(),
        mayAbridge: () => !hasFilter(),
      });
      const unconnected = followTreeRows({ ...source, connected: false, getTerms: getQueryTerms, mayAbridge: () => true });

      // The timeline and the mind map of this list use the same key.
      const collapsedEntryUuids$ = $scope.PersistedObservableValue<Uuid[]>({
        key: `tavrin-collapsed-entry-uuids--list-${listId}`,
        value: [],
      });
      const collapsed$ = computed($scope, [collapsedEntryUuids$], (uuids) => new Set(uuids));
      const connectedListEntries$ = computed($scope, [connected.rows$, collapsed$], (rows, collapsed) => rows.withoutHidden(collapsed));
      const isCollapsed = ({ uuid }: ListEntry) => collapsed$.getValue().has(uuid);
      function setCollapsed({ uuid }: ListEntry, shouldCollapse: boolean) {
        const others = collapsedEntryUuids$.getValue().filter((other) => other !== uuid);
        collapsedEntryUuids$.setValue(shouldCollapse ? [...others, uuid] : others);
      }

      // The store reports a failed action and reverts it; the rows follow its change sets.
      const entryModel = ({ uuid }: ListEntry) => TavrinStore.entry({ listId, uuid });
      const move = (entry: ListEntry, place: Place) =>
        TavrinStore.dispatch(entryModel(entry).updatePath({ ...place, elementAllId: selectedElement$.getValue().uuid })).catch(
          console.warn,
        );

      function changeDepth(entry: ListEntry, amount: number) {
        const rows = connectedListEntries$.getValue();
        const index = rows.indexOf(entry.uuid);
        const above = rows.at(index - 1);
        const place = above && planDepthChange(above, rows.at(index)!, amount, selectedElement$.getValue());
        if (!place) return;
        // Otherwise the entry would disappear in its new, collapsed parent.
        if (amount > 0) setCollapsed(above, false);
        void move(entry, place);
      }

      const valuesOfText = ({ text }: { text: string }) =>
        CollectionService.getListEntryUpdateOrCreateParams({ text, list: list$.getValue(), listElements: listElements$.getValue() });
      function createListEntryPrototype({ text, indexInBuffer }: { text: string; indexInBuffer: number }) {
        const [field, first] = [selectedElement$.getValue(), connected.rows$.getValue().at(0)];
        const sortOrder = first ? sortOrderOf(first, field) - SORT_ORDER_STEP * (indexInBuffer + 1) : 1;
        return { ...valuesOfText({ text }), ...toEntryValues(field, { connected: true, sortOrder }) };
      }

      /* ---------------------------------------------------------------------- filter */

      const filterTree$ = ObservableValue.withOptions<FilterTree>(given.filter?.buildFilterCriteria() ?? {}, distinct);
      function findMatches(listEntries: readonly ListEntry[]) {
        const filter = filterTree$.getValue();
        if (isFilterEmpty(filter)) return listEntries;
        const { currentUser } = $injector.get('AuthenticationService');
        const listElements = listElements$.getValue();
        return TavrinStore.entries({ listId }).applyFilterSync({ listEntries, filter, listElements, elementcategories, currentUser });
      }
      const hasFilter = () => !isFilterEmpty(filterTree$.getValue());
      function collapseByFilter(rows: TreeRows) {
        const entries = hasFilter() ? rows.toEntries() : [];
        collapsedEntryUuids$.setValue(collapseAround(entries, findMatches(entries), selectedElement$.getValue()));
      }
      async function completeAndCollapse() {
        const rows = connectedListEntries$.getValue();
        if (hasFilter()) pool.redraw(await connected.complete(rows.between(0, rows.length)));
        $scope.$evalAsync(() => collapseByFilter(connectedListEntries$.getValue()));
      }
      const attempt = makeRetries($injector, $scope);
      const collapseByFilterSoon = debounce(() => void attempt(completeAndCollapse), FILTER_DELAY_MS);
      onScopeEnd(
        $scope,
        CollectionService.onSelectedFilterChanged((filter) => filterTree$.setValue(filter?.buildFilterCriteria() ?? {})),
        filterTree$.onChange(collapseByFilterSoon),
        collapseByFilterSoon.cancel,
        followEntryCounts({
          baseFilterTree$: filterTree$,
          count: (filter) => TavrinStore.entries({ listId }).count({ filter }),
          page: CollectionService,
          delay: FILTER_DELAY_MS,
        }),
      );

      /* ------------------------------------------------------------------------ rows */

      const pool = makeRowPool($injector, $scope);
      const tree = makeEntryScroller($injector, pool, connected, attempt);
      const unconnectedScroller = makeEntryScroller($injector, pool, unconnected, attempt);
      const toInset = (depth: number) => `${depth * INSET_PER_LEVEL + (isOnMobile ? 0 : 30)}px`;
      const availableWidthForBadges$ = ObservableValue(0);
      const maxVisualDepth$ = computed(
        $scope,
        [availableWidthForBadges$],
        (width) => Math.max(1, Math.round((width - (isOnMobile ? 250 : 300)) / INSET_PER_LEVEL)),
        distinct,
      );
      const { dndListEntry$, dndTargetDepth$, ...dragAndDrop } = makeDragAndDrop({
        $injector,
        scope: $scope,
        pool,
        tree,
        unconnected: unconnectedScroller,
        selectedElement$,
        connectedListEntries$,
        mayDrag: mayUpdate$.getValue,
        isCollapsed,
        setCollapsed,
        move,
        toInset,
      });
      const { onShortcut, selectionFocus } = makeShortcuts({
        $injector,
        listId,
        tree,
        getSubentriesElement: selectedElement$.getValue,
        getAddEntryControl: () => $element.find('.tavrin-add-item-control .tavrin-ui-dynamic-input'),
        mayUpdate: mayUpdate$.getValue,
        move,
        changeDepth,
        setCollapsed,
      });

      const failure = makeLoadFailure($scope, $injector, connected.reload);
      function onLoadStateChanged(state: string) {
        if (state !== 'failed') failure.clear();
        if (state === 'begun' || state === 'loaded') {
          if (hasFilter() && state === 'loaded') collapseByFilter(connected.rows$.getValue());
          if (!tree.getApi()) onScopeEnd($scope, tree.mount($element.find('.tavrin-hierarchy-view__scroller')));
        } else if (state === 'failed') {
          failure.show({ message: $translate.instant('HIERARCHY_VIEW.LOAD_FAILED') });
        }
      }
      onScopeEnd(
        $scope,
        ObservableValue.stream([connectedListEntries$, unconnected.rows$, dndListEntry$], (rows, unconnectedRows, dragged) => {
          // During a drag the rows stay where they are. Only collapsing and expanding changes them.
          if (dragged) return;
          tree.show(rows);
          unconnectedScroller.show(unconnectedRows);
          CollectionService.setVisibleEntries(readEntries([unconnectedRows, rows]));
        }),
        collapsed$.onChange(dragAndDrop.refreshRows),
        connected.state$.onChange(onLoadStateChanged),
      );
      onScopeEnd($scope, followTree(TavrinStore, listId));
      void connected.reload();

      const rowContext: RowContext = {
        selectedElement$,
        collapsed$,
        filterTree$,
        maxVisualDepth$,
        dndListEntry$,
        dndTargetDepth$,
        findMatches,
        toInset,
      };
      expose($scope, {
        list,
        list$,
        listElements$,
        treeEntries$: connected.rows$,
        view,
        settings$,
        rowContext,
        isOnPhone: $injector.get('tavrinIsOnMobilePhone'),
        availableWidthForBadges$,
        mayCreate$,
        mayUpdate$,
        mayArchive$: followRight($scope, TavrinStore, list, 'deprecateListEntries'),
        dragAndDrop: dragAndDrop.config,
        onShortcut,
        selectionFocus,
        isEmpty$: computed($scope, [connected.state$, connected.rows$], (state, { length }) => state === 'loaded' && length === 0),
        numberOfValidBadgeElements$: computed(
          $scope,
          [listElements$],
          (listElements) => listElements.filter(({ elementcategory }) => ecMap[elementcategory]?.isStatic === false).length,
        ),
        useDialogForCreationOfEntriesInList$: computed($scope, [list$], (current) =>
          $injector.get('EntryService').useDialogForCreationOfEntriesInList({ list: current }),
        ),

        toggleEntryCollapsed: (entry: ListEntry) => setCollapsed(entry, !isCollapsed(entry)),
        openAllEntries: () => collapsedEntryUuids$.setValue([]),
        collapseAllEntries() {
          const entries = connectedListEntries$.getValue().toEntries();
          const parents = entries.filter((entry) => hasChildren(entry, selectedElement$.getValue()));
          collapsedEntryUuids$.setValue(parents.map(({ uuid }) => uuid));
        },
        connectListEntry: (entry: ListEntry) => move(entry, { beforeAnchorAllId: null, targetDepth: 0, connected: true }),
        disconnectListEntry: (entry: ListEntry) => move(entry, { beforeAnchorAllId: null, targetDepth: 0, connected: false }),
        deprecateListEntry: (entry: ListEntry) => TavrinStore.dispatch(entryModel(entry).deprecate()).catch(console.warn),
        increaseDepthOfConnectedListEntry: (entry: ListEntry) => changeDepth(entry, 1),
        decreaseDepthOfConnectedListEntry: (entry: ListEntry) => changeDepth(entry, -1),
        createListEntryPrototype,
        getAddEntryDialog: () =>
          $injector.get('EntryService').getCreateEntryDialogForList({
            list$,
            listElements$,
            entryPrototype: createListEntryPrototype({ text: '', indexInBuffer: 0 }),
          }),
        treeFieldChoice: makeTreeFieldChoice({
          $injector,
          scope: $scope,
          view,
          list$,
          listElements$,
          subentriesElement$: selectedElement$,
        }),
        unconnectedCount$: followUnconnectedCountOfTree({
          scope: $scope,
          TavrinStore,
          listId,
          listElements$,
          subentriesElement$: selectedElement$,
        }),
        getUnconnectedEntriesDialog: () =>
          makeUnconnectedEntriesDialog($injector, {
            list,
            query$,
            mayCreate$,
            mayUpdate$,
            entries: unconnected,
            scroller: unconnectedScroller,
            createListEntryPrototype: valuesOfText,
          }),
      });
    },
  ),
});
