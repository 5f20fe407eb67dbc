import { uniqBy } from 'lodash-es';
import type { Injector } from '../../framework/injectables';
import type { List, ListElement, ListEntry, PredefinedCategory, ReferencedEntry, User } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { findMeant, findMeantPerson, type Meant } from '../../shared/utils/findMeant';
import { splitNames } from '../../shared/utils/splitNames';
import { wait } from '../../shared/utils/wait';
import { findMeantEntry, makeEntrySearch } from '../references/entrySearch';
import { dependsOn } from '../references/links';

/** A person, an entry or a label. */
export type Named = User | ReferencedEntry | PredefinedCategory;

interface Cell {
  listElement: ListElement;
  listEntry: ListEntry;
}

/** What a text with names means. `missing` are the names that were not found, or of which several are meant. */
export interface FoundNames {
  found: Named[];
  missing: string[];
}

/** The time in milliseconds for which an answer is used again. */
const lifetime = 10_000;
/** Without a connection, a request may never end. The cell then keeps the text. */
const patience = 20_000;

export const nameOf = (named: Named): string =>
  ('displayname' in named ? named.displayname : 'name' in named ? named.name : (named as ReferencedEntry).displayString) ?? '';

/** Whether another name replaces the former one. */
export function isForOneName({ elementData: { multiple } }: ListElement, part: 'categories' | 'persons' | 'references') {
  return part === 'persons' ? multiple !== true : multiple === false;
}

/** Returns the list in which a field of references searches. Undefined if that list is archived, or not accessible. */
export function findSearchedList($injector: Injector, { elementData: { allowSearch, childList } }: ListElement) {
  if (!allowSearch || !childList || 'ACCESS_DENIED' in childList) return undefined;
  const list: Partial<List> = $injector.get('WorkspacesAndListsLiveCache').allListsById$.getValue()[childList.id] ?? childList;
  return list.deprecated_at ? undefined : childList;
}

/** Finds out who or what is meant by names in cells. The same can be chosen as in the dialogs of these fields. */
export function makeNameSearch($injector: Injector) {
  const TavrinStore = $injector.get('TavrinStore');

  /** Requests that run or have just been answered. A column of names asks only once for the members, and for the same entry. */
  const answers = new Map<string, { at: number; items: Promise<readonly Named[]> }>();
  const request = (search: () => PromiseLike<readonly Named[]>) =>
    Promise.race([search(), wait(patience).then(() => Promise.reject(new Error('The search takes too long.')))]);

  /** An earlier answer is only used if it contains the name, which may have been added since. */
  async function ask(key: string, search: () => PromiseLike<readonly Named[]>, find: (items: readonly Named[]) => Meant<Named>) {
    const start = performance.now();
    for (const [other, { at }] of answers) if (at < start - lifetime) answers.delete(other);
    const earlier = await answers.get(key)?.items.catch(() => undefined);
    const meant = earlier && find(earlier);
    if (meant?.taken) return meant;
    let latest = answers.get(key);
    if (!latest || latest.at < start) {
      latest = { at: performance.now(), items: request(search) };
      answers.set(key, latest);
    }
    return find(await latest.items);
  }

  function findPerson({ listElement, listEntry }: Cell, text: string) {
    const { listId } = listElement;
    const load = async () => (await TavrinStore.listUsers({ listId }).search({ query: '', limit: Number.MAX_SAFE_INTEGER })).users;
    const present = getEntryValue(listEntry, listElement, 'persons_sort') ?? [];
    return ask(`members of ${listId}`, load, (found) => {
      const people = uniqBy([...(found as User[]), ...present], 'id');
      // a number or a mistyped name may also be a part of somebody's mail address
      return text.includes('@') ? findMeantPerson(people, text) : findMeant(people, text, ({ displayname }) => displayname);
    });
  }

  function findLabel({ listElement, listEntry }: Cell, text: string): Meant<Named> {
    const present = getEntryValue(listEntry, listElement, 'categories') ?? [];
    const labels = listElement.elementData.predefinedCategories ?? [];
    const available = labels.filter(({ id, deprecated_at }) => !deprecated_at || (id !== undefined && present.includes(id)));
    return findMeant(available, text, ({ name }) => name);
  }

  async function findEntry({ listElement, listEntry }: Cell, text: string, list: Pick<List, 'id'> | undefined): Promise<Meant<Named>> {
    const present = getEntryValue(listEntry, listElement, 'references_sort') ?? [];
    if (!list) return findMeantEntry(present, [], text);
    const search = makeEntrySearch($injector, { list, loadElements: async () => [] });
    return ask(
      `${list.id}: ${text}`,
      () => search(text),
      (entries) => findMeantEntry(entries as ReferencedEntry[], present, text),
    );
  }

  /** An entry cannot depend on itself, nor on one that depends on it. */
  async function findRequired(cell: Cell, text: string): Promise<Meant<Named>> {
    const { listId, uuid } = cell.listEntry;
    const meant = await findEntry(cell, text, { id: listId });
    const taken = meant.taken as ReferencedEntry | undefined;
    const load = (uuids: string[]) => TavrinStore.entries({ listId }).loadViaUUID({ uuids });
    return taken && (await dependsOn(taken.uuid, uuid, cell.listElement, load)) ? { isNew: false } : meant;
  }

  async function find(cell: Cell, text: string): Promise<Meant<Named>> {
    switch (getElementCategoryName(cell.listElement, TavrinStore.getEcMap())) {
      case 'Persons':
        return findPerson(cell, text);
      case 'Categories':
        return findLabel(cell, text);
      case 'Dependencies':
        return findRequired(cell, text);
      default:
        return findEntry(cell, text, findSearchedList($injector, cell.listElement));
    }
  }

  /** Reads the text as one name, and splits it if there is none. A name is also missing if its search fails. */
  return async function findNames(cell: Cell, text: string, isForOne: boolean): Promise<FoundNames> {
    const findOrMiss = (name: string) =>
      find(cell, name).catch((error): Meant<Named> => {
        console.info('A name could not be looked up.', error);
        return { isNew: false };
      });
    const { taken, isNew } = await findOrMiss(text);
    if (taken) return { found: [taken], missing: [] };
    const result: FoundNames = { found: [], missing: [] };
    const names = splitNames(text, () => isForOne || !isNew);
    if (names[0] === text.trim()) return { found: [], missing: names };
    for (const name of names) {
      const named = (await findOrMiss(name)).taken;
      if (named) result.found.push(named);
      else result.missing.push(name);
    }
    return result;
  };
}
