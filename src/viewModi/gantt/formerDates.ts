/*
 * Reads the dates of the entries whose dependencies field is filled, page by page, and turns them
 * into an object from entry uuid to the values that would restore them. The availability check
 * comes first, so a list that is available offline causes no request.
 */
import { filterTermModi } from '../../shared/constants/filters';
import type { ListElement, ListEntry, OrderTerm, Uuid } from '../../shared/records';
import { getEntryValue, toEntryValues } from '../../shared/utils/entries/entryValue';
import type { GanttContext, GanttFields } from './ganttData';

const PAGE_SIZE = 500;
/**
 * Paging by skip needs a fixed order. Without one, an entry could appear on two pages or on none.
 */
const orderBy: OrderTerm[] = [{ column: 'id', direction: 'asc' }];

/** Returns the dates that "Adjust dates" may change, for its undo. Undefined if the SDK has stored the list, and so the dates. */
export async function loadFormerDates(
  { $injector, list }: Pick<GanttContext, '$injector' | 'list'>,
  { getFilterBuilder }: Pick<GanttFields, 'getFilterBuilder'>,
  dateElement: ListElement,
  dependenciesElement: ListElement,
): Promise<Record<Uuid, object> | undefined> {
  const TavrinStore = $injector.get('TavrinStore');
  if (await TavrinStore.isListAvailableOffline({ listId: list.id })) return undefined;
  const builder = getFilterBuilder();
  const filter = builder.filterTree({ terms: [builder.term({ elementId: dependenciesElement.id, modus: filterTermModi.FILLED })] });
  const entries: ListEntry[] = [];
  // Starting at the page size lets the first pass run. A shorter page ends the loop, so 1000
  // entries take three requests, the last of them empty.
  for (let loaded = PAGE_SIZE; loaded === PAGE_SIZE; ) {
    const page = await TavrinStore.entries({ listId: list.id }).load({ filter, orderBy, skip: entries.length, limit: PAGE_SIZE });
    entries.push(...page);
    loaded = page.length;
  }
  const toDates = (entry: ListEntry) => {
    const [date, endDate] = [getEntryValue(entry, dateElement, 'date'), getEntryValue(entry, dateElement, 'endDate')];
    // The end date is included only if the entry has one.
    return toEntryValues(dateElement, { date, ...(endDate && { endDate }) });
  };
  return Object.fromEntries(
    entries.filter((entry) => getEntryValue(entry, dateElement, 'date')).map((entry) => [entry.uuid, toDates(entry)]),
  );
}
