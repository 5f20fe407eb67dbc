/*
 * Checks that changes reach both the tree and the offline store, and that a rejected write is
 * reverted without touching other changes. The first group replaces the save functions of
 * `LIST_ENTRY` with ones that reject chosen names, then compares the names in memory with those in
 * storage. The second covers which changes are stored, their order, notifications, validation and
 * copying.
 */
import 'fake-indexeddb/auto';
import { beforeEach, describe, expect, it } from 'vitest';
import type { StateInTests } from '../../testing';
import { entry, fill, namesOf, type Sdk, type Storage, storedNames, useStore } from './testing';

const { events, started } = useStore();

describe('a change that cannot be stored', () => {
  const full = Object.assign(new Error('full'), { name: 'QuotaExceededError' });
  let sdk: Sdk;
  let db: StateInTests;
  /** The names of entries that cannot be written. */
  let refused: string[];

  beforeEach(async () => {
    // Stays empty until `fill` is done; each test then sets the names it wants to fail. The
    // functions below read the variable at each save, so assigning a new array works.
    refused = [];
    const adapt = (storage: Storage) => {
      const { save, saveMultiple } = storage.LIST_ENTRY as any;
      const refuse = (values: any[]) => {
        if (values.some((value) => refused.includes(value?.name))) throw full;
      };
      Object.assign(storage.LIST_ENTRY as any, {
        async save(identifiers: any, value: any) {
          // Throws before the original save, so a refused value leaves no trace in storage. In
          // `saveMultiple`, one refused name rejects the whole call.
          refuse([value]);
          await save(identifiers, value);
        },
        async saveMultiple(params: any) {
          refuse(params.values);
          await saveMultiple(params);
        },
      });
    };
    sdk = await started({ adapt });
    await fill(sdk);
    db = sdk.db;
  });
  // A null name passes null as the value, which removes the entry.
  const change = (uuid: string, name: string | null, options?: any) =>
    db.update('LIST_ENTRY', { listId: 7, uuid }, name && entry(uuid, name), options);

  it('is reverted, and the pages are notified that the store is full', async () => {
    refused = ['b'];
    const former = db.getData();
    const before = sdk.changes();
    await expect(change('b', 'b')).rejects.toBe(full);
    expect(db.getData()).toBe(former);
    // One notification for the change and one for taking it back. With `triggerChange: false`,
    // below, both are omitted and the count remains 2.
    expect(sdk.changes() - before).toBe(2);
    expect(events).toEqual([{ name: 'workerError', error: { type: 'QUOTA_EXCEEDED' } }]);

    await expect(change('b', 'b', { triggerChange: false })).rejects.toBe(full);
    expect(sdk.changes() - before).toBe(2);
  });

  // Each case gives a title, the refused names, the changes as uuid and name, and the names
  // expected at the end. List 7 starts with the entry `a`. In the last case, `b` is added and
  // removed, `a` and `c` fail, and `d` succeeds, which leaves `a` and `d`.
  it.each<[string, string[], [string, string | null][], string[]]>([
    [
      'leaves what others changed meanwhile',
      ['bad'],
      [
        ['a', 'bad'],
        ['b', 'b'],
        ['c', 'c'],
      ],
      ['a', 'b', 'c'],
    ],
    [
      'leaves a later change of the same entry',
      ['bad'],
      [
        ['a', 'bad'],
        ['a', 'good'],
      ],
      ['good'],
    ],
    [
      'leaves an earlier change of the same entry',
      ['bad'],
      [
        ['a', 'good'],
        ['a', 'bad'],
      ],
      ['good'],
    ],
    [
      'comes back to what is stored when all fail',
      ['bad', 'worse'],
      [
        ['a', 'bad'],
        ['a', 'worse'],
        ['b', 'bad'],
      ],
      ['a'],
    ],
    [
      'is taken back from among others',
      ['bad'],
      [
        ['b', 'b'],
        ['a', 'bad'],
        ['b', null],
        ['c', 'bad'],
        ['d', 'd'],
      ],
      ['a', 'd'],
    ],
  ])('%s', async (_name, names, changes, expected) => {
    refused = names;
    // The changes are not awaited one by one, so later ones are made while earlier ones can still
    // fail. `allSettled` is needed because the refused ones reject.
    await Promise.allSettled(changes.map(([uuid, name]) => change(uuid, name)));
    expect(namesOf(db)).toEqual(expected);
    expect(await storedNames(sdk)).toEqual(expected);
  });

  it('reverts all values of the same call', async () => {
    refused = ['bad'];
    // `b` is acceptable by itself, but shares a call with the refused `bad`, so it must disappear
    // as well.
    const many = db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [entry('b'), entry('c', 'bad')] });
    await Promise.allSettled([many, change('d', 'd')]);
    await expect(many).rejects.toBe(full);
    expect(namesOf(db)).toEqual(['a', 'd']);
    expect(await storedNames(sdk)).toEqual(['a', 'd']);
  });
});

describe('changes', () => {
  it('are stored for lists that are available offline, or if this is requested', async () => {
    const sdk = await started();
    const { db, store } = sdk;
    await fill(sdk);
    // List 8 is not available offline, so the first update stays in memory and only the forced one
    // is stored.
    const other = { listId: 8, uuid: 'a' };
    await db.update('LIST_ENTRY', other, other);
    expect(await sdk.storage.LIST_ENTRY.load(other)).toBeNull();
    await db.update('LIST_ENTRY', other, other, { forcePersist: true });
    expect(await sdk.storage.LIST_ENTRY.load(other)).toEqual(other);
    await db.update('LAST_USED_VIEW_UUID_PER_LIST', { listId: 8 }, 'view');
    expect(await store.keyValueStore.getItem('list:8:last-used-view-uuid')).toBe('view');

    // the first value determines whether they are stored
    await db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [entry('b'), { listId: 8, uuid: 'b' }] });
    expect(await store.getAllFor(store.OBJECT_STORES.LIST_ENTRIES, 8)).toHaveLength(2);
  });

  it('are stored in their order, single ones as well as several at once', async () => {
    const sdk = await started({
      adapt({ LIST_ENTRY }) {
        const { save } = LIST_ENTRY;
        // Delays single saves by 5 ms, while `saveMultiple` stays as it is. If the second write
        // did not wait for the first, `old` would be stored last.
        LIST_ENTRY.save = async (...change) => {
          await new Promise((resolve) => setTimeout(resolve, 5));
          await save(...change);
        };
      },
    });
    await fill(sdk);
    await Promise.all([
      sdk.db.update('LIST_ENTRY', { listId: 7, uuid: 'a' }, entry('a', 'old')),
      sdk.db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [entry('a', 'new')] }),
    ]);
    expect([namesOf(sdk.db), await storedNames(sdk)]).toEqual([['new'], ['new']]);
  });

  it('in a batch notify once, after the last one', async () => {
    const { db, changes } = await started();
    const updates = ['a', 'b', 'c'].map((uuid) => ({ resource: 'LIST_ENTRY', identifiers: { listId: 7, uuid }, value: entry(uuid) }));
    const before = changes();
    await db.updateMultiple(updates, { triggerChange: false });
    expect(changes() - before).toBe(0);
    await db.updateMultiple(updates);
    expect(changes() - before).toBe(1);
    expect(await db.updateMultipleOf({ resource: 'LIST_ENTRY', values: [] })).toBeNull();
    expect(changes() - before).toBe(1);
  });

  it('require a value, valid options and valid identifiers', async () => {
    const { db } = await started();
    await expect(db.update('CURRENT_USER', {}, undefined)).rejects.toMatchObject({ code: 'C1' });
    // Options are checked before the promise is created, so this throws synchronously, whereas a
    // missing value or identifier rejects.
    expect(() => db.update('CURRENT_USER', {}, null, { forcePersist: 'yes' as any })).toThrow('forcePersist');
    const former = db.getData();
    await expect(db.update('LIST_ENTRY', { listId: 7 }, {})).rejects.toThrow('uuid is required');
    expect(db.getData()).toBe(former);
  });

  it('copy a long list only once, regardless of the number of changed entries', async () => {
    const { db } = await started();
    const entries = Array.from({ length: 10_000 }, (_, index) => entry(`${index}`));
    await db.update('LIST_ENTRIES', { listId: 7 }, entries);
    const former = db.getData().entriesPerList[7];
    await db.updateMultipleOf({ resource: 'LIST_ENTRY', values: entries.slice(0, 5000).map((held) => ({ ...held, name: 'new' })) });
    // The former version must still hold the original entries, and the untouched last entry must
    // be the same object in the new one.
    expect(former[0]).toBe(entries[0]);
    expect(namesOf(db).filter((name) => name === 'new')).toHaveLength(5000);
    expect(db.getData().entriesPerList[7][9999]).toBe(entries[9999]);
  });
});
