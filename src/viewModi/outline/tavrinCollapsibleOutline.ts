/*
 * Wires up an outline editor that starts at a given entry and can move its root to another one
 * through the breadcrumb. The uuids of the root and of the suggested reference are resolved
 * against the loaded entries, and the heading, highlights and button states are computed from the
 * results. The template reads those observables and calls back to change the root, open the
 * details or turn the suggested mention into a reference.
 */
import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { followToday } from '../../binding/dates/today';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListEntry, Uuid } from '../../shared/records';

interface Bindings {
  initialRootEntryUuid: Uuid;
  removeListEntry?(locals: { listEntry: ListEntry }): void;
  /** The entry that the first root mentions without a reference. */
  suggestedReference$?: Observable<Uuid | null>;
  startCollapsed$?: Observable<boolean>;
  showFakeRowIfEmpty?: boolean;
  highlightMultiple$?: Observable<string[] | null>;
}

/** An editor with its own root, for a reference below a page or for an entry in the side panel. */
lazyModule('tavrin.viewModi.outline').component('tavrinCollapsibleOutline', {
  templateUrl: '/lazy-modules/tavrin.viewModi.outline/tavrin-collapsible-outline',
  controller: inject(
    ['$attrs', '$filter', '$injector', '$scope', '$translate', 'QuilloryEntriesService', 'TavrinUrlService', 'tavgularComponentBindings'],
    ($attrs, $filter, $injector, $scope, $translate, entries, TavrinUrlService, tavgularComponentBindings) => {
      const bound = tavgularComponentBindings<Bindings>($scope, $attrs, {
        initialRootEntryUuid: '*',
        removeListEntry: '?&',
        suggestedReference$: '?$',
        startCollapsed$: '?!$',
        showFakeRowIfEmpty: '?*',
        highlightMultiple$: '?$',
      });
      // The constant null observables let the computed values below name these sources without
      // checking whether they were bound.
      const {
        initialRootEntryUuid,
        removeListEntry,
        suggestedReference$ = ObservableValue(null),
        highlightMultiple$ = ObservableValue(null),
      } = bound;
      const { connectedListEntries$ } = entries;
      const { permissions$ } = $injector.get('QuilloryCurrentNotebookService');
      // Changes with clicks in the breadcrumb, while initialRootEntryUuid keeps the first root for
      // addSuggestedReference.
      const rootEntryUuid$ = ObservableValue(initialRootEntryUuid);
      const collapsedEntryUuids$ = ObservableValue<Uuid[]>([]);
      const rootEntry$ = computed($scope, [rootEntryUuid$, connectedListEntries$], entries.find);
      const suggested$ = computed($scope, [suggestedReference$, connectedListEntries$], entries.find);
      // Each value replaces the whole list: true leaves just the current root collapsed, false
      // leaves nothing collapsed, whatever was in the list before.
      if (bound.startCollapsed$) {
        onScopeEnd(
          $scope,
          bound.startCollapsed$.stream((isCollapsed) => collapsedEntryUuids$.setValue(isCollapsed ? [rootEntryUuid$.getValue()] : [])),
        );
      }

      expose($scope, {
        rootEntryUuid$,
        rootEntry$,
        collapsedEntryUuids$,
        removeListEntry,
        showFakeRowIfEmpty: bound.showFakeRowIfEmpty,
        highlightMultiple$: computed(
          $scope,
          [highlightMultiple$, suggested$],
          (terms, suggested) => [...(terms ?? []), ...(suggested ? [entries.getText(suggested)] : [])],
          { distinctUntilChanged: true },
        ),
        headerTextForPage$: computed($scope, [rootEntry$, followToday($scope)], (root) => {
          // Blocks and roots that are not found get no heading. Today is a source so that a
          // relative date is worded anew when the day changes.
          if (!root || !entries.isListEntryAPage(root)) return '';
          const relative_date = $filter<(timestamp: string) => string>('dateLocaleHumanized')(root.created_at);
          return $translate.instant('PAGE_CREATED_AT_AND_BY', { relative_date, name: root.created_by_displayname ?? '' });
        }),
        canConnect$: computed(
          $scope,
          [suggested$, permissions$],
          (suggested, { notesList }) => Boolean(suggested) && notesList.updateListEntries,
        ),
        isDetailsViewOpen$: computed(
          $scope,
          [rootEntry$, TavrinUrlService.state$],
          (root, { name, params }) =>
            name === TavrinUrlService.getEntryStateName() &&
            [String(root?.id), root?.shortId, root?.uuid].includes(String(params.entryAllId)),
        ),
        onBreadcrumbEntryClicked: ({ uuid }: ListEntry) => rootEntryUuid$.setValue(uuid),
        openDetailsView: $injector.get('QuilloryPageService').openPage,
        // The mention stands in the first root, so that one is changed even if the breadcrumb has
        // moved the editor to another entry. Both entries are looked up at the time of the call,
        // and nothing happens if either is gone.
        async addSuggestedReference() {
          const [listEntry, listEntryToReference] = [entries.find(initialRootEntryUuid), suggested$.getValue()];
          if (listEntry && listEntryToReference) {
            await $injector.get('OutlineService').replaceDisplayStringWithReference({ listEntry, listEntryToReference });
          }
        },
      });
    },
  ),
});
