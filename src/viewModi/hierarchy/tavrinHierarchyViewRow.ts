/*
 * Keeps one row of the hierarchy view in step with its entry. The controller reads the entry from
 * its scope and the shared state from `rowContext`, derives depth, toggle state and filter match,
 * and streams them into CSS variables, classes and ARIA attributes until the scope ends. Some of
 * these observables also go to the scope through `expose`, together with `act` for the buttons.
 */
import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FilterTree, ListElement, ListEntry, Uuid } from '../../shared/records';
import { depthOf, hasChildren, isConnected } from '../entryData/tree';

/** The properties of the view that its rows use. */
export interface RowContext {
  selectedElement$: Observable<ListElement>;
  collapsed$: Observable<ReadonlySet<Uuid>>;
  filterTree$: Observable<FilterTree>;
  maxVisualDepth$: Observable<number>;
  dndListEntry$: Observable<ListEntry | null>;
  dndTargetDepth$: Observable<number | null>;
  findMatches(listEntries: readonly ListEntry[]): readonly ListEntry[];
  toInset(depth: number): string;
}

type RowScope = angular.IScope & { listEntry$: Observable<ListEntry>; rowContext: RowContext };

/**
 * Passes a value on only when it differs from the last one, so collapsing some other entry does
 * not touch this row's DOM.
 */
const distinct = { distinctUntilChanged: true };

/** Shows an entry's card, indented by its depth, with its toggle and its actions. The parent element is the tree item. */
lazyModule('tavrin.viewModi.hierarchy').directive(
  'tavrinHierarchyViewRow',
  inject([], () => ({
    restrict: 'A',
    templateUrl: '/lazy-modules/tavrin.viewModi.hierarchy/hierarchy-view-row',
    controller: inject(['$element', '$scope'], ($element, $scope) => {
      const { listEntry$, rowContext } = $scope as RowScope;
      const { selectedElement$, collapsed$, filterTree$, maxVisualDepth$, dndListEntry$, dndTargetDepth$ } = rowContext;
      const depth$ = computed($scope, [listEntry$, selectedElement$], depthOf, distinct);
      const isConnected$ = computed($scope, [listEntry$, selectedElement$], isConnected, distinct);
      /** Null if the entry has no toggle. */
      const isOpen$ = computed(
        $scope,
        [listEntry$, selectedElement$, collapsed$],
        (entry, field, collapsed) => (isConnected(entry, field) && hasChildren(entry, field) ? !collapsed.has(entry.uuid) : null),
        distinct,
      );
      // The dragged entry takes the depth of its drop target, without the limit. Other rows are
      // capped: with a maximum of 5, depth 7 is drawn as 5 and depth 2 as 2.
      const shownDepth$ = computed(
        $scope,
        [depth$, maxVisualDepth$, dndListEntry$, dndTargetDepth$],
        (depth, maxDepth, dragged, targetDepth) =>
          dragged?.uuid === listEntry$.getValue().uuid && targetDepth !== null ? targetDepth : Math.min(depth, maxDepth),
        distinct,
      );
      // `filterTree$` is a source only so that a new filter triggers the check. Its value is not
      // passed on to `findMatches`.
      const matchesFilter$ = computed($scope, [listEntry$, filterTree$], (entry) => rowContext.findMatches([entry]).length > 0, distinct);

      $element.addClass('tavrin-hierarchy-view-row');
      onScopeEnd(
        $scope,
        shownDepth$.stream((depth) => {
          $element[0].style.setProperty('--inset', rowContext.toInset(depth));
          $element[0].style.setProperty('--depth', String(depth));
        }),
        depth$.stream((depth) => {
          // Uses the real depth, not the capped one. ARIA levels start at 1, so depth 7 becomes
          // level 8.
          $element.toggleClass('tavrin-hierarchy-view-row--top-level', depth === 0);
          $element.parent().attr('aria-level', depth + 1);
        }),
        isOpen$.stream((isOpen) => $element.parent().attr('aria-expanded', isOpen === null ? null : String(isOpen))),
        matchesFilter$.stream((matches) => $element.toggleClass('tavrin-hierarchy-view-row--does-not-match-filter', !matches)),
      );

      expose($scope, {
        depthOfListEntry$: depth$,
        isConnected$,
        isOpen$,
        /** Runs a button's action. The buttons are inside the card, which is a link. */
        act(event: Event, action: (entry: ListEntry) => void) {
          // Stops the event before the action runs, so that the click neither follows the link nor
          // reaches handlers further up.
          event.preventDefault();
          event.stopPropagation();
          action(listEntry$.getValue());
        },
      });
    }),
  })),
);
