/*
 * Builds the path from the notebook and page down to an entry and handles clicks on it. The items
 * are recomputed from the root uuid, the entries and two display options, and each carries a key.
 * A click uses that key to find the entry again and then hands it to the parent component or the
 * sidebar.
 */
import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListEntry, Uuid } from '../../shared/records';
import { shorten } from '../../shared/utils/text';

interface Bindings {
  rootEntryUuid$: Observable<Uuid | null>;
  includeRootEntry$?: Observable<boolean>;
  showListName$: Observable<boolean>;
  openListEntry(locals: { listEntry: ListEntry }): void;
}

interface OutlineBreadcrumbItem {
  key: string;
  text: string;
  href?: string;
}

/**
 * It has no href, and its key belongs to no entry, so a click on it does nothing here.
 */
const placeholder: OutlineBreadcrumbItem = { key: 'placeholder-for-omitted-parents', text: '...' };

/** Shows the ancestors of an entry, starting with its page. */
lazyModule('tavrin.viewModi.outline').component('tavrinOutlineBreadcrumb', {
  templateUrl: '/lazy-modules/tavrin.viewModi.outline/tavrin-outline-breadcrumb',
  controller: inject(
    [
      '$attrs',
      '$injector',
      '$scope',
      'OutlineRenderService',
      'QuilloryCurrentNotebookService',
      'QuilloryEntriesService',
      'tavgularComponentBindings',
    ],
    ($attrs, $injector, $scope, render, { list$, directionOfWriting$ }, entries, tavgularComponentBindings) => {
      const {
        rootEntryUuid$,
        includeRootEntry$ = ObservableValue(false),
        showListName$,
        openListEntry,
      } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        rootEntryUuid$: '$',
        includeRootEntry$: '?$',
        showListName$: '!$',
        openListEntry: '&',
      });

      // Reads the observables directly instead of taking arguments, so whatever it reads has to be
      // a source of breadcrumbItems$, or the path goes stale.
      function getItems(): OutlineBreadcrumbItem[] {
        const [root, list] = [entries.find(rootEntryUuid$.getValue()), list$.getValue()];
        const uuids = root ? [...entries.getParentUuids(root), ...(includeRootEntry$.getValue() ? [root.uuid] : [])] : [];
        const parents = entries
          .findAll(uuids)
          .map((entry) => ({ key: entry.uuid, text: shorten(render.getName(entry), 200), href: render.getHref(entry) }));
        // A copy, because unshift would otherwise add the list to parents, whose length decides
        // below.
        const items: OutlineBreadcrumbItem[] = [...parents];
        if (list && showListName$.getValue()) {
          const href = $injector.get('TavrinUrlService').getListHref({ listShortId: list.shortId, listName: list.name });
          items.unshift({ key: 'list', text: $injector.get('SharedAppLogic').getListName(list), href });
        }
        // The list name does not count towards the limit. With list L and parents A, B and C a
        // phone shows L, ... and C, while L, A and B stay complete.
        return $injector.get('tavrinIsOnMobilePhone') && parents.length > 2 ? [items[0], placeholder, items[items.length - 1]] : items;
      }

      expose($scope, {
        directionOfWriting$,
        breadcrumbItems$: computed(
          $scope,
          [list$, rootEntryUuid$, entries.connectedListEntries$, includeRootEntry$, showListName$],
          getItems,
          {
            distinctUntilChanged: true,
          },
        ),
        onClick({ key }: OutlineBreadcrumbItem, event: JQuery.ClickEvent) {
          const listEntry = entries.find(key);
          // Shift is exempt from the new tab test, because here it adds the entry to the sidebar.
          if (!listEntry || (!event.shiftKey && $injector.get('TavrinGlobalEventService').didUserIntentToOpenContentInANewTab(event)))
            return;
          event.preventDefault();
          event.stopPropagation();
          if (event.shiftKey) $injector.get('QuilloryDockedSidebarService').addEntryToSidebar(key);
          else openListEntry({ listEntry });
        },
      });
    },
  ),
});
