import { compact, debounce } from 'lodash-es';
import type { ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import type { ListElement, ListEntry } from '../../shared/records';
import { findPlaceAmongOthers } from '../../shared/utils/entries/findPlaceAmongOthers';
import { makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import { pathOf } from '../hierarchy/tree';
import type { MapState } from './mapState';
import { toNode } from './mapTree';
import type { TreeActions } from './treeActions';
import { makeUnconnectedEntriesDrag } from './unconnectedEntriesDrag';

const SEARCH_DELAY_MS = 500;

interface Options {
  $injector: Injector;
  map: MapState;
  canvas: JQLite;
  attach: TreeActions['attach'];
  /** Gets the rows that have been loaded. */
  listEntries$: Observable<ListEntry[]>;
}

const makeController = ({ $injector, map, canvas, attach, listEntries$ }: Options) =>
  inject(['$dialog', '$element', '$scope', '$translate', 'TavrinStore'], ($dialog, $element, $scope, $translate, TavrinStore) => {
    const { list$, listElements$, subentriesElement$ } = map;
    const list = list$.getValue();
    const model = TavrinStore.entries({ listId: list.id });
    const { currentUser } = $injector.get('AuthenticationService');
    const EntryService = $injector.get('EntryService');
    const ecMap = TavrinStore.getEcMap();
    const getFilterContext = () => ({ listElements: listElements$.getValue(), elementcategories: Object.values(ecMap) });
    const query$ = ObservableValue<string | null>('');
    const filteredTotal$ = ObservableValue(0);
    const state$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading');

    function buildFilter() {
      const builder = makeFilterTreeBuilder(getFilterContext());
      const [value, primary] = [query$.getValue(), listElements$.getValue().find(({ isPrimary }) => isPrimary)];
      const unconnected = builder.subentryTerm({ elementId: subentriesElement$.getValue().id, connected: false });
      return builder.filterTree({ terms: [unconnected, ...(value && primary ? [builder.term({ elementId: primary.id, value })] : [])] });
    }

    let filter = buildFilter();
    /** Shared with the cards' scroller, which inserts and removes entries in place. Rows that are not loaded are holes. */
    let rows: ListEntry[] = [];
    let latestRequest = 0;
    const publishRows = () => $scope.$applyAsync(() => listEntries$.setValue(compact(rows)));

    async function reload() {
      const request = ++latestRequest;
      const nextFilter = buildFilter();
      state$.setValue('loading');
      const totals = await model
        .count({ filter: nextFilter })
        .catch((error) => console.warn('The unconnected entries could not be counted.', error));
      if (request !== latestRequest) return;
      [filter, rows] = [nextFilter, []];
      filteredTotal$.setValue(totals ? totals.filteredTotal : 0);
      state$.setValue(totals ? 'loaded' : 'failed');
      publishRows();
      $element.find('tavrin-scrollable-badges').trigger($injector.get('TavrinScrollableBadgesInterface').events.rerender);
    }
    const reloadSoon = debounce(() => void reload(), SEARCH_DELAY_MS);
    onScopeEnd($scope, ObservableValue.onChange([query$, subentriesElement$], reloadSoon), reloadSoon.cancel, () => latestRequest++);
    void reload();

    /** One change renumbers many paths. The scroller inserts a row while the other rows still have their former ones. */
    let justChanged = new Map<string, ListEntry>();
    onScopeEnd(
      $scope,
      model.subscribe(({ changed }) => {
        justChanged = new Map(changed?.map((entry) => [entry.uuid, entry]));
      }),
    );

    const entryWords = $injector.get('SharedAppLogic').getEntryInterpolateParamsForList(list);
    expose($scope, {
      list,
      query$,
      state$,
      filteredTotal$,
      reload,
      // the page's round button opens the form of a list whose entries come through one
      mayCreate$: computed(
        $scope,
        [map.mayCreate$, list$],
        (mayCreate, current) => mayCreate && !EntryService.useDialogForCreationOfEntriesInList({ list: current }),
      ),
      mayDrag$: computed($scope, [map.mayUpdate$, map.mayArrange$], map.mayDrag),
      emptyText$: computed($scope, [state$, filteredTotal$], (state, total) =>
        state === 'loaded' && total === 0
          ? $translate.instant(query$.getValue() ? 'GLOBAL_SEARCH.NO_RESULTS' : 'NO_ENTRIES', entryWords)
          : null,
      ),
      dndConfig: makeUnconnectedEntriesDrag({
        $injector,
        scope: $scope,
        dialog: { element: $element, close: () => $dialog.submit() },
        canvas,
        mayDrag: map.mayDrag,
        drop(uuid, parentUuid) {
          const entry = rows.find((row) => row?.uuid === uuid);
          if (entry)
            void attach(toNode(entry, subentriesElement$.getValue()), parentUuid ? map.tree$.getValue().get(parentUuid) : undefined);
        },
      }),
      tavrinScrollableBadgesChildConfig: {
        tavrinBadge$: ObservableValue({
          list,
          maxListElements: 2,
          imagePosition: 'left',
          oneLine: true,
          splitElementsFilter: ({ listElement }: { listElement: ListElement }) => !ecMap[listElement.elementcategory]?.isStatic,
        }),
      },
      getListEntries: () => rows,
      async loadListEntries({ skip = 0, limit = 30 }) {
        const target = rows;
        const page = await model.load({
          skip,
          limit,
          filter,
          orderBy: [{ elementId: subentriesElement$.getValue().id, direction: 'asc' }],
        });
        page.forEach((entry, index) => {
          target[skip + index] = entry;
        });
        publishRows();
        return page;
      },
      isListEntryValid: (listEntry: ListEntry) =>
        listEntry.listId === list.id &&
        model.applyFilterSync({ listEntries: [listEntry], filter, currentUser, ...getFilterContext() }).length > 0,
      findIndexOfListEntry(listEntry: ListEntry) {
        const pathOfRow = (row: ListEntry) => pathOf(justChanged.get(row.uuid) ?? row, subentriesElement$.getValue()) ?? '';
        return findPlaceAmongOthers(rows, listEntry, (row) => pathOfRow(row) > pathOfRow(listEntry));
      },
      onListEntriesTotalChanged(amount: number) {
        filteredTotal$.setValue(filteredTotal$.getValue() + amount);
        publishRows();
      },
      createListEntryPrototype: ({ text }: { text: string }) =>
        $injector
          .get('CollectionService')
          .getListEntryUpdateOrCreateParams({ text, list: list$.getValue(), listElements: listElements$.getValue() }),
    });
  });

/** The entries outside the map, to be searched and dragged onto it. */
export const MindmapViewV2UnconnectedEntriesDialog = (options: Options) =>
  options.$injector.get('TavrinUiDialogService').createDialog({
    templateUrl: '/lazy-modules/tavrin.viewModi.mindmap-v2/mindmap-view-unconnected-entries-dialog',
    dialogClassNames: ['tavrin-ui-dialog--full-height', 'tavrin-mindmap-view-unconnected-entries-dialog-v2'],
    windowClassNames: ['tavrin-mindmap-view-unconnected-entries-dialog-window-v2'],
    isForm: false,
    controller: makeController(options),
  });
