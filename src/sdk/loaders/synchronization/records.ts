import { ChangeCallbackMixin } from '../../../shared/utils/changeCallback';
import { now } from '../../../shared/utils/now';
import { serializeError } from '../../runtime/ports';
import type { InMemoryDb, ListSynchronization, WorkspaceSynchronization } from '../../types';

/** Creates the record of a copy without any data. */
export const freshRecord = () => ({ created_at: now(), last_completed_at: null, wasSynchronizedAtLeastOnce: false });

interface Kinds {
  listId: ListSynchronization;
  workspaceId: WorkspaceSynchronization;
}
type Owner = keyof Kinds;
type Change<Of extends Owner> = { [Id in Of]: number } & { synchronization: Kinds[Of] | undefined };

const resources = { listId: 'LIST_SYNCHRONIZATION', workspaceId: 'WORKSPACE_SYNCHRONIZATION' } as const;

/** A download in progress. Once its record is removed or replaced, its data must no longer be stored. */
export interface Download<Record> {
  id: number;
  /** The current record. Only read it while the download is wanted. */
  readonly record: Record;
  isWanted(): boolean;
  /** Does nothing if the download is no longer wanted. */
  update(fields: Partial<Record>): Promise<void>;
}
export type ListDownload = Download<ListSynchronization>;
export type WorkspaceDownload = Download<WorkspaceSynchronization>;

/** Manages the stored records of the lists or workspaces that are available offline, with the progress of their downloads. */
function makeRecords<Of extends Owner>(owner: Of, inMemoryDb: InMemoryDb, getActive: (id: number) => Kinds[Of] | undefined) {
  type Synchronization = Kinds[Of];
  const { onChange, triggerChange } = ChangeCallbackMixin<Change<Of>>();
  /** Counts how often each record was removed or replaced, to distinguish its downloads from earlier ones. */
  const lives = new Map<number, number>();

  async function modify(id: number, change: (held: Synchronization | undefined) => Synchronization | null | undefined) {
    let isChanged = false;
    await inMemoryDb.modify(
      resources[owner],
      { [owner]: id } as Record<Owner, number>,
      (held) => {
        const next = change(held as Synchronization | undefined);
        isChanged = next !== undefined;
        return next?.error instanceof Error ? { ...next, error: serializeError(next.error) } : next;
      },
      { forcePersist: true },
    );
    if (isChanged) triggerChange({ [owner]: id, synchronization: getActive(id) } as Change<Of>);
  }

  return {
    onChange,
    get: getActive,

    /** Replaces or removes the record. Downloads in progress are then no longer wanted. */
    replace(id: number, change: (held: Synchronization | undefined) => Synchronization | null) {
      lives.set(id, (lives.get(id) ?? 0) + 1);
      return modify(id, change);
    },

    /** Returns undefined if the record was removed. */
    open(id: number): Download<Synchronization> | undefined {
      if (!getActive(id)) return undefined;
      const life = lives.get(id);
      // after signing out, the records are missing as well
      const isWanted = () => lives.get(id) === life && getActive(id) !== undefined;
      return {
        id,
        get record() {
          return getActive(id) as Synchronization;
        },
        isWanted,
        async update(fields) {
          await modify(id, (held) => (isWanted() ? ({ ...held, ...fields } as Synchronization) : undefined));
        },
      };
    },
  };
}

export const makeListRecords = (inMemoryDb: InMemoryDb) =>
  makeRecords('listId', inMemoryDb, (listId) => inMemoryDb.getListSynchronization({ listId }));
export const makeWorkspaceRecords = (inMemoryDb: InMemoryDb) =>
  makeRecords('workspaceId', inMemoryDb, (workspaceId) => inMemoryDb.getWorkspaceSynchronization({ workspaceId }));

export type ListRecords = ReturnType<typeof makeListRecords>;
export type WorkspaceRecords = ReturnType<typeof makeWorkspaceRecords>;
