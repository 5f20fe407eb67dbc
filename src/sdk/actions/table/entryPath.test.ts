import { describe, expect, it, vi } from 'vitest';
import { makeElement, makeUuid } from '../../../shared/testing/listFixture';
import type { ActionObject } from '../../types';
import { drawTree, entriesIn, formatEvents, holdLists, makeTree, uuidOf } from '../entryRoutines/testing';
import { makeActionHandlers } from '../makeActionHandlers';
import { tryAction } from '../testing';

const element = makeElement('Subentries');
const idsOf = (id: number) => ({ listId: 1, uuid: uuidOf(id) });

/** Moves the entry after another one, at the given depth. */
const move = (
  id: number,
  behind: number | null,
  targetDepth: number,
  { connected = true, tree = '1(3,4),2', values = {}, isOffline = true } = {},
) =>
  tryAction('UPDATE_PATH_OF_LIST_ENTRY', {
    identifiers: idsOf(id),
    payload: { beforeAnchorAllId: behind && uuidOf(behind), elementAllId: element.uuid, targetDepth, connected },
    before: holdLists({ entries: makeTree(tree, values), isOffline }),
    response: { entries: makeTree('1(3,4,2)').slice(1) },
  });

describe('UPDATE_PATH_OF_LIST_ENTRY', () => {
  it.each([
    // [entry, previous entry, depth], the resulting tree, the position at the top level, the payload of the undo
    [[2, 1, 1], '1(2,3,4)', null, [1, 0]],
    [[2, 3, 1], '1(3,2,4)', null, [1, 0]],
    [[2, 4, 1], '1(3,4,2)', null, [1, 0]],
    [[2, 3, 2], '1(3(2),4)', null, [1, 0]],
    [[4, 1, 0], '1(3),4,2', 1.5, [3, 1]],
    [[4, 3, 0], '1(3),4,2', 1.5, [3, 1]],
    [[4, 2, 0], '1(3),2,4', 2 + 1e-7, [3, 1]],
    [[3, 4, 1], '1(4,3),2', null, [1, 1]],
    [[3, 3, 1], '1(3,4),2', null, [1, 1]],
    [[2, null, 0], '2,1(3,4)', 1 - 1e-7, [1, 0]],
    [[1, 2, 1], '2(1(3,4))', null, [null, 0]],
  ] as [[number, number | null, number], string, number | null, [number | null, number]][])(
    'moves %j: %s',
    async ([id, behind, depth], expected, sortOrder, [anchorBefore, depthBefore]) => {
      const trial = await move(id, behind, depth);
      expect([trial.failure, drawTree(trial.shown)]).toEqual([undefined, expected]);
      expect(entriesIn(trial.shown, ['Subentries_sortOrder'])[id]).toBe(sortOrder);
      expect(trial.undo?.payload).toMatchObject({ beforeAnchorAllId: anchorBefore && uuidOf(anchorBefore), targetDepth: depthBefore });
      expect(trial.response.entries[0].uuid).toBe(uuidOf(id));
    },
  );

  it('places an entry that is not connected after all connected ones', async () => {
    expect(drawTree((await move(2, null, 0, { connected: false, tree: '1,3,2' })).shown)).toBe('1,3,2');
  });

  it('sends the place, and stores the new paths of all entries', async () => {
    const trial = await move(2, 4, 1);
    expect(trial.requests).toEqual([
      {
        method: 'put',
        url: `lists/1/entries/${uuidOf(2)}/path`,
        body: { beforeAnchorAllId: uuidOf(4), elementAllId: element.uuid, targetDepth: 1, connected: true },
        // the list is available offline, so the SDK computes the changes itself
        isSilent: true,
      },
    ]);
    expect(formatEvents(trial.events)).toEqual(['changed 2,1']);
    expect(formatEvents(trial.mergeEvents)).toEqual(['changed 3,4,2']);
    expect((await move(2, 4, 1, { isOffline: false })).requests[0].isSilent).toBe(false);
  });

  it.each([
    ['the entry', () => move(9, 1, 0), `ListEntry ${uuidOf(9)} could not be found.`],
    [
      'a removed one before it',
      () => move(2, 3, 1, { values: { 3: { deprecated_at: 'now' } } }),
      `BeforeAnchor ${uuidOf(3)} could not be found.`,
    ],
    ['a place outside of its own tree', () => move(1, 3, 2), `ListEntry ${uuidOf(1)} cannot go below itself.`],
  ])('changes nothing without %s', async (_case, moving, message) => {
    const { failure, shown } = await moving();
    expect(failure).toMatchObject({ message });
    expect(shown.entriesPerList[1][uuidOf(1)]).toEqual(makeTree('1(3,4),2')[0]);
  });

  it('is skipped only if the next move is of the same entry in the same tree', () => {
    vi.spyOn(console, 'error').mockImplementation(() => {});
    const { isActionObsolete } = makeActionHandlers({
      resourceHandlers: new Proxy({}, { get: () => ({ identifierValidation: {} }) }),
      tavrinFetch: {},
    } as any).UPDATE_PATH_OF_LIST_ENTRY;
    const queued = (id: number, elementAllId = element.uuid, further = {}) =>
      ({
        uuid: Math.random().toString(),
        action: 'UPDATE_PATH_OF_LIST_ENTRY',
        identifiers: idsOf(id),
        payload: { elementAllId },
        ...further,
      }) as unknown as ActionObject;
    const other = { ...queued(2), action: 'UPDATE_LIST_ENTRY' };
    const sent = (queue: ActionObject[]) => queue.map((actionObject) => !isActionObsolete({ actionObject, queue }));

    expect(sent([queued(2), other, queued(2), queued(2)])).toEqual([false, true, false, true]);
    expect(sent([queued(2), queued(3), queued(2)])).toEqual([true, true, true]);
    expect(sent([queued(2), queued(2, makeUuid(99))])).toEqual([true, true]);
    expect(sent([queued(2), queued(2, element.uuid, { transactionId: 'open' })])).toEqual([true, true]);
    expect(isActionObsolete({ actionObject: queued(2), queue: [queued(2)] })).toBe(false);
    vi.restoreAllMocks();
  });
});
