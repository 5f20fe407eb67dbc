/*
 * Changes the state tree and writes the same change to the offline store. Each write waits until
 * the state is ready and then goes through the read tracker with the records it targets. Single
 * and multiple updates meet in `changeAndStore`, which changes the tree first, announces this,
 * hands the save to the write queue and takes the step back if the save fails. `confirmEntries`
 * and `renumberEntries` bypass it and change timestamps in place where they can.
 */
import { compact, pick } from 'lodash-es';
import { TavrinErrorCodes } from '../../../shared/errorCodes';
import type { ListEntry } from '../../../shared/records';
import { flag, validateParameters } from '../../../shared/utils/validateParameters';
import { isOutdated, keepNewer } from '../../isOutdated';
import type { HeldKind, Identifiers, InMemoryDb, ResourceHandler, StateTree, StorageHandler, UpdateOptions } from '../../types';
import type { ReadTracker } from './readTracker';
import type { StateTools } from './stateTools';

/** These kinds are stored even for lists that are not available offline. */
const ALWAYS_STORED = ['LAST_USED_VIEW_UUID_PER_LIST', 'USER_TAG_ASSIGNMENTS'];

interface Change {
  kind: HeldKind;
  identifiers: Identifiers;
  apply(data: StateTree): void;
  save(): Promise<unknown>;
}

/** Writes to the tree and to the offline store. */
export function makeUpdates({
  resourceHandlers,
  storageHandlers,
  tavrinIndexedDB: store,
  history,
  reads,
  writes,
  isListAvailableOffline,
  whenReady,
  triggerChange,
}: StateTools): Pick<InMemoryDb, 'update' | 'modify' | 'updateMultiple' | 'updateMultipleOf' | 'confirmEntries' | 'renumberEntries'> {
  const getData = history.getTree;
  const { LIST_ENTRY } = resourceHandlers;
  const handlerOf = (kind: HeldKind): ResourceHandler => resourceHandlers[kind];
  const storageOf = (kind: HeldKind) => storageHandlers[kind] as StorageHandler;

  const writeWhenReady: ReadTracker['write'] = async (targets, write) => {
    await whenReady();
    return reads.write(targets, write);
  };

  // Without a list, as for `CURRENT_USER` with `{}`, a resource is stored. An entry of list 8 is
  // stored only if that list is available offline or `forcePersist` is set. An unsupported store
  // or a missing storage handler rules it out in any case.
  const isStored = (kind: HeldKind, identifiers: Identifiers | undefined, forcePersist = false): boolean =>
    store.isSupported !== false &&
    Boolean(storageHandlers[kind]) &&
    (forcePersist || identifiers?.listId == null || ALWAYS_STORED.includes(kind) || isListAvailableOffline({ listId: identifiers.listId }));

  /** Changes the tree immediately. If the store then rejects the change, only this one is reverted. */
  async function changeAndStore({ kind, identifiers, apply, save }: Change, options: UpdateOptions) {
    const { forcePersist, triggerChange: isAnnounced = true, evenIfNotStored, onHeld } = options;
    // Leaves before the tree is touched, so there is nothing to take back.
    if (forcePersist && store.isSupported === false) return store.rejectWithIndexedDBNotSupportedError();
    const isPersisted = isStored(kind, identifiers, forcePersist);
    // A step that will be saved stays open until `settle` or `takeBack` below. One that stays in
    // memory needs neither.
    const step = history.change(apply, { isOpen: isPersisted });
    onHeld?.();
    if (isAnnounced) triggerChange();
    if (!isPersisted) return undefined;
    try {
      await writes.add(save, kind, identifiers, options);
    } catch (error) {
      // With `evenIfNotStored`, the error is dropped and the step is settled like a stored one, so
      // the change remains in memory.
      if (!evenIfNotStored) {
        history.takeBack(step);
        if (isAnnounced) triggerChange();
        throw error;
      }
    }
    history.settle(step);
    return undefined;
  }

  // `change` receives the held value and returns the new one: null removes the resource, undefined
  // leaves everything as it is. `mayRemove` is true by default because the result is not known
  // before `change` runs.
  const modifyAny = (
    kind: HeldKind,
    identifiers: Identifiers,
    change: (held: unknown) => unknown,
    givenOptions?: UpdateOptions,
    mayRemove = true,
  ) => {
    // Runs outside the asynchronous callback, so invalid options throw at once instead of
    // rejecting.
    const options = validateParameters(givenOptions, {
      forcePersist: flag(false),
      triggerChange: flag(true),
      evenIfNotStored: flag(false),
      onHeld: { type: ['function', 'undefined'] },
    });
    return writeWhenReady({ kind, targets: [identifiers], mayRemove }, async () => {
      const handler = handlerOf(kind);
      // Reads the tree only now, after the waiting, so the change builds on what was written in
      // the meantime.
      const value = change(handler.get(getData(), identifiers));
      if (value === undefined) return getData();
      const apply = (data: StateTree) => void handler.set(data, identifiers, value);
      await changeAndStore({ kind, identifiers, apply, save: () => storageOf(kind).save(identifiers, value) }, options);
      return getData();
    });
  };

  const updateAny = (kind: HeldKind, identifiers: Identifiers, value: unknown, options?: UpdateOptions) =>
    modifyAny(
      kind,
      identifiers,
      (held) => {
        if (value !== undefined) return keepNewer(value, held);
        console.error('inMemoryDb.update: value cannot be undefined. Use null to remove a resource instead.');
        throw TavrinErrorCodes.BAD_REQUEST;
      },
      options,
      value === null,
    );

  return {
    modify: modifyAny as InMemoryDb['modify'],
    update: updateAny,

    // Each update waits for the one before, and a rejection ends the loop. For three updates,
    // `triggerChange` is by default false, false and true, whatever their own options say.
    async updateMultiple(updates, givenOptions) {
      const options = validateParameters(givenOptions, { triggerChange: flag(true) });
      const results: StateTree[] = [];
      for (const [index, { resource, identifiers, value, options: own }] of updates.entries()) {
        const isLast = index === updates.length - 1;
        results.push(await updateAny(resource, identifiers, value, { ...own, triggerChange: isLast && options.triggerChange }));
      }
      return results;
    },

    async updateMultipleOf({ resource: kind, values: arrived, getIdentifiers, remove = false, ...options }) {
      if (!arrived.length) return null;
      const handler = handlerOf(kind);
      const identifiersOf =
        getIdentifiers ?? ((value: (typeof arrived)[number]): Identifiers => pick(value, Object.keys(handler.identifierValidation)));
      return writeWhenReady({ kind, targets: arrived.map(identifiersOf), mayRemove: remove }, async () => {
        const values = remove ? arrived : arrived.map((value) => keepNewer(value, handler.get(getData(), identifiersOf(value))));
        // All values go into one step, so they are announced once and taken back together.
        function apply(data: StateTree) {
          for (const value of values) handler.set(data, identifiersOf(value), remove ? null : value);
        }
        async function save() {
          const { saveMultiple } = storageOf(kind);
          // Thrown only when saving, so a kind without `saveMultiple` can still be changed in
          // memory. Otherwise it counts as a failed save, which reverts the step.
          if (!saveMultiple) throw new Error(`Several resources of the kind ${kind} cannot be stored at once.`);
          await saveMultiple({ values, getIdentifiers: identifiersOf, remove });
        }
        // The identifiers of the first value stand for all: with values of lists 7 and 8 in this
        // order, list 7 decides whether both are stored.
        await changeAndStore({ kind, identifiers: identifiersOf(values[0]), apply, save }, options);
        return null;
      });
    },

    confirmEntries: ({ values, forcePersist, evenIfNotStored }) =>
      writeWhenReady({ kind: 'LIST_ENTRY', targets: values, mayRemove: false }, async () => {
        const held = values.map(({ listId, uuid, updated_at }) => {
          const entry = LIST_ENTRY.get(getData(), { listId, uuid });
          // Change it in place, because nothing depends on the timestamp and a new state would copy the list.
          if (entry && !isOutdated({ updated_at }, entry)) entry.updated_at = updated_at;
          return entry;
        });
        if (forcePersist && store.isSupported === false) return store.rejectWithIndexedDBNotSupportedError();
        if (!isStored('LIST_ENTRY', values[0], forcePersist)) return;
        const save = () => storageOf('LIST_ENTRY').saveMultiple!({ values: compact(held), getIdentifiers: (entry) => entry });
        await writes.add(save, 'LIST_ENTRY', values[0].listId).catch((error) => {
          if (!evenIfNotStored) throw error;
        });
      }),

    renumberEntries: ({ listId, newPaths, onBeforeChange }) =>
      writeWhenReady({ kind: 'LIST_ENTRIES', targets: [{ listId }], mayRemove: false }, async () => {
        const { key, updated_at, paths } = newPaths;
        // With `a` already at its path and `b` at a different one, only `b` gets a copy and a step
        // in the tree, and the result is `['b']`. Entries that are not held, or for which
        // `newPaths` is outdated, are skipped.
        const moved: ListEntry[] = [];
        for (const [uuid, path] of Object.entries(paths)) {
          const entry = LIST_ENTRY.get(getData(), { listId, uuid });
          if (!entry || isOutdated({ updated_at }, entry)) continue;
          // Change it in place, because nothing depends on the timestamp and a new state would copy the list.
          if (entry[key] === path) entry.updated_at = updated_at;
          else moved.push({ ...entry, [key]: path, updated_at });
        }
        if (moved.length) {
          onBeforeChange();
          history.change((data) => {
            for (const entry of moved) LIST_ENTRY.set(data, { listId, uuid: entry.uuid }, entry);
          });
          triggerChange();
        }
        // Also runs if nothing moved, since the new paths and their timestamp still have to reach
        // the stored entries.
        if (isStored('LIST_ENTRIES', { listId })) {
          await writes.add(() => storageOf('LIST_ENTRIES').saveNewPaths!({ listId }, newPaths), 'LIST_ENTRIES', { listId });
        }
        return moved.map(({ uuid }) => uuid);
      }),
  };
}
