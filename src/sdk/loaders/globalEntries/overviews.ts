import type { List, ListElement, ListEntry, WorkspaceWithLists } from '../../../shared/records';
import { isLive, type ListData } from '../../../shared/utils/views/listData';
import type { LoaderTools } from '../../types';
import { makeLoaderRules } from '../loaderRules';

/** A list with the data that the statistics of the editions need. */
export interface HeldList extends ListData {
  list: List;
  listElements: ListElement[];
  liveEntries: ListEntry[];
}

/**
 * Reads the data for the home screens of the editions: lists from the offline store, as the user sees them. It never sends requests.
 * Wait for the workspaces first, then open the lists that are needed; after that, everything can be read synchronously.
 */
export function makeOverviewReader(tools: LoaderTools) {
  const { inMemoryDb, optimisticState } = tools;
  const rules = makeLoaderRules(tools);

  async function readWorkspaces(): Promise<WorkspaceWithLists[]> {
    await optimisticState.initialLoad;
    return rules.peek('WORKSPACES_WITH_LISTS') ?? [];
  }

  return {
    peek: rules.peek,
    isHeld: ({ id }: List) => inMemoryDb.isListAvailableOffline({ listId: id }),
    readWorkspaces,
    readLists: async () => (await readWorkspaces()).flatMap((workspace) => workspace.lists ?? []),

    /** Loads the lists from the store. Lists that are not available offline may have incomplete data or none. */
    async openLists(lists: List[], workspaces: WorkspaceWithLists[] = []): Promise<HeldList[]> {
      await optimisticState.ensureStatesAreLoaded({ listIds: lists.map(({ id }) => id), workspaceIds: workspaces.map(({ id }) => id) });
      const shared = {
        elementcategories: rules.peek('ELEMENTCATEGORIES') ?? [],
        currentUser: rules.peek('CURRENT_USER') ?? null,
        userTagAssignments: rules.peek('USER_TAG_ASSIGNMENTS'),
      };
      return lists.map((list): HeldList => {
        const listElementsByUuid: HeldList['listElementsByUuid'] = rules.peek('LIST_ELEMENTS', { listId: list.id }) ?? {};
        const listEntries: ListEntry[] = Object.values(rules.peek('LIST_ENTRIES', { listId: list.id }) ?? {});
        return {
          ...shared,
          list,
          listElementsByUuid,
          listElements: Object.values(listElementsByUuid),
          listEntries,
          liveEntries: listEntries.filter(isLive),
        };
      });
    },
  };
}

/** Runs the calls one after the other, even if one fails. */
export function inTurn<Params, Result>(compute: (params: Params) => Promise<Result>) {
  let last: Promise<unknown> = Promise.resolve();
  return (_identifiers: unknown, params: Params): Promise<Result> => {
    const result = last.then(() => compute(params));
    last = result.catch(() => {});
    return result;
  };
}

export const reportFailure = (error: unknown): never => {
  console.error(error);
  throw error;
};
