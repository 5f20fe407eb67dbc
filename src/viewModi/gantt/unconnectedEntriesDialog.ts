import { debounce } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { ListEntriesDndConfig } from '../../entries/contracts';
import { inject } from '../../framework/injectables';
import type { ListEntry } from '../../shared/records';
import { findPlaceAmongOthers } from '../../shared/utils/entries/findPlaceAmongOthers';
import { distinct } from './ganttData';
import type { Gantt } from './timeline';

type Parameters = Pick<Gantt, '$injector' | 'list' | 'fields' | 'rows'> & { connectListEntry(entry: ListEntry): unknown };

const dropTargetClass = 'tavrin-gantt-view-unconnected-entries--drop-target';
const cardList = '.tavrin-gantt-view-unconnected-entries-scroller';
const timelineScroller = '.tavrin-gantt-view__scroller';

function markDropTarget(container?: Element) {
  for (const marked of document.querySelectorAll(`.${dropTargetClass}`)) marked.classList.remove(dropTargetClass);
  container?.classList.add(dropTargetClass);
}

const makeController = ({ $injector, list, fields, rows, connectListEntry }: Parameters) =>
  inject(['$element', '$scope', '$translate', 'TavrinStore'], ($element, $scope, $translate, TavrinStore) => {
    const model = TavrinStore.entries({ listId: list.id });
    const { currentUser$ } = $injector.get('AuthenticationService');
    const query$ = ObservableValue<string | null>('');
    const filteredTotal$ = ObservableValue(0);
    const state$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading');
    const filterTree$ = computed(
      $scope,
      [rows.selectedFilterTree$, query$, fields.subentriesElement$, fields.listElements$],
      (baseTree, query, tree, elements) => {
        const builder = fields.getFilterBuilder();
        const primary = elements.find(({ isPrimary }) => isPrimary);
        const terms = [
          ...(tree ? [builder.subentryTerm({ elementId: tree.id, connected: false })] : []),
          ...(query && primary ? [builder.term({ elementId: primary.id, value: query })] : []),
        ];
        return builder.filterTree({ terms, baseTree });
      },
      distinct,
    );

    /** Shared with the cards' scroller, which inserts and removes entries in place. */
    let listEntries: ListEntry[] = [];
    let latestRequest = 0;
    async function reload() {
      const request = ++latestRequest;
      const totals = await model
        .count({ filter: filterTree$.getValue() })
        .catch((error) => console.warn('The unconnected entries could not be counted.', error));
      if (request !== latestRequest) return;
      listEntries = [];
      filteredTotal$.setValue(totals ? totals.filteredTotal : 0);
      state$.setValue(totals ? 'loaded' : 'failed');
      $element.find(cardList).trigger($injector.get('TavrinScrollableBadgesInterface').events.rerender);
    }
    const reloadSoon = debounce(() => void reload(), 500);
    onScopeEnd(
      $scope,
      filterTree$.onChange(reloadSoon),
      reloadSoon.cancel,
      () => latestRequest++,
      () => markDropTarget(),
    );
    void reload();

    const dragAndDrop: ListEntriesDndConfig = {
      containerSelector: `${timelineScroller}, ${cardList} .virtual-scroller-canvas`,
      listEntryElementSelector: '[list-entry-uuid]',
      dragConfig: {
        direction: 'vertical',
        // The card belongs to the virtual scroller, which removes it when the store reports the change.
        copy: true,
        moves: (item: Element) => fields.canUpdateListEntries$.getValue() && $element[0].contains(item),
        accepts: (_item: Element, target: Element) => target.matches(timelineScroller),
      },
      onDragInstanceReady({ dragInstance }) {
        dragInstance.on('over', (_item: Element, container: Element) => markDropTarget(container));
        for (const name of ['out', 'dragend'] as const) dragInstance.on(name, () => markDropTarget());
      },
      drop({ listEntryIdentifier, listEntryElement }) {
        listEntryElement.remove();
        const entry = listEntries.find((candidate) => candidate?.uuid === listEntryIdentifier);
        if (entry) connectListEntry(entry);
      },
    };

    expose($scope, {
      list,
      query$,
      filteredTotal$,
      state$,
      reload,
      dragAndDrop,
      noEntriesText: $translate.instant('NO_ENTRIES', $injector.get('SharedAppLogic').getEntryInterpolateParamsForList(list)),
      searchPlaceholder$: computed($scope, [filteredTotal$], (count) =>
        $translate.instant('MINDMAP_VIEW.UNCONNECTED_ENTRIES.SEARCH_ENTRIES', { count }),
      ),
      tavrinScrollableBadgesChildConfig: { tavrinBadge$: ObservableValue({ list, maxListElements: 4, imagePosition: 'top' }) },
      getListEntries: () => listEntries,
      async loadListEntries({ skip = 0, limit = 30 }) {
        const target = listEntries;
        // The same order as that in which new entries are sorted in.
        const page = await model.load({
          skip,
          limit,
          filter: filterTree$.getValue(),
          orderBy: [{ column: 'sortOrder', direction: 'asc' }],
        });
        page.forEach((entry, index) => {
          target[skip + index] = entry;
        });
        return page;
      },
      isListEntryValid: (listEntry: ListEntry) =>
        listEntry.listId === list.id &&
        model.applyFilterSync({
          listEntries: [listEntry],
          filter: filterTree$.getValue(),
          listElements: fields.listElements$.getValue(),
          elementcategories: fields.elementcategories,
          currentUser: currentUser$.getValue(),
        }).length > 0,
      findIndexOfListEntry: (listEntry: ListEntry) =>
        findPlaceAmongOthers(listEntries, listEntry, ({ sortOrder }) => Number(sortOrder) > Number(listEntry.sortOrder)),
      onListEntriesTotalChanged: (amount: number) => filteredTotal$.setValue(filteredTotal$.getValue() + amount),
    });
  });

/** The entries outside the tree. Dragging one onto the timeline connects it. */
export const GanttViewUnconnectedEntriesDialog = (parameters: Parameters) =>
  parameters.$injector.get('TavrinUiDialogService').createDialog({
    templateUrl: '/lazy-modules/tavrin.viewModi.gantt/gantt-view-unconnected-entries-dialog',
    dialogClassNames: ['tavrin-ui-dialog--full-height', 'tavrin-gantt-view-unconnected-entries-dialog'],
    isForm: false,
    controller: makeController(parameters),
  });
