/*
 * Builds the dialog that shows the entries of one list as draggable cards for a calendar, in tabs
 * for undated, dated and all entries. The selected tab, the search text, the date element and the
 * page's own filter are merged into one filter tree, and the card list takes its filter from that
 * tree. Its cards, count and state then go to the template through the scope. Tab and date element
 * can be observables owned by the caller, so a change made outside the dialog takes effect here
 * too.
 */
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { followRight } from '../../../binding/followRight';
import { ObservableValue } from '../../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../../binding/screen';
import { type Injectables, inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { dateTimeFilterModi } from '../../../shared/constants/filters';
import type { ElementCategory, ListElement, ListEntry } from '../../../shared/records';
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import { makeFilterTreeBuilder } from '../../../shared/utils/filters/filterTrees';
import { isLaterInManualOrder, makeCardList } from '../../entriesPanel/cardList';
import { makePanelDragAndDrop } from './panelDragAndDrop';

type PanelParameters = Parameters<Injectables['CalendarViewEntriesDialog']>[0];

const reloadDelay = 100;
/**
 * Keyed by the ids of the dialog modes. The undefined of `all` is meaningful: it makes the filter
 * leave out the date term, so a new mode needs a key here even if it does not filter.
 */
const dateTypes = { undated: dateTimeFilterModi.EMPTY, dated: dateTimeFilterModi.FILLED, all: undefined };

/**
 * Created and updated times are fields of the entry itself, while other dates are looked up by
 * element. A category missing from the store's map arrives as undefined and ends in the same error
 * as an unsupported one.
 */
function readDate(entry: ListEntry, element: ListElement, category: ElementCategory | undefined) {
  if (category?.name === 'Date') return getEntryValue(entry, element, 'date');
  if (category?.name === 'Created_at') return entry.created_at;
  if (category?.name === 'Updated_at') return entry.updated_at;
  console.error('Passed unsupported listElement', element);
  throw new Error('Unsupported listElement');
}

/**
 * Lets callers pass a plain element, which then stays fixed for as long as the dialog is open. The
 * `in` test needs an object, so "no date element" has to come as an observable that holds
 * undefined.
 */
function toObservable(dateElement: PanelParameters['dateElement$']): ReadOnlyObservableValue<ListElement | undefined> {
  if ('getValue' in dateElement) return dateElement;
  console.warn('The dateElement$ should be an observable');
  return ObservableValue<ListElement | undefined>(dateElement);
}

const makeController = ({ list, dateElement$: givenDateElement, dialogMode$ }: PanelParameters) =>
  inject(
    ['$element', '$injector', '$scope', '$translate', 'CalendarViewUtils', 'CollectionService', 'EntryService', 'TavrinStore', 'appConfig'],
    ($element, $injector, $scope, $translate, CalendarViewUtils, CollectionService, EntryService, TavrinStore, appConfig) => {
      const listId = list.id;
      // Spreading turns a missing result into an empty object, so the translations below get their
      // parameters in either case.
      const entryWords = { ...appConfig.getInContext('getEntryInterpolateParamsForList')?.(list) };
      const dateElement$ = toObservable(givenDateElement);
      const dialogModes = CalendarViewUtils.getEntriesDialogModes();
      // An observable from the caller is used directly, so a tab chosen here is visible to the
      // caller and the other way round. Without one, the dialog starts with the undated entries.
      const selectedDialogMode$ = dialogMode$ ?? ObservableValue(dialogModes.UNDATED);
      const searchQuery$ = ObservableValue<string | null>(null);

      // Looks up the element at the time of the call, so the answer follows a switch to another
      // date element. Returns undefined if there is none.
      function getDate(entry: ListEntry) {
        const element = dateElement$.getValue();
        return element && readDate(entry, element, TavrinStore.getEcMap()[element.elementcategory]);
      }

      /* ------------------------------------------------------------------- filter */

      const getPageTree = () => CollectionService.getFilterFor({ listId })?.buildFilterCriteria() ?? {};
      // Holds a snapshot, because the filter service is not an observable. The subscription to
      // filter changes further down replaces it, and an empty object stands for a page without a
      // filter.
      const pageTree$ = ObservableValue(getPageTree());
      const builder = makeFilterTreeBuilder({
        listElements: CollectionService.getElements() ?? [],
        elementcategories: Object.values(TavrinStore.getEcMap()),
      });
      const combinedFilterTree$ = computed(
        $scope,
        [selectedDialogMode$, searchQuery$, dateElement$, pageTree$],
        (mode, query, dateElement, baseTree) => {
          const [text, dateType] = [query?.trim(), dateTypes[mode.id]];
          // A search of only spaces is trimmed to an empty text and adds no term. For example, "
          // plan " on the undated tab gives two terms, the text "plan" and an empty date, while
          // the tab for all entries gives just the text.
          const terms = [
            ...(text ? [builder.allElementsTerm({ text })] : []),
            ...(dateElement && dateType !== undefined ? [builder.dateTerm({ elementId: dateElement.id, dateType })] : []),
          ];
          return builder.filterTree({ terms, baseTree });
        },
        { distinctUntilChanged: true },
      );

      const cardList = makeCardList({
        $injector,
        scope: $scope,
        element: $element,
        list,
        getFilter: combinedFilterTree$.getValue,
        sources: [combinedFilterTree$, dateElement$],
        delay: reloadDelay,
        // The manual order, which `isBehind` also has to describe. Change both together, or loaded
        // and inserted cards would follow different orders.
        getLoadOptions: () => ({ orderBy: [{ column: 'sortOrder', direction: 'asc' }] }),
        // Judges a single entry by the tab alone, without the search text or the page filter. On
        // the undated tab, an entry with a date compares false with true and is no member. Without
        // a date element, each entry counts as undated.
        isMember(listEntry) {
          const { id } = selectedDialogMode$.getValue();
          return id === 'all' || (id === 'dated') === Boolean(getDate(listEntry));
        },
        isBehind: isLaterInManualOrder,
      });

      const { cards, count$, state$, reload } = cardList;

      const mayUpdate$ = followRight($scope, TavrinStore, list, 'updateListEntries');
      onScopeEnd(
        $scope,
        CollectionService.onSelectedFilterChanged(() => pageTree$.setValue(getPageTree())),
      );

      expose($scope, {
        list,
        tabs: [dialogModes.UNDATED, dialogModes.DATED, dialogModes.ALL],
        selectedDialogMode$,
        searchQuery$,
        count$,
        state$,
        reload,
        cards,
        badgeConfig: {
          tavrinBadge$: ObservableValue({
            list,
            maxListElements: 2,
            // Reads the current date element on each call. If there is none, the comparison is
            // with undefined and no element matches.
            splitElementsFilter: ({ listElement }: { listElement: ListElement }) => listElement.id === dateElement$.getValue()?.id,
          }),
        },
        listEntryDragAndDrop: $injector.get('tavrinIsOnMobile')
          ? null
          : makePanelDragAndDrop({
              $injector,
              element: $element[0],
              mayUpdate: mayUpdate$.getValue,
              findEntry: cardList.findRow,
              getDateElement: dateElement$.getValue,
            }),

        entryWords,
        searchPlaceholder$: computed($scope, [selectedDialogMode$, count$], ({ id }, amount) =>
          $translate.instant(amount ? `CALENDAR_VIEW.ENTRIES_PANEL.SEARCH_PLACEHOLDERS.${id.toUpperCase()}` : 'GLOBAL_SEARCH.SEARCH', {
            amount,
            entryName: $translate.instant('CALENDAR_VIEW.ENTRY_NAME', { ...entryWords, amount }),
          }),
        ),
        addEntryText: $translate.instant('LIST_ENTRIES.ADD_ENTRY', entryWords),
        // Chooses the dialog when it is opened, not when the panel is built. The general dialog is
        // fixed to this list and gets the date element through a getter; the result is undefined
        // if the app context does not offer that dialog.
        AddEntryDialog: () =>
          EntryService.useDialogForCreationOfEntriesInList({ list })
            ? EntryService.getCreateEntryDialogForList({ list })
            : appConfig.getInContext('GlobalAddEntryDialog')?.({
                showListSelection: false,
                selectedList: list,
                getDateElementForList: dateElement$.getValue,
              }),
      });
    },
  );

// Each call makes a new controller around its own parameters, so two dialogs share no state except
// the observables that their callers pass in.
lazyModule('tavrin.viewModi.calendarShared').factory(
  'CalendarViewEntriesDialog',
  inject(
    ['TavrinUiDialogService', 'utils'],
    (TavrinUiDialogService, utils) => (parameters) =>
      TavrinUiDialogService.createDialog({
        listId: parameters.list.id,
        title: utils.getListEntryNameForList({ list: parameters.list, plural: true }),
        templateUrl: '/lazy-modules/tavrin.viewModi.calendarShared/entries-dialog',
        dialogClassNames: ['tavrin-calendar-view-entries-dialog'],
        isForm: false,
        controller: makeController(parameters),
      }),
  ),
);
