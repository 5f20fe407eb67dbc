/*
 * Turns a filter tree into one line of translated text. The returned function first loads the
 * users that the terms mention, then walks the tree: `describeNode` joins the parts of a group,
 * and `describeTerm` puts together the element's name, the modus and the value. The helpers return
 * an empty string where they have nothing to add, and `join` drops it. The result comes as a
 * promise even when no users need loading.
 */
import { keyBy } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { startOfTheWeekValues } from '../../shared/constants/formats';
import { CODES, type FilterNode, type FilterTerm, type ListElement, type PredefinedCategory, type User } from '../../shared/records';
import { buildDateRange } from '../../shared/utils/dates/dateRanges';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getAllFilterTerms, isFilterEmpty } from '../../shared/utils/filters/filterTrees';
import type { VirtualCategory, VirtualElement } from '../contracts';

const { CUSTOM } = CODES.dateTimeFilterModi;
/**
 * Zero counts as set, so a bound of 0 is not lost as it would be in a test for truthiness.
 */
const isSet = (bound: unknown) => bound !== null && bound !== undefined && bound !== '';
/**
 * Absent parts leave no stray separators: `join(['', 'a', null, 'b'], ', ')` gives `a, b`.
 */
const join = (parts: readonly (string | null | undefined)[], separator: string) => parts.filter(Boolean).join(separator);

lazyModule('tavrin.dialogs').factory(
  'stringifyFilterTree',
  inject(
    [
      '$injector',
      '$q',
      '$translate',
      'AuthenticationService',
      'ListFilterOperators',
      'ListFilterTermModus',
      'SharedAppLogic',
      'TavrinStore',
      'VirtualElementsService',
    ],
    (
      $injector,
      $q,
      $translate,
      AuthenticationService,
      ListFilterOperators,
      ListFilterTermModus,
      SharedAppLogic,
      TavrinStore,
      VirtualElementsService,
    ) => {
      const text = (id: string, values?: object) => $translate.instant(id, values);

      // Resolves the bounds of a custom date term with the user's time zone and start of the week,
      // then formats them in the user's date format. The text is empty if the resulting range has
      // no start.
      function describeDates({ dateFrom, dateTo }: FilterTerm): string {
        const { dateFormat, startOfTheWeek } = AuthenticationService.getUserSettings();
        const range = buildDateRange({
          dateFilterType: CUSTOM,
          dateFrom: dateFrom ?? undefined,
          dateTo: dateTo ?? undefined,
          timezone: AuthenticationService.getTimezone(),
          startOfTheWeek: Object.values(startOfTheWeekValues).find(({ id }) => id === startOfTheWeek),
        });
        if (!range?.from) return '';
        // A range without an end, or with an end at the same moment as its start, is shown as a
        // single date.
        const isOneInstant = !range.to || range.to.isSame(range.from);
        return join([range.from.format(dateFormat), isOneInstant ? '' : range.to?.format(dateFormat)], ' - ');
      }

      function describeLevels({ lower, upper, connected }: FilterTerm): string {
        // Levels are stored from 0 but shown from 1: `lower` 0 and `upper` 2 give `1 - 3`, and a
        // single bound of 2 gives `3`.
        const bounds = [lower, upper].filter(isSet).map((bound) => String(Number(bound) + 1));
        const level = bounds.length > 0 ? text('CONTROLS.HIERARCHY.FILTER_LEVEL', { level: bounds.join(' - ') }) : '';
        // `connected` has three states. Testing for a boolean keeps false, which has its own text,
        // apart from not set.
        const connection = typeof connected === 'boolean' && text(connected ? 'CONNECTED_ENTRIES' : 'UNCONNECTED_ENTRIES');
        return join([level, connection || ''], ', ');
      }

      // Describes what a term compares with, depending on the category of its element. A term with
      // the modus EMPTY compares with nothing, so values that are still stored in it are not
      // shown.
      function describeValue(
        term: FilterTerm,
        element: ListElement | VirtualElement,
        categoryName: string,
        users: Record<number, User>,
      ): string {
        if (term.modus === CODES.filterTermModi.EMPTY) return '';
        switch (categoryName) {
          case 'Textfield':
          case 'Files':
            return `"${term.text ?? ''}"`;
          case 'Link':
            return `"${term.link ?? ''}"`;
          case 'Checkbox':
            return text(term.checked === 'selected' ? 'CONTROLS.CHECKBOX.FILTER_CHECKED' : 'CONTROLS.CHECKBOX.FILTER_UNCHECKED');
          case 'Categories': {
            // Virtual elements identify their categories by `key`, others by `id`. A stored
            // category that no longer matches is left out of the text, whereas an unknown person
            // below gets a substitute name.
            const options = keyBy(
              element.elementData?.predefinedCategories as (PredefinedCategory | VirtualCategory)[],
              VirtualElementsService.isVirtualElement(element) ? 'key' : 'id',
            );
            return join(
              (term.filterCategories ?? []).map((key) => options[key]?.name),
              ', ',
            );
          }
          case 'Number':
            // The shared `join` would drop a numeric 0, so the bounds are joined directly: 0 and 5
            // give `0 - 5`.
            return [term.numberFrom, term.numberTo].filter(isSet).join(' - ');
          case 'Date':
            // Other date types are put into words by `describeModus`, which in turn stays silent
            // for custom ranges. Changing one side alone would describe a term twice or not at
            // all.
            if (term.dateType !== CUSTOM) return '';
            return term.negated ? text('FILTERS.NOT_DATE', { name: describeDates(term) }) : describeDates(term);
          case 'Subentries':
            return describeLevels(term);
          case 'Persons':
            return (term.filterPersons ?? []).map((id) => users[id]?.fullname ?? text('UNKNOWN_USER')).join(', ');
          case 'References':
          case 'Dependencies':
            return text('ENTRIES_COUNT', {
              count: term.filterReferences?.length ?? 0,
              ...SharedAppLogic.getEntryInterpolateParamsForList(),
            });
          default:
            return '';
        }
      }

      // Puts the comparison of a term into words. Without `categoryName`, as for an unknown
      // element, the special cases are passed over and the general modus is used. A modus that is
      // not recognized adds no text.
      function describeModus({ modus, negated, dateType }: FilterTerm, categoryName?: string): string {
        if (categoryName === 'Subentries') return '';
        if (categoryName === 'Date') {
          if (dateType === CUSTOM) return '';
          const option = $injector
            .get('getDateFilterOptions')()
            .find((candidate) => candidate.dateType === dateType);
          if (option && negated) return text('FILTERS.NOT_DATE', { name: option.name });
          return option?.name ?? 'Unknown Date Filter Mode';
        }
        const known = ListFilterTermModus.deserializeFromJSON({ modusAsJSON: modus });
        return known ? text(negated ? known.negatedTranslateId : known.translateId) : '';
      }

      return ({ filterTree, elements, list }) => {
        if (isFilterEmpty(filterTree)) {
          return $q.resolve(text('ALL_ENTRIES', SharedAppLogic.getEntryInterpolateParamsForList(list)));
        }
        const elementsByKey = keyBy(elements, (element) => (VirtualElementsService.isVirtualElement(element) ? element.key : element.id));
        // Each person is listed once, however many terms mention them, so that one request serves
        // the whole tree.
        const userIds = [...new Set(getAllFilterTerms(filterTree).flatMap(({ filterPersons }) => filterPersons ?? []))];

        return (userIds.length > 0 ? TavrinStore.users().loadByIds(userIds) : $q.resolve<User[]>([])).then((found) => {
          const users = keyBy(found, 'id');

          function describeTerm(term: FilterTerm): string {
            // The cast is only for the compiler: a numeric id finds its entry because object keys
            // are strings, both here and in `keyBy`.
            const element = elementsByKey[(term.elementKey ?? term.elementId) as string];
            if (!element) return join([text('LIST_ADD_ONS.ICAL_LINK.UNKNOWN_ELEMENT'), describeModus(term)], ' ');
            const categoryName = getElementCategoryName(element, TavrinStore.getEcMap());
            return join([element.name, describeModus(term, categoryName), describeValue(term, element, categoryName, users)], ' ');
          }

          /** Describes the terms of a node before its child node, regardless of their order in the record. */
          function describeNode(node: FilterNode, operator: keyof typeof ListFilterOperators): string {
            // The operator is the key under which the node sits in its parent, and the root counts
            // as AND. With the words `and` and `or`, root terms a and b beside an `OR` node with c
            // and d give `a and b and c or d`.
            const separator = ` ${text(ListFilterOperators[operator].translateId)} `;
            const nested: string[] = [];
            for (const [key, value] of Object.entries(node)) {
              // An empty or null group yields an empty string, which `join` drops. An unknown key
              // is logged and skipped, so the rest of the tree is still described.
              if (key === 'AND' || key === 'OR') nested.push(describeNode(value ?? {}, key));
              else if (key !== 'TERMS') console.error('Unsupported filter tree key: ', key);
            }
            return join([...(node.TERMS ?? []).map(describeTerm), ...nested], separator);
          }
          return describeNode(filterTree as FilterNode, 'AND');
        });
      };
    },
  ),
);
