import { keyBy, mapKeys } from 'lodash-es';
import { ELEMENT_CATEGORIES, type ListElement, type ListEntry } from '../../../shared/records';
import { categoryOf, makeEntry, makeUuid, oneElementOfEachType } from '../../../shared/testing/listFixture';
import type { ResourceChange, StateTree } from '../../types';

/** Returns the uuid of the entry with this id. */
export const uuidOf = (id: number) => makeUuid(1000 + id);
const nameOfUuid = (uuid: string) => Number(uuid.slice(-12)) - 1000;

/** Returns an entry with short keys such as "Textfield_text", as `makeEntry` takes them, and without timestamps. */
export const brief = (entry: object): Record<string, any> => {
  const short = mapKeys(entry, (_value, key) => {
    const [uuid, ...suffix] = key.split('_');
    const category = uuid.length === 36 && ELEMENT_CATEGORIES.find(({ id }) => makeUuid(id) === uuid);
    return category ? [category.name, ...suffix].join('_') : key;
  });
  delete short.updated_at;
  return short;
};

const tagged = (tag: string) => ({ resourceTags: [{ appType: 'fendra', tag }] });

/** Turns a list into a task list: its record, and the field "Categories" with 1 for open and 2 for done tasks. */
export const taskList = {
  changes: tagged('tasks'),
  elements: oneElementOfEachType.map((element) =>
    element.name === 'Categories'
      ? ({
          ...element,
          ...tagged('stage'),
          elementData: {
            predefinedCategories: [
              { id: 1, name: 'Open', ...tagged('todo') },
              { id: 2, name: 'Done', ...tagged('done') },
            ],
          },
        } as ListElement)
      : element,
  ),
};

interface TestList {
  id?: number;
  entries?: ListEntry[];
  elements?: ListElement[];
  /** Changes to the list's record. */
  changes?: object;
  isOffline?: boolean;
}

/** Builds the SDK's state for the given lists. Each has one field of each type unless others are given. */
export function holdLists(...lists: TestList[]): Partial<StateTree> {
  const each = <Value>(make: (list: Required<TestList>) => Value) =>
    Object.fromEntries(
      lists.map((list) => {
        const complete = { id: 1, entries: [], elements: oneElementOfEachType, changes: {}, isOffline: true, ...list };
        return [complete.id, make(complete)];
      }),
    );
  return {
    elementcategories: [...ELEMENT_CATEGORIES],
    currentUser: { id: 7, username: 'ada', displayname: 'Ada', settings: {} } as any,
    users: [{ id: 7, username: 'ada', displayname: 'Ada' } as any],
    workspacesWithLists: [
      {
        id: 1,
        shortId: 'space1',
        name: 'Space',
        lists: Object.values(each(({ id, changes }) => ({ id, workspaceId: 1, shortId: `list${id}`, name: `List ${id}`, ...changes }))),
      } as any,
    ],
    elementsPerList: each(({ elements }) => keyBy(elements, 'uuid')),
    entriesPerList: each(({ entries }) => keyBy(entries, 'uuid')),
    listSynchronizations: each(({ id, isOffline }) => ({ listId: id, wasSynchronizedAtLeastOnce: isOffline })),
  };
}

/** Returns the entries of a list by id, each with the given short keys. */
export const entriesIn = (tree: Partial<StateTree>, keys: string[], listId = 1) =>
  Object.fromEntries(
    Object.values(tree.entriesPerList?.[listId] ?? {}).map((entry) => {
      const short = brief(entry);
      return [nameOfUuid(entry.uuid), keys.length === 1 ? short[keys[0]] : keys.map((key) => short[key])];
    }),
  );

/** Formats the events sent to the pages: "changed 1,2" for entries of a list, other resources by their names. */
export const formatEvents = (events: ResourceChange[]): string[] =>
  events.map(({ resource, changes = {} }) => {
    const kinds = Object.entries(changes).filter(([kind, records]) => kind !== 'user' && records);
    const texts = kinds.map(([kind, records]) =>
      records === true ? kind : `${kind} ${[records].flat().map(({ uuid }: any) => nameOfUuid(uuid))}`,
    );
    return resource === 'LIST_ENTRIES' ? texts.join() : `${resource} ${texts}`;
  });

/** Creates a tree of entries from a text such as "1(2,3(4)),5", with the keys of the Subentries field as the server computes them. */
export function makeTree(text: string, values: Record<number, object> = {}): ListEntry[] {
  const entries: ListEntry[] = [];
  let rest = text;
  const readLevel = (parents: number[], path: string): number[] => {
    const ids: number[] = [];
    for (;;) {
      const [number] = /^\d+/.exec(rest) as RegExpExecArray;
      rest = rest.slice(number.length);
      const id = Number(number);
      ids.push(id);
      const ownPath = `${path}${String(ids.length).padStart(6, '0')}`;
      const position = entries.length;
      entries.push(null as never);
      let children: number[] = [];
      if (rest.startsWith('(')) {
        rest = rest.slice(1);
        children = readLevel([...parents, id], `${ownPath}.`);
        rest = rest.slice(1);
      }
      entries[position] = makeEntry(id, {
        Subentries_references: children.map(uuidOf),
        Subentries_references_sort: children.map((child) => ({ id: child, uuid: uuidOf(child) })),
        Subentries_parents: parents.map(uuidOf),
        Subentries_path: ownPath,
        Subentries_connected: true,
        Subentries_sortOrder: parents.length ? null : ids.length,
        ...values[id],
      });
      if (!rest.startsWith(',')) return ids;
      rest = rest.slice(1);
    }
  };
  readLevel([], '');
  return entries;
}

const childrenKey = `${makeUuid(categoryOf('Subentries').id)}_references`;
const pathKey = `${makeUuid(categoryOf('Subentries').id)}_path`;

/** Formats the tree according to the paths, like the input of `makeTree`. Fails if paths and lists of children disagree. */
export function drawTree(tree: Partial<StateTree>, listId = 1): string {
  const live: any[] = Object.values(tree.entriesPerList?.[listId] ?? {}).filter((entry) => !entry.deprecated_at);
  const below = (path: string): string =>
    live
      .filter((entry) => entry[pathKey]?.startsWith(path) && !entry[pathKey].slice(path.length).includes('.'))
      .sort((one, other) => (one[pathKey] < other[pathKey] ? -1 : 1))
      .map((entry) => {
        const inside = below(`${entry[pathKey]}.`);
        const named = (entry[childrenKey] ?? []).filter((uuid: string) => live.some((child) => child.uuid === uuid)).map(nameOfUuid);
        const drawn = inside.replace(/\([^()]*(\([^()]*\)[^()]*)*\)/g, '');
        if (drawn !== named.join()) throw new Error(`${nameOfUuid(entry.uuid)} names ${named}, but the paths say ${drawn}.`);
        return `${nameOfUuid(entry.uuid)}${inside && `(${inside})`}`;
      })
      .join();
  return below('');
}
