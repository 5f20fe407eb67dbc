/*
 * Turns the entries of a list into the groups of a wiki, and narrows these groups for filters and
 * long navigations. groupEntries picks the strategy by the category of the field: a tree, shared
 * IDs, or the first character of the title. Its groups can go through filterGroups, whose counts
 * isFilteredOut and countGroups rely on. The link functions work on the navigation form of the
 * groups and count a heading as one link. The functions return new groups and leave the given ones
 * unchanged.
 */
import { sortBy, sumBy } from 'lodash-es';
import type { ListElement, ListEntry } from '../../shared/records';
import { sortListEntries } from '../../shared/utils/entries/sorting';
import type { FilterCounts, GroupingParameters, WikiGroup, WikiLinkGroup } from './contracts';

interface GroupingTexts {
  getDisplayString(listEntry: ListEntry): string;
  noCategory: string;
  unassigned: string;
}

/**
 * Values are stored flat on the entry under the uuid of the field and a suffix, such as "f_path".
 * Null becomes undefined, so that callers can use default values.
 */
const read = <Value>(entry: ListEntry, { uuid }: ListElement, suffix: string): Value | undefined =>
  (entry[`${uuid}_${suffix}`] as Value | null) ?? undefined;

/** Returns the parents or children of the entry, in their order. Leaves out entries that are not loaded. */
export const findRelatives = (entry: ListEntry, element: ListElement, key: 'parents' | 'references', byUuid: Map<string, ListEntry>) =>
  (read<string[]>(entry, element, key) ?? []).flatMap((uuid) => byUuid.get(uuid) ?? []);

export const keyByUuid = (entries: readonly ListEntry[]) => new Map(entries.map((entry) => [entry.uuid, entry]));

function groupAsHierarchy(
  { listEntries, listElement, rootEntries, sortingHandler }: GroupingParameters,
  texts: GroupingTexts,
): WikiGroup[] {
  // Built from all given entries, not just the roots, so children are found even if rootEntries
  // leaves them out.
  const byUuid = keyByUuid(listEntries);
  // The path "1.2" has the depth 1. An entry without a path counts as depth 0, because splitting
  // an empty string gives one part.
  const depthOf = (entry: ListEntry) => (read<string>(entry, listElement, 'path') ?? '').split('.').length - 1;
  const roots = sortListEntries(rootEntries ?? listEntries, sortingHandler);
  // The top level is relative to the given roots: with the paths "1.1" and "1.1.1", only the first
  // becomes a group. Without roots this is infinity, and the result is empty.
  const lowestDepth = roots.reduce((lowest, entry) => Math.min(lowest, depthOf(entry)), Number.POSITIVE_INFINITY);
  return roots
    .filter((entry) => depthOf(entry) === lowestDepth)
    .map((listEntry) => ({
      id: listEntry.uuid,
      groupName: texts.getDisplayString(listEntry),
      listEntry,
      children: sortBy(findRelatives(listEntry, listElement, 'references', byUuid), [
        (child) => read(child, listElement, 'path'),
        (child) => Number(read(child, listElement, 'sortOrder')),
      ]),
    }));
}

function groupByKey(entries: ListEntry[], getKey: (entry: ListEntry) => string) {
  const groups = new Map<string, ListEntry[]>();
  for (const entry of entries) {
    const key = getKey(entry);
    // push returns the new length, which is at least 1, so a new group is only made if there is
    // none for the key.
    if (!groups.get(key)?.push(entry)) groups.set(key, [entry]);
  }
  return [...groups];
}

/** Groups with a single ID come first, ascending. The others follow in the order of their first entries. */
function groupByIds(entries: ListEntry[], element: ListElement, suffix: string) {
  const idsOf = (entry: ListEntry) => read<number[]>(entry, element, suffix) ?? [];
  // The order of the IDs matters: "5,3" and "3,5" are different groups. Groups are never empty, so
  // the first child can supply the IDs for all.
  const groups = groupByKey(entries, (entry) => idsOf(entry).join()).map(([key, children]) => ({ key, children, ids: idsOf(children[0]) }));
  return sortBy(groups, ({ ids }) => (ids.length === 1 ? ids[0] : Number.POSITIVE_INFINITY));
}

function groupByCategories(entries: ListEntry[], element: ListElement, texts: GroupingTexts): WikiGroup[] {
  const groups = groupByIds(entries, element, 'categories').map(({ key, ids, children }): WikiGroup => {
    // The -1 puts these entries before groups whose sort order is zero or more.
    if (ids.length === 0) return { id: 'no_categories', groupName: texts.noCategory, sortOrder: -1, children };
    const categories = ids.map((id) => element.elementData?.predefinedCategories?.find((category) => category.id === id));
    // Several categories add up, so the sort orders 1 and 2 give 3. If none of the IDs is known,
    // the order is undefined, which sortBy places last.
    return {
      id: `categories_${key}`,
      groupName: categories.map((category) => category?.name ?? '').join(', '),
      sortOrder: categories.some(Boolean) ? sumBy(categories, (category) => Number(category?.sortOrder ?? 0)) : undefined,
      children,
    };
  });
  // The sort is stable, so groups with equal sums keep the order from groupByIds.
  return sortBy(groups, 'sortOrder');
}

function groupByPersons(entries: ListEntry[], element: ListElement, texts: GroupingTexts): WikiGroup[] {
  return groupByIds(entries, element, 'persons').map(({ key, ids, children }) => {
    // Unlike entries without a category, these are not moved to the front. They stay behind the
    // groups of single persons.
    if (ids.length === 0) return { id: 'person_-1', groupName: texts.unassigned, children };
    const users = read<{ id: number; displayname: string }[]>(children[0], element, 'persons_sort') ?? [];
    return {
      id: `person_${key}`,
      groupName: ids.map((id) => users.find((user) => user.id === id)?.displayname ?? '').join(', '),
      children,
    };
  });
}

function groupByInitial(entries: ListEntry[], texts: GroupingTexts): WikiGroup[] {
  const groups = groupByKey(entries, (entry) => {
    // Destructuring reads a whole code point, so an emoji is not cut in half. An empty title gives
    // an empty initial.
    const [initial = ''] = texts.getDisplayString(entry);
    return initial;
  });
  // The key keeps its case, so "Ant" and "apple" end up in two groups that are both headed "A",
  // with the upper-case one first.
  return sortBy(
    groups.map(([id, children]) => ({ id, groupName: id.toUpperCase(), children })),
    'id',
  );
}

export function groupEntries(parameters: GroupingParameters, categoryName: string, texts: GroupingTexts): WikiGroup[] {
  if (categoryName === 'Subentries') return groupAsHierarchy(parameters, texts);
  const { listElement, listEntries, sortingHandler } = parameters;
  // Sorted before grouping, because the groups take over the order of the entries for their
  // children.
  const entries = sortListEntries(listEntries, sortingHandler);
  if (categoryName === 'Categories') return groupByCategories(entries, listElement, texts);
  if (categoryName === 'Persons') return groupByPersons(entries, listElement, texts);
  if (categoryName === 'Textfield') return groupByInitial(entries, texts);
  console.warn(`Grouping by ${categoryName} is not yet supported.`);
  return [{ id: 'ungrouped', groupName: '', children: entries }];
}

/** In a hierarchy, includes all descendants in tree order, because a match can be at any depth. */
export function findCandidates({ listEntry, children }: WikiGroup, element: ListElement, byUuid: Map<string, ListEntry>): ListEntry[] {
  if (!listEntry) return children;
  const found = new Map<string, ListEntry>();
  const add = (entries: readonly ListEntry[]) => {
    for (const entry of entries) {
      // Skipping known entries and the group's own entry ends the recursion when references form a
      // loop.
      if (found.has(entry.uuid) || entry.uuid === listEntry.uuid) continue;
      // Must happen before the descent, both to stop loops and to put an entry ahead of its
      // descendants.
      found.set(entry.uuid, entry);
      add(findRelatives(entry, element, 'references', byUuid));
    }
  };
  add(children);
  return [...found.values()];
}

export function filterGroups(
  groups: WikiGroup[],
  matches: (entry: ListEntry) => boolean,
  getCandidates: (group: WikiGroup) => ListEntry[] = ({ children }) => children,
): WikiGroup[] {
  // The total comes from the candidates, so the groups passed in should still have their
  // unfiltered children.
  return groups.map((group) => {
    const candidates = getCandidates(group);
    const children = candidates.filter(matches);
    const filterCounts = { total: candidates.length, filtered: children.length };
    return { ...group, children, filterCounts, ...(group.listEntry && { matchesFilter: matches(group.listEntry) }) };
  });
}

/** Returns the first links up to the limit, and all links up to the current page. */
export function limitLinks(groups: readonly WikiLinkGroup[], limit: number, currentUuid?: string | null): WikiLinkGroup[] {
  // A heading without a link still takes a place here, so that positions agree with the count of
  // one per heading.
  const uuids = groups.flatMap(({ link, children }) => [link?.uuid, ...children.map(({ uuid }) => uuid)]);
  const shown: WikiLinkGroup[] = [];
  // An unknown page has the index -1, which adds up to 0 and leaves the limit as it is.
  let room = Math.max(limit, currentUuid ? uuids.indexOf(currentUuid) + 1 : 0);
  for (const group of groups) {
    if (room <= 0) break;
    // With room for 2, a group of three children is cut to its heading and the first child. A
    // group that fits is passed on as the same object.
    shown.push(group.children.length < room ? group : { ...group, children: group.children.slice(0, room - 1) });
    // Subtracts the full size even for a cut group, which leaves no room and ends the loop.
    room -= 1 + group.children.length;
  }
  return shown;
}

export const countLinks = (groups: readonly WikiLinkGroup[]) => sumBy(groups, ({ children }) => 1 + children.length);

/**
 * Without a filter there are no counts, so an empty group is still shown.
 */
export const isFilteredOut = ({ children, filterCounts, matchesFilter }: WikiGroup) =>
  children.length === 0 && !!filterCounts && !matchesFilter;

export const countGroups = (groups: readonly WikiGroup[]): FilterCounts => ({
  total: groups.length,
  filtered: groups.filter((group) => !isFilteredOut(group)).length,
});
