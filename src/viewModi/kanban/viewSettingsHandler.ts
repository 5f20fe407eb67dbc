/*
 * Turns choices made in the dialogs into changes of the view settings and saves them. Data flows
 * in a circle: a change is written to the view, comes back through settings$, and from there
 * updates the sorting field, the direction and the badge configuration. Only the sorting direction
 * is also held here, since the settings have no place for it while no field is selected.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { ElementCategory, List, ListElement } from '../../shared/records';
import type { ViewModel } from '../../workspaces/contracts';
import { findByShortId } from './boardSettings';
import type { KanbanViewSettings, ViewSettingsHandler } from './contracts';

interface Sources {
  scope: angular.IScope;
  view: ViewModel;
  settings$: ReadOnlyObservableValue<KanbanViewSettings>;
  list$: ReadOnlyObservableValue<List>;
  listElements$: ReadOnlyObservableValue<ListElement[]>;
  categories: Readonly<Record<number, ElementCategory>>;
}

/** Changes the settings of the board, and passes the relevant ones on to the cards. */
export function makeViewSettingsHandler({ scope, view, settings$, list$, listElements$, categories }: Sources): ViewSettingsHandler {
  // Uses the first criterion that names a field; a missing or empty orderBy gives undefined.
  const findCriterion = ({ orderBy }: KanbanViewSettings) => orderBy?.find(({ elementShortId }) => elementShortId);
  const sortingListElement$ = computed(
    scope,
    [settings$, listElements$],
    (settings, listElements) => findByShortId(listElements, findCriterion(settings)?.elementShortId) ?? null,
  );
  /** Kept while no field to order by is selected, and applied to the next one. */
  const sortingDirection$ = ObservableValue<'ASC' | 'DESC'>('ASC');
  onScopeEnd(
    scope,
    settings$.stream((settings) => {
      // Without a criterion the direction stays as it was. Case does not matter, so 'desc' becomes
      // 'DESC', and a missing or other value becomes 'ASC'.
      const criterion = findCriterion(settings);
      if (criterion) sortingDirection$.setValue(criterion.direction?.toUpperCase() === 'DESC' ? 'DESC' : 'ASC');
    }),
  );

  function save(changes: KanbanViewSettings) {
    view.extendSettings<KanbanViewSettings>(changes);
    return view.save();
  }
  // Replaces the whole order with one criterion, or clears it for null.
  const saveOrder = (element: ListElement | null) =>
    save({ orderBy: element ? [{ elementShortId: element.shortId, direction: sortingDirection$.getValue() }] : null });

  return {
    sortingListElement$,
    sortingDirection$,
    badgeConfig$: computed(scope, [settings$, list$], ({ sortByX, sortByY, maxNumberOfElementsInBadge, badgeImagePosition }, list) => ({
      list,
      // The fields of the columns and sections are left out, since the position of a card already
      // shows them.
      splitElementsFilter: ({ shortId, elementcategory }: ListElement) =>
        shortId !== sortByX && shortId !== sortByY && !categories[elementcategory]?.isStatic,
      maxListElements: maxNumberOfElementsInBadge ?? 'MAX',
      imagePosition: badgeImagePosition ?? 'right',
    })),

    // An empty choice is stored as null. One field cannot serve both axes: with sortByX 'a' and
    // sortByY 'b', choosing 'b' for x saves 'b' and null, while choosing 'a' for y changes
    // nothing.
    selectKanbanListElement(given, axis) {
      const shortId = given || null;
      const { sortByX, sortByY } = settings$.getValue();
      if (axis === 'x') return save({ sortByX: shortId, ...(sortByY === shortId && { sortByY: null }) });
      return save(shortId === sortByX ? {} : { sortByY: shortId });
    },
    selectKanbanSortingListElement: saveOrder,
    // The direction is set first because saveOrder reads it. Without a sorting field nothing is
    // saved.
    selectSortingDirection(direction) {
      sortingDirection$.setValue(direction);
      return sortingListElement$.getValue() && saveOrder(sortingListElement$.getValue());
    },
    selectAggregationListElement: (aggregateBy) => save({ aggregateBy: aggregateBy || null }),
  };
}
