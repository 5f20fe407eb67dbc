import { describe, expect, it } from 'vitest';
import { makeElement, makeEntry, makeUuid, oneElementOfEachType } from '../../../shared/testing/listFixture';
import { brief, drawTree, entriesIn, formatEvents, holdLists, makeTree, taskList, uuidOf } from '../entryRoutines/testing';
import { tryAction } from '../testing';

const at = '2024-03-05T12:00:00.000Z';
const idsOf = (id: number) => ({ listId: 1, uuid: uuidOf(id) });
const removedOnes = (tree: any) => Object.values(entriesIn(tree, ['id', 'deprecated_at'])).flatMap(([id, stamp]: any) => (stamp ? id : []));

describe('removing and restoring', () => {
  const deprecate = (
    id: number,
    entries: any[],
    further = {},
    response: any = { entry: makeEntry(id, { deprecated_at: at }), entries: [] },
  ) =>
    tryAction('DEPRECATE_LIST_ENTRY', {
      identifiers: idsOf(id),
      payload: { deprecated_at: at, ...further },
      before: holdLists({ entries }),
      response,
    });

  it.each([
    [1, '4', [1, 2, 3], ['changed 2,3,4', 'removed 1'], undefined],
    [2, '1(3),4', [2], ['changed 1,3', 'removed 2'], 1],
    [3, '1(2),4', [3], ['changed 1', 'removed 3'], 2],
    [9, '1(2,3),4', [], [], undefined],
  ])('DEPRECATE_LIST_ENTRY %i also removes the subentries', async (id, expected, removed, events, anchor) => {
    const trial = await deprecate(id, makeTree('1(2,3),4'));
    expect([trial.failure, drawTree(trial.shown), removedOnes(trial.shown)]).toEqual([undefined, expected, removed]);
    const removedBy = entriesIn(trial.shown, ['deprecated_by']);
    expect(removed.map((other) => removedBy[other])).toEqual(removed.map(() => 7));
    expect(formatEvents(trial.events).sort()).toEqual(events);
    expect(trial.requests).toEqual([
      {
        method: 'delete',
        url: `lists/1/entries/${uuidOf(id)}?include=entries`,
        body: { deprecated_at: at, removeEntriesFromReferences: false },
        isSilent: false,
      },
    ]);
    expect(trial.undo).toMatchObject({ action: 'RESTORE_LIST_ENTRY', identifiers: idsOf(id), payload: {} });
    expect(trial.undo?.followUps?.map(({ payload }) => payload)).toEqual(
      anchor && [{ beforeAnchorAllId: uuidOf(anchor), targetDepth: 1, connected: true, elementAllId: expect.any(String) }],
    );
  });

  it('stores the response, including changed paths', async () => {
    const response = { entry: makeEntry(1, { deprecated_at: at }), entries: [] };
    const trial = await deprecate(1, makeTree('1,2,3(4)'), {}, response);
    expect([drawTree(trial.merged), removedOnes(trial.merged), formatEvents(trial.mergeEvents)]).toEqual(['2,3(4)', [1], ['removed 1']]);
    expect(entriesIn(trial.merged, ['Subentries_path'])[4]).toBe('000002.000001');
  });

  it.each([true, false])('removes the entry from references: %s', async (removeEntriesFromReferences) => {
    const mirror = makeUuid(99);
    const elements = oneElementOfEachType.map((element) =>
      element.name === 'References' ? { ...element, elementData: { childList: { id: 2 } as any, mirrorElementUUID: mirror } } : element,
    );
    const other = {
      ...makeEntry(5, { listId: 2 }),
      [`${mirror}_references`]: [uuidOf(1)],
      [`${mirror}_references_sort`]: [{ uuid: uuidOf(1) }],
    };
    const { shown } = await tryAction('DEPRECATE_LIST_ENTRY', {
      identifiers: idsOf(1),
      payload: { deprecated_at: at, removeEntriesFromReferences },
      before: holdLists({ elements, entries: [makeEntry(1, { References_references: [uuidOf(5)] })] }, { id: 2, entries: [other as any] }),
      response: { entry: null, entries: [] },
    });
    const { [`${mirror}_references`]: back, [`${mirror}_references_sort`]: records } = shown.entriesPerList[2][uuidOf(5)] as any;
    expect([entriesIn(shown, ['References_references'])[1], back]).toEqual(
      removeEntriesFromReferences ? [[], []] : [[uuidOf(5)], [uuidOf(1)]],
    );
    expect(records).toEqual(removeEntriesFromReferences ? [] : [expect.objectContaining({ uuid: uuidOf(1), deprecated_at: at })]);
  });

  it('RESTORE_LIST_ENTRY restores the subentries, and waits for the server for its place below the parent', async () => {
    const removed = { deprecated_at: at };
    const restore = (id: number) =>
      tryAction('RESTORE_LIST_ENTRY', {
        identifiers: idsOf(id),
        before: holdLists({ entries: makeTree('1(2,3),4(5)', { 1: removed, 2: removed, 3: removed, 5: removed }) }),
        response: { entry: makeEntry(id), entries: [] },
      });
    const top = await restore(1);
    expect([top.failure, drawTree(top.shown), formatEvents(top.events)]).toEqual([undefined, '1(2,3),4', ['added 1', 'changed 2,3']]);
    expect(top.requests).toEqual([
      { method: 'put', url: `lists/1/entries/${uuidOf(1)}/restore?include=entries`, body: {}, isSilent: false },
    ]);
    expect(formatEvents(top.mergeEvents)).toEqual(['added 1']);
    expect(top.undo).toMatchObject({ action: 'DEPRECATE_LIST_ENTRY', payload: { deprecated_at: expect.any(String) } });

    const below = await restore(5);
    const [children, parents] = [entriesIn(below.shown, ['Subentries_references'])[4], entriesIn(below.shown, ['Subentries_parents'])[5]];
    expect([below.failure, children, parents]).toEqual([undefined, [], [uuidOf(4)]]);
  });

  it('DELETE_LIST_ENTRY is published after the server has deleted the entry', async () => {
    const before = holdLists({ entries: [makeEntry(1, { displayString: 'Milk' }), makeEntry(2)] });
    const trial = await tryAction('DELETE_LIST_ENTRY', { identifiers: idsOf(1), before, response: { entry: makeEntry(1) } });
    expect([Object.keys(entriesIn(trial.shown, ['id'])), trial.response, trial.events, trial.undo]).toEqual([['2'], undefined, [], null]);
    expect(trial.requests).toEqual([{ method: 'delete', url: `lists/1/deprecated-entries/${uuidOf(1)}`, isSilent: false }]);
    expect([Object.keys(entriesIn(trial.merged, ['id'])), formatEvents(trial.mergeEvents)]).toEqual([['2'], ['deleted 1']]);
    expect(trial.message).toEqual({
      translateId: 'STORE.ERROR_MESSAGES.DELETE_ENTRY_FAILED_GENERIC',
      translateValues: { displayString: '' },
    });
  });
});

describe('REORDER_LIST_ENTRY', () => {
  const places = (values: Record<number, number | string>, removed: number[] = []) =>
    Object.entries(values).map(([id, sortOrder]) =>
      makeEntry(Number(id), { sortOrder, deprecated_at: removed.includes(Number(id)) ? at : null }),
    );
  const reorder = (payload: object, entries: any[], list = {}) =>
    tryAction('REORDER_LIST_ENTRY', {
      identifiers: idsOf(1),
      payload,
      before: holdLists({ entries, ...list }),
      response: { entry: makeEntry(1, { sortOrder: 100 }), entries: [makeEntry(2, { sortOrder: 101 })] },
    });

  it.each([
    ['halfway to the next', { beforeAnchorUuid: uuidOf(2) }, places({ 1: 9, 2: 2, 3: 3, 4: 4 }), 2.5],
    ['behind the last', { beforeAnchorUuid: uuidOf(4) }, places({ 1: 1, 2: 2, 4: '4' }), 5],
    ['past removed ones', { beforeAnchorUuid: uuidOf(2) }, places({ 1: 1, 2: 2, 3: 3, 4: 4 }, [3]), 2.5],
    ['first', {}, places({ 1: 9, 2: 2, 3: 3 }), 1],
    ['last', { shouldBeLastInGroup: true }, places({ 1: 0, 2: 2, 3: 3, 4: 4 }, [4]), 3.5],
    ['alone', { shouldBeLastInGroup: true }, places({ 1: 9, 2: 2 }, [2]), 1],
  ])('%s', async (_case, payload, entries, expected) => {
    const trial = await reorder(payload, entries);
    expect([trial.failure, trial.response.sortOrder, formatEvents(trial.events)]).toEqual([undefined, expected, ['changed 1']]);
  });

  it('sends the whole move, and stores the new places of all entries', async () => {
    const trial = await reorder({ beforeAnchorUuid: uuidOf(2) }, places({ 1: 3, 2: 1, 3: 2 }, [3]));
    expect(trial.requests).toEqual([
      {
        method: 'put',
        url: `lists/1/entries/${uuidOf(1)}/reorder?include=entries`,
        body: { elementIdX: null, elementIdY: null, beforeAnchorUuid: uuidOf(2), valuesX: [], valuesY: [], shouldBeLastInGroup: false },
        isSilent: false,
      },
    ]);
    expect([entriesIn(trial.merged, ['sortOrder']), formatEvents(trial.mergeEvents)]).toEqual([{ 1: 100, 2: 101, 3: 2 }, ['changed 1,2']]);
    expect(trial.undo?.payload).toMatchObject({ beforeAnchorUuid: uuidOf(2) });
  });

  it('also changes the fields of a board', async () => {
    const [x, y] = [makeElement('Categories').id, makeElement('Persons').id];
    const entries = [makeEntry(1, { Categories_categories: [1], Persons_persons: [7] })];
    const trial = await reorder({ elementIdX: x, elementIdY: y, valuesX: [2], valuesY: [] }, entries, taskList);
    expect(brief(trial.response)).toMatchObject({
      Categories_categories: [2],
      Categories_categories_sort: [{ id: 2, name: 'Done' }],
      Persons_persons: [],
      Persons_persons_sort: [],
    });
    expect(trial.undo?.payload).toMatchObject({ elementIdX: x, elementIdY: y, valuesX: [1], valuesY: [7], beforeAnchorUuid: null });

    const wrong = await reorder({ elementIdX: makeElement('Number').id, valuesX: [2] }, entries);
    expect([wrong.failure, wrong.undoFailure]).toEqual(
      Array(2).fill(new Error(`Field type not supported. ${makeElement('Number').elementcategory}`)),
    );
  });

  it.each([
    [{}, [2]],
    [{ autoCheckSubentries: false }, [1]],
  ])('completes the subentries of a task, unless the list is configured otherwise: %j', async (settings, expected) => {
    const changes = { ...taskList.changes, settings };
    const payload = { elementIdX: makeElement('Categories').id, valuesX: [2] };
    const { shown } = await reorder(payload, makeTree('1(2)', { 2: { Categories_categories: [1] } }), { ...taskList, changes });
    expect(entriesIn(shown, ['Categories_categories'])[2]).toEqual(expected);
  });
});

it('SAVE_VOLATILE_LIST_SORT_ORDER numbers the entries in the displayed order', async () => {
  const texts = { 1: 'c', 2: 'a', 3: 'b' };
  const entries = Object.entries(texts).map(([id, text]) =>
    makeEntry(Number(id), { Textfield_text: text, deprecated_at: text === 'b' ? at : null }),
  );
  const orderBy = { elementId: makeElement('Textfield').id, direction: 'asc' };
  const trial = await tryAction('SAVE_VOLATILE_LIST_SORT_ORDER', {
    identifiers: { listId: 1 },
    payload: { orderBy },
    before: holdLists({ entries }),
    response: [makeEntry(2), makeEntry(1)],
  });
  expect([entriesIn(trial.shown, ['sortOrder']), formatEvents(trial.events)]).toEqual([{ 1: '3', 2: '1', 3: 3 }, ['changed 2,3,1']]);
  expect(trial.requests).toEqual([{ method: 'put', url: 'lists/1/entries/save-volatile-sort-order', body: { orderBy }, isSilent: false }]);
  expect([Object.keys(entriesIn(trial.merged, ['id'])), formatEvents(trial.mergeEvents)]).toEqual([['1', '2'], ['changed 2,1']]);
});
