import { isEqual } from 'lodash-es';
import type { Uuid } from '../../../shared/records';
import { changeTree } from '../../runtime/state/workingCopy';
import type { ActionHandlers, ActionObject, Identifiers, InMemoryDb, ResourceUpdate, StateTree } from '../../types';
import { printable } from './secrets';

interface Dependencies {
  inMemoryDb: Pick<InMemoryDb, 'getData'>;
  getQueue(): readonly ActionObject[];
  getHandlers(actionName: string): { actionHandler: ActionHandlers[string] };
}

/** Whether two versions of an action have the same effect on the data. They may differ in counters and errors. */
const showsTheSame = (one: ActionObject, other: ActionObject | undefined) =>
  one === other || (one.uuid === other?.uuid && one.payload === other.payload && one.identifiers === other.identifiers);

/**
 * The data as the user sees it: the server's data with all queued changes applied. Keeps track of the resources that each change
 * affects.
 */
export function makeOptimisticData({ inMemoryDb, getQueue, getHandlers }: Dependencies) {
  let data: StateTree = inMemoryDb.getData();
  let updatesPerAction = new Map<Uuid, ResourceUpdate[]>();
  /** What the pages show of each queued change. It may no longer apply, for example after its list was archived. */
  const shownUpdates = new Map<Uuid, ResourceUpdate[]>();
  /** The inputs that `data` was computed from. Absent after an error. */
  let source: { tree: StateTree; queue: readonly ActionObject[] } | undefined;

  function apply(action: ActionObject, working: StateTree) {
    const { uuid, identifiers, payload } = action;
    const { actionHandler } = getHandlers(action.action);
    const updates: ResourceUpdate[] = [];
    updatesPerAction.set(uuid, updates);
    if (!actionHandler.isOptimisticUpdatePossible(working, identifiers, payload)) return;

    const { resource, publishType, optimistic } = actionHandler;
    if (resource !== 'LIST_ENTRIES') updates.push({ resource, identifiers, publishType });
    try {
      optimistic?.(working, identifiers, payload, (update) => updates.push(update), action);
    } catch (error) {
      // catch errors inside the step, so that its earlier changes are kept
      console.error('Optimistic update failed.', printable(action), error);
    }
    shownUpdates.set(uuid, updates);
  }

  return {
    getData: () => data,
    getUpdates: (uuid: Uuid): readonly ResourceUpdate[] => updatesPerAction.get(uuid) ?? [],
    getShownUpdates: (uuid: Uuid): readonly ResourceUpdate[] => shownUpdates.get(uuid) ?? [],

    isResourceAffectedByOptimisticUpdates({ resource, identifiers }: { resource: string; identifiers: Identifiers }): boolean {
      // The uuids come first, because they differ most: each saved entry is compared with all queued ones.
      const names = (update: ResourceUpdate) =>
        update.resource === resource && update.identifiers.uuid === identifiers.uuid && isEqual(update.identifiers, identifiers);
      const isAffected = (update: ResourceUpdate) =>
        names(update) ||
        (resource === 'LIST_ENTRY' &&
          update.identifiers.listId === identifiers.listId &&
          update.renumbered?.uuids.has(identifiers.uuid ?? ''));
      for (const updates of updatesPerAction.values()) if (updates.some(isAffected)) return true;
      return false;
    },

    /**
     * Applies the actions that were appended to the queue, or the whole queue if anything else has changed, in one step. `onApplied`
     * receives the state before the computations over whole lists.
     */
    update(onApplied?: (working: StateTree) => void) {
      const tree = inMemoryDb.getData();
      const queue = getQueue();
      const isAppended = source?.tree === tree && source.queue.every((action, index) => showsTheSame(action, queue[index]));
      if (!isAppended) {
        updatesPerAction = new Map();
        const queued = new Set(queue.map(({ uuid }) => uuid));
        for (const uuid of shownUpdates.keys()) if (!queued.has(uuid)) shownUpdates.delete(uuid);
      }
      const added = isAppended ? queue.slice(source?.queue.length) : queue;
      source = undefined;
      try {
        data = changeTree(isAppended ? data : tree, (working) => {
          for (const action of added) apply(action, working);
          onApplied?.(working);
        });
        source = { tree, queue };
      } catch (error) {
        console.error('updateOptimisticState failed.', error);
      }
    },
  };
}

export type OptimisticData = ReturnType<typeof makeOptimisticData>;
