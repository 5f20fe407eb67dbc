/*
 * Finds the ids of people who are assigned to entries without being members, and loads their
 * names. Each list with a matching person field becomes a source with its own filter. All sources
 * are then queried in one request, and the ids are collected from the returned columns.
 */
import { uniq } from 'lodash-es';
import type { VirtualElement } from '../../collection/contracts';
import type { Injector } from '../../framework/injectables';
import { filterTermModi } from '../../shared/constants/filters';
import type { EntrySource, List, User } from '../../shared/records';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { makeFilterTreeBuilder } from '../../shared/utils/filters/filterTrees';
import { loadNamedUsers, type NamedUser } from '../userViewShared/namedUsers';
import type { UserViewFrame } from '../userViewShared/userViewFrame';

const { CONTAINS, EMPTY, EQUALS } = filterTermModi;

interface Options {
  lists: readonly List[];
  /** The field by which the board is grouped. */
  persons: VirtualElement;
  members: readonly User[];
}

/** Loads the people who have left, but still have open tasks that are in no member's column. */
export async function loadFormerMembers($injector: Injector, frame: UserViewFrame, options: Options): Promise<NamedUser[]> {
  const { elementcategories } = frame;
  const TavrinStore = $injector.get('TavrinStore');
  const memberIds = options.members.map(({ id }) => id);

  // Returns an empty array for a list without a matching field, which flat() removes from the
  // sources later.
  async function findSource(list: List): Promise<(EntrySource & { valueKeys: string[] }) | []> {
    // users who may only add entries to a list cannot load its fields
    const listElements = await TavrinStore.elements({ listId: list.id })
      .load()
      .catch(() => []);
    const field = frame.findListElement(options.persons, { list, listElements });
    if (!field) return [];
    const { filterTree, term } = makeFilterTreeBuilder({ listElements, elementcategories });
    // The field must be filled and must not contain a member. An entry shared by a member and a
    // former member is left out, because it can be reached in the member's column.
    const terms = [
      term({ elementId: field.id, modus: EMPTY, negated: true, value: [] }),
      term({ elementId: field.id, modus: CONTAINS, negated: true, value: memberIds }),
    ];
    const taskData = $injector.get('utils').getTaskData({ list, listElements, elementcategories });
    // A list without a done value gets no such term, so all its entries count as open.
    if (taskData?.done) terms.push(term({ elementId: taskData.listElement.id, modus: EQUALS, negated: true, value: [taskData.done.id] }));
    return { listId: list.id, filter: filterTree({ terms }), valueKeys: [entryValueKey(field, 'persons')] };
  }

  const sources = (await Promise.all(options.lists.map(findSource))).flat();
  if (sources.length === 0) return [];
  const { columns: found } = await TavrinStore.globalEntries().loadColumns({ sources, skip: 0, limit: 10_000 });
  const keys = sources.flatMap(({ valueKeys }) => valueKeys);
  // Field keys differ between lists, so a key may be missing from a result. Each entry holds an
  // array of ids, which the last flat() opens: [1, 2] and [2] become 1, 2, 2, and uniq keeps 1, 2.
  const ids = found.flatMap(({ columns }) => keys.flatMap((key) => (columns[key] ?? []) as number[][])).flat();
  return loadNamedUsers($injector, uniq(ids));
}
