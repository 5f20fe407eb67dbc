import { describe, expect, it } from 'vitest';
import { makeElement, makeEntry, makeUuid, oneElementOfEachType } from '../../../shared/testing/listFixture';
import { brief, drawTree, entriesIn, formatEvents, holdLists, makeTree, taskList, uuidOf } from '../entryRoutines/testing';
import { tryAction } from '../testing';

/** Replaces short keys such as "Textfield_text" by the real ones. */
const withKeys = (values: Record<string, unknown>) => {
  const { id: _id, uuid: _uuid, listId: _listId, sortOrder: _sortOrder, deprecated_at: _removed, ...rest } = makeEntry(0, values);
  return rest as Record<string, unknown>;
};
const identifiers = { listId: 1, uuid: uuidOf(1) };
const url = `lists/1/entries/${uuidOf(1)}`;

const change = (id: number, values: Record<string, unknown>, before: object, response: object = { entry: makeEntry(id), entries: [] }) =>
  tryAction('UPDATE_LIST_ENTRY', { identifiers: { listId: 1, uuid: uuidOf(id) }, payload: withKeys(values), before, response });

describe('UPDATE_LIST_ENTRY', () => {
  it('shows, sends and merges new values', async () => {
    const before = holdLists({ entries: [makeEntry(1, { Textfield_text: 'Old', Number_number: 4, displayString: 'Old' }), makeEntry(2)] });
    const values = { Textfield_text: 'New', Checkbox_checked: true, updated_at: 'now' };
    const response = { entry: makeEntry(1, { Textfield_text: 'New', sortOrder: 4 }), entries: [makeEntry(2, { sortOrder: 5 })] };
    const trial = await change(1, values, before, response);

    expect(brief(trial.response)).toMatchObject({
      displayString: 'New',
      Textfield_searchText: 'New',
      Number_number: 4,
      Checkbox_checked: true,
    });
    expect(formatEvents(trial.events)).toEqual(['changed 1']);
    expect(trial.requests).toEqual([{ method: 'put', url: `${url}?include=entries`, body: withKeys(values), isSilent: false }]);
    expect(entriesIn(trial.merged, ['sortOrder'])).toEqual({ 1: 4, 2: 5 });
    expect(formatEvents(trial.mergeEvents)).toEqual(['changed 1,2']);
    // values that did not exist before are cleared again
    expect(trial.undo).toMatchObject({ action: 'UPDATE_LIST_ENTRY' });
    expect(Object.values(trial.undo?.payload as object)).toEqual(['Old', null]);
  });

  it.each([
    ['read the list again', { entry: makeEntry(1), entries: null }, ['reloadNeeded']],
    ['gone', { entry: null, entries: [makeEntry(2, { deprecated_at: 'now' }), makeEntry(3)] }, ['removed 1,2', 'changed 3']],
  ])('publishes the changed entries: %s', async (_case, response, expected) => {
    const trial = await change(1, { Number_number: 4 }, holdLists({ entries: [makeEntry(1)] }), response);
    expect(formatEvents(trial.mergeEvents)).toEqual(expected);
  });

  it('an undo returns subentries to their former parents', async () => {
    const before = holdLists({ entries: makeTree('1(3,4),2,5') });
    const references = (...ids: number[]) => withKeys({ Subentries_references: ids.map(uuidOf) });
    const undoOf = async (id: number, ...ids: number[]) => (await change(id, references(...ids), before)).undo?.followUps;
    const [action, connected] = ['UPDATE_LIST_ENTRY', withKeys({ Subentries_connected: true })];
    expect(await undoOf(1, 3)).toBeUndefined();
    expect(await undoOf(1, 3, 4, 2)).toEqual([{ action, identifiers: { listId: 1, uuid: uuidOf(2) }, payload: connected }]);
    const ofParent = { identifiers: { listId: 1, uuid: uuidOf(1) }, payload: references(3, 4), formerValues: references(4) };
    expect(await undoOf(2, 3)).toEqual([{ action, ...ofParent }]);
  });

  it('waits for the server if the value references entries of a list that is not available offline', async () => {
    const elements = oneElementOfEachType.map((element) =>
      element.name === 'References' ? { ...element, elementData: { childList: { id: 2 } as any } } : element,
    );
    for (const isOffline of [true, false]) {
      const before = holdLists({ elements, entries: [makeEntry(1)] }, { id: 2, isOffline });
      expect((await change(1, { References_references: [] }, before)).isPossible).toBe(isOffline);
    }
  });

  it('updates both sides of mirrored references', async () => {
    const [there, back] = [makeElement('References'), makeElement('References', { uuid: makeUuid(99), listId: 2 })];
    const point = (element: typeof there, listId: number, mirrorElementUUID: string) => ({
      ...element,
      elementData: { childList: { id: listId } as any, mirrorElementUUID },
    });
    const named = (id: number, uuids: number[]) => ({ ...makeEntry(id, { listId: 2 }), [`${back.uuid}_references`]: uuids.map(uuidOf) });
    const before = holdLists(
      { elements: [point(there, 2, back.uuid)], entries: [makeEntry(1, { References_references: [uuidOf(5), uuidOf(6)] })] },
      { id: 2, elements: [point(back, 1, there.uuid)], entries: [named(5, [1, 3]), named(6, [1]), named(7, [4])] as any },
    );
    const trial = await change(1, { References_references: [uuidOf(6), uuidOf(7), uuidOf(8)] }, before);
    const of = (id: number) => (trial.shown.entriesPerList[2][uuidOf(id)] as any)[`${back.uuid}_references`];
    expect([5, 6, 7].map(of)).toEqual([[uuidOf(3)], [uuidOf(1)], [uuidOf(4), uuidOf(1)]]);
    expect((trial.shown.entriesPerList[2][uuidOf(7)] as any)[`${back.uuid}_references_sort`]).toMatchObject([{ uuid: uuidOf(1), id: 1 }]);
    expect(formatEvents(trial.events)).toEqual(['changed 1', 'changed 6,7,5']);
  });

  it('shows a new title in the parent', async () => {
    const trial = await change(2, { Textfield_text: 'New' }, holdLists({ entries: makeTree('1(2,3)') }));
    const [first, second] = entriesIn(trial.shown, ['Subentries_references_sort'])[1];
    expect([first, second]).toEqual([
      { id: 2, uuid: uuidOf(2), listId: 1, displayString: 'New', deprecated_at: null },
      { id: 3, uuid: uuidOf(3) },
    ]);
  });

  describe('of a task', () => {
    const tree = (states: Record<number, number[]>) =>
      makeTree(
        '1(2(3),4),5',
        Object.fromEntries(Object.entries(states).map(([id, categories]) => [id, { Categories_categories: categories }])),
      );
    const [open, done, both] = [[1], [2], [1, 2]];

    it.each([
      ['finishes what is below', 1, done, {}, { 1: open, 2: both, 3: open, 4: open, 5: open }, [done, done, done, done, open]],
      ['takes up what is above', 3, open, {}, { 1: done, 2: done, 3: done, 4: done, 5: done }, [open, open, open, done, done]],
      [
        'leaves the others',
        1,
        done,
        { autoCheckSubentries: false },
        { 1: open, 2: open, 3: open, 4: open, 5: open },
        [done, open, open, open, open],
      ],
      ['has not changed', 1, both, {}, { 1: open, 2: done, 3: open, 4: open, 5: open }, [both, done, open, open, open]],
    ])('%s', async (_case, id, value, settings, before, expected) => {
      const list = { ...taskList, changes: { ...taskList.changes, settings }, entries: tree(before) };
      const { failure, shown } = await change(id, { Categories_categories: value }, holdLists(list));
      expect([failure, Object.values(entriesIn(shown, ['Categories_categories']))]).toEqual([undefined, expected]);
    });

    it('an undo reopens the subentries that it had completed', async () => {
      const before = holdLists({ ...taskList, entries: tree({ 1: open, 2: [3], 3: open, 4: done, 5: open }) });
      const { undo } = await change(1, { Categories_categories: done }, before);
      const changed = undo?.followUps?.map(({ identifiers: { uuid }, payload }) => [uuid, ...Object.values(payload as object)]);
      expect(changed).toEqual([
        [uuidOf(2), [3]],
        [uuidOf(3), open],
      ]);
      expect((await change(1, { Number_number: 3 }, before)).undo?.followUps).toBeUndefined();
    });
  });

  it.each([
    ['from another parent', 4, [uuidOf(2)], '1(3),4(2)'],
    ['one level up', 1, [uuidOf(2), uuidOf(5), uuidOf(3)], '1(2,5,3),4'],
    ['in another order', 1, [uuidOf(3), uuidOf(2)], '1(3(5),2),4'],
    ['fewer: the others go to the top, behind the connected ones', 1, [uuidOf(3)], '1(3(5)),4,2'],
    ['none', 1, null, '1,4,2,3(5)'],
  ])('new children: %s', async (_case, id, references, expected) => {
    const entries = makeTree(id === 4 ? '1(2,3),4' : '1(2,3(5)),4');
    const { failure, shown } = await change(id, { Subentries_references: references }, holdLists({ entries }));
    expect([failure, drawTree(shown)]).toEqual([undefined, expected]);
  });

  it('disconnecting a top-level entry disconnects its whole branch', async () => {
    const { shown } = await change(1, { Subentries_connected: false }, holdLists({ entries: makeTree('1(2(3)),4') }));
    expect(entriesIn(shown, ['Subentries_connected'])).toEqual({ 1: false, 2: false, 3: false, 4: true });
  });

  it('the error message of a rejected title contains the former title', async () => {
    const entry = makeEntry(1, { Textfield_text: 'Old', displayString: 'Old' });
    const { message } = await change(1, { Textfield_text: 'New' }, holdLists({ entries: [entry] }), { entry, entries: [] });
    expect(message?.translateValues).toEqual({ displayString: 'Old', value: 'New' });
  });

  it('the error message contains the missing subentry', async () => {
    const { failure, shown } = await change(
      1,
      { Subentries_references: [uuidOf(9)], Number_number: 3 },
      holdLists({ entries: makeTree('1,2') }),
    );
    expect(failure).toMatchObject({ message: `Not all added children are cached. (${uuidOf(9)})` });
    expect(entriesIn(shown, ['Number_number'])[1]).toBe(3);
  });

  it.each([
    [{ Link_link: 'New' }, '_WITH_VALUE', 'New'],
    [{ Checkbox_checked: false, Number_number: 3 }, '_WITH_VALUE', 3],
    [{ Link_text: '<div>a &lt; b</div><div>c</div>', Link_textType: 'html' }, '_WITH_VALUE', 'a < b\nc'],
    [{ Date_date: '2024-03-05T12:00:00.000Z' }, '_WITH_VALUE', '05.03.2024 12'],
    [{ Date_date: '2024-03-05', Date_hasTime: false }, '_WITH_VALUE', '05.03.2024'],
    [{ Categories_categories: [1] }, '', [1]],
    [{ updated_at: '2024-03-05T12:00:00.000Z' }, '', undefined],
  ])('the error message contains the value that was not saved: %j', async (values, ending, value) => {
    const before = holdLists({ entries: [makeEntry(1, { displayString: 'x'.repeat(101) })] });
    before.currentUser = { id: 7, settings: { dateFormat: 'DD.MM.YYYY', timeFormat: '[12]' } } as any;
    const { message } = await change(1, values, before);
    expect(message).toEqual({
      translateId: `STORE.ERROR_MESSAGES.UPDATE_ENTRY_FAILED${ending}`,
      translateValues: { displayString: `${'x'.repeat(97)}…`, value },
    });
  });
});

describe('checklists', () => {
  const checklists = [{ uuid: 'c', name: 'To pack', items: [], shouldCheckedItemsBeHidden: false }];
  const before = holdLists({ entries: [makeEntry(1, { checklists: [], updated_at: 'before' })] });

  it('UPDATE_CHECKLISTS_OF_LIST_ENTRY replaces all checklists', async () => {
    const response = makeEntry(1, { checklists, id: 1 });
    const trial = await tryAction('UPDATE_CHECKLISTS_OF_LIST_ENTRY', { identifiers, payload: checklists, before, response });
    expect(trial.response).toMatchObject({ checklists, updated_at: 'before' });
    expect(trial.requests).toEqual([{ method: 'put', url: `${url}/checklists`, body: { checklists }, isSilent: false }]);
    expect([formatEvents(trial.events), trial.merged.entriesPerList[1][uuidOf(1)]]).toEqual([['changed 1'], response]);
    expect(trial.undo).toMatchObject({ action: 'UPDATE_CHECKLISTS_OF_LIST_ENTRY', identifiers, payload: [] });
  });

  it('CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES merges the response of the server', async () => {
    const trial = await tryAction('CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES', {
      identifiers,
      payload: { checklistUuid: 'c/../d', listElementUuid: 'e' },
      before,
      response: { listEntry: makeEntry(1, { Subentries_references: [uuidOf(2)] }) },
    });
    expect([trial.isPossible, trial.requests]).toEqual([
      false,
      [{ method: 'put', url: `${url}/checklists/c%2F..%2Fd/convert-to-subentries/e`, isSilent: false }],
    ]);
    expect([entriesIn(trial.merged, ['Subentries_references'])[1], formatEvents(trial.mergeEvents)]).toEqual([[uuidOf(2)], ['changed 1']]);
  });
});
