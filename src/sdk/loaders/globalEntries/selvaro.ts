/*
 * Counts, for each agency workspace, how often each value occurs in chosen fields of its
 * applications, jobs and candidates. Agencies and lists are found by their resource tags, and
 * their lists are opened together. Control then goes from agency to list to field to entry, and
 * each level returns pairs that become an object keyed by id. How the values of a field are read
 * depends on the category name of the field.
 */
import { keyBy } from 'lodash-es';
import type { ListElement, ListEntry } from '../../../shared/records';
import { getElementCategoryName } from '../../../shared/utils/elementCategoryName';
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import { findByResourceTag, keyByResourceTag } from '../../../shared/utils/entries/tasks';
import type { LoaderTools } from '../../types';
import { type HeldList, makeOverviewReader } from './overviews';

const appType = 'selvaro';
/** The lists of an agency, and the fields whose values are counted. */
const countedFields = {
  applications: ['applicationReasonsForRejection', 'applicationSource', 'applicationStages', 'applicationAssignments'],
  jobs: ['jobStages', 'jobLanguages', 'jobAssignments'],
  candidates: ['candidateSkills', 'candidateLanguages', 'candidatePreferredLocation'],
};

interface Value {
  id: number | string | null;
  name: string | null;
}
type Bucket = Value & { count: number };

type Reader = (entry: ListEntry, uuid: string) => Value[];
/**
 * The keys are the names that getElementCategoryName returns. A field of another kind has no
 * reader, and its `perValue` is empty.
 */
const readers: Record<string, Reader | undefined> = {
  Categories: (entry, uuid) => getEntryValue(entry, { uuid }, 'categories_sort') ?? [],
  Persons: (entry, uuid) =>
    (getEntryValue(entry, { uuid }, 'persons_sort') ?? []).map(({ id, displayname }) => ({ id, name: displayname })),
  // Gives exactly one value per entry. Entries without a text are counted as well, in a bucket
  // whose id and name are null.
  Textfield(entry, uuid) {
    const text = getEntryValue(entry, { uuid }, 'text') ?? null;
    return [{ id: text, name: text }];
  },
};

/** Counts the entries with each value. The keys are entered by users, and may be texts like "__proto__". */
function countValues(entries: readonly ListEntry[], { uuid }: ListElement, read: Reader | undefined): Record<string, Bucket> {
  // In a Map, a key such as "__proto__" is an ordinary key, whereas assigning it on a plain object
  // would set the prototype. Object.fromEntries then defines it as an own property, so the bucket
  // survives the conversion.
  const buckets = new Map<string, Bucket>();
  for (const entry of read ? entries : []) {
    // An entry counts once for each of its values. A candidate with three skills raises three
    // buckets, so the counts of a field may add up to more than the number of entries.
    for (const { id, name } of read?.(entry, uuid) ?? []) {
      const key = String(id);
      // The name comes from the first entry with this value. Later entries only raise the count.
      const bucket = buckets.get(key) ?? { id, name, count: 0 };
      buckets.set(key, bucket);
      bucket.count++;
    }
  }
  return Object.fromEntries(buckets);
}

function countList({ list, listElements, elementcategories, liveEntries }: HeldList, tags: string[]) {
  const elementsByTag = keyByResourceTag(listElements, { appType });
  const categoriesById = keyBy(elementcategories, 'id');
  const perElement = tags.flatMap((tag) => {
    const element: ListElement | undefined = elementsByTag[tag];
    // A field that the list doesn't have is left out, so a caller can tell it from a field without
    // values.
    if (!element) return [];
    const perValue = countValues(liveEntries, element, readers[getElementCategoryName(element, categoriesById)]);
    return [[element.id, { id: element.id, name: element.name, perValue }]];
  });
  return { id: list.id, shortId: list.shortId, name: list.name, count: liveEntries.length, perElement: Object.fromEntries(perElement) };
}

export default (tools: LoaderTools) => {
  const { readWorkspaces, openLists } = makeOverviewReader(tools);

  return {
    /** Returns the number of applications, jobs and candidates of each agency by their values. Missing lists are left out. */
    async loadAggregationsForSelvaroDashboard() {
      const agencies = (await readWorkspaces()).filter((workspace) => findByResourceTag([workspace], { appType, tag: 'agency' }));
      const held = await openLists(
        agencies.flatMap((workspace) => workspace.lists ?? []),
        agencies,
      );
      const heldByListId = keyBy(held, 'list.id');

      const perAgency = agencies.map(({ id, lists }) => {
        const perList = Object.entries(countedFields).flatMap(([tag, fields]) => {
          const list = findByResourceTag(lists, { appType, tag });
          // The result is keyed by list id and not by tag, so callers need the id of the list to
          // find its figures.
          return list ? [[list.id, countList(heldByListId[list.id], fields)]] : [];
        });
        return [id, { perList: Object.fromEntries(perList) }];
      });
      return Object.fromEntries(perAgency);
    },
  };
};
