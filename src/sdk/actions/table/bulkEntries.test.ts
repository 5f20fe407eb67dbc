import { describe, expect, it } from 'vitest';
import { filterTermModi } from '../../../shared/constants/filters';
import type { ActionName } from '../../../shared/sdkConstants';
import { makeElement, makeEntry, makeUuid, oneElementOfEachType } from '../../../shared/testing/listFixture';
import { brief, drawTree, entriesIn, formatEvents, holdLists, makeTree, taskList, uuidOf } from '../entryRoutines/testing';
import { tryAction } from '../testing';

const at = '2024-03-05T12:00:00.000Z';
const identifiers = { listId: 1 };
const names = (amount: string) => ({ translateId: `LIST_ENTRIES.ERRORS.${amount}`, translateValues: { entryNamePlural: '' } });
const numberIs = (numberFrom: number) => ({
  AND: { TERMS: [{ elementId: makeElement('Number').id, modus: filterTermModi.EQUALS, negated: false, numberFrom }] },
});

describe('selections', () => {
  const numbers = { 1: { Number_number: 3 }, 2: { Number_number: 3 }, 3: { Number_number: 4 }, 4: { Number_number: 3, deprecated_at: at } };
  const remove = (payload: object, isOffline = true) =>
    tryAction('DEPRECATE_LIST_ENTRIES', {
      identifiers,
      payload: { deprecatedAt: at, ...payload },
      before: holdLists({ entries: makeTree('1,2,3,4', numbers), isOffline }),
      response: [makeEntry(1, { deprecated_at: at }), makeEntry(3, { sortOrder: 1 })],
    });

  it.each([
    ['listed', { listEntryUuids: [uuidOf(1), uuidOf(4)] }, '2,3', [1, 4]],
    ['listed ones that match', { listEntryUuids: [uuidOf(1), uuidOf(3), uuidOf(4)], filter: numberIs(3) }, '2,3', [1]],
    ['all others', { listEntryUuids: [uuidOf(1)], shouldDeleteAll: true }, '1', [2, 3]],
    ['all others that match', { listEntryUuids: [uuidOf(1)], shouldDeleteAll: true, filter: numberIs(3) }, '1,3', [2]],
    ['none that are here', { listEntryUuids: [uuidOf(9)] }, '1,2,3', null],
  ])('%s', async (_case, payload, expected, undone) => {
    const trial = await remove(payload);
    expect([trial.failure, trial.isPossible, drawTree(trial.shown)]).toEqual([undefined, undone !== null, expected]);
    if (undone)
      expect(trial.undo).toEqual({ action: 'RESTORE_LIST_ENTRIES', identifiers, payload: { listEntryUuids: undone.map(uuidOf) } });
  });

  it.each([[[1, 2]], [[2, 1]]])('keep subentries if their parents are removed with them: %j', async (ids) => {
    const payload = { listEntryUuids: ids.map(uuidOf) };
    const before = holdLists({ entries: makeTree('1(2),3') });
    const { shown } = await tryAction('DEPRECATE_LIST_ENTRIES', { identifiers, payload, before, response: [] });
    const restored = await tryAction('RESTORE_LIST_ENTRIES', { identifiers, payload, before: shown, response: [] });
    expect([drawTree(shown), drawTree(restored.shown)]).toEqual(['3', '1(2),3']);
  });

  it('are only changed on the server if the list is not available offline', async () => {
    const trial = await remove({ listEntryUuids: [], shouldDeleteAll: true }, false);
    expect([trial.isPossible, trial.undo, trial.undoFailure, trial.requests.length]).toEqual([
      false,
      null,
      new Error('DEPRECATE_LIST_ENTRIES cannot be undone in this context.'),
      1,
    ]);
  });

  it.each([
    [1000, 0],
    [1001, 1001],
  ])('of %i entries leave %i until the response', async (amount, remaining) => {
    const entries = Array.from({ length: amount }, (_, index) => makeEntry(index + 1));
    const { shown, requests } = await tryAction('DEPRECATE_LIST_ENTRIES', {
      identifiers,
      payload: { listEntryUuids: entries.map(({ uuid }) => uuid) },
      before: holdLists({ entries }),
      response: [],
    });
    expect([Object.values(shown.entriesPerList[1]).filter((entry) => !entry.deprecated_at).length, requests.length]).toEqual([
      remaining,
      1,
    ]);
    // the time of the dispatch
    expect(Date.now() - Date.parse(requests[0].body.deprecatedAt)).toBeLessThan(60_000);
  });

  it('DEPRECATE_LIST_ENTRIES and RESTORE_LIST_ENTRIES undo each other', async () => {
    const payload = { listEntryUuids: [uuidOf(1)] };
    const removed = await remove(payload);
    expect(removed.requests).toEqual([
      {
        method: 'post',
        url: 'lists/1/entries/delete/filter',
        body: { ...payload, shouldDeleteAll: false, removeEntriesFromReferences: false, deprecatedAt: at },
        isSilent: false,
      },
    ]);
    expect([formatEvents(removed.events), formatEvents(removed.mergeEvents)]).toEqual([
      ['removed 1', 'changed 2,3'],
      ['removed 1', 'changed 3'],
    ]);
    expect([entriesIn(removed.merged, ['deprecated_at'])[1], removed.message]).toEqual([at, names('DEPRECATING_MULTIPLE_ENTRIES_FAILED')]);

    const restored = await tryAction('RESTORE_LIST_ENTRIES', {
      identifiers,
      payload: { listEntryUuids: [], shouldRestoreAll: true },
      before: holdLists({ entries: makeTree('1,2,3,4', numbers) }),
      response: [makeEntry(4)],
    });
    expect([drawTree(restored.shown), formatEvents(restored.events), formatEvents(restored.mergeEvents)]).toEqual([
      '1,2,3,4',
      ['added 4'],
      ['added 4'],
    ]);
    expect(restored.requests[0]).toMatchObject({ method: 'post', url: 'lists/1/deprecated-entries/restore/filter' });
    expect(restored.undo).toEqual({ action: 'DEPRECATE_LIST_ENTRIES', identifiers, payload: { listEntryUuids: [uuidOf(4)] } });
    expect(restored.message).toEqual(names('RESTORING_MULTIPLE_ENTRIES_FAILED'));
  });
});

describe('changes that only the server can compute', () => {
  const selection = { listEntryUuids: [uuidOf(1)], filter: null };
  const changing = { translateId: 'BULK_OPERATIONS.CHANGING_VALUES_FAILED' };

  it.each([
    [
      'DELETE_LIST_ENTRIES',
      selection,
      { method: 'post', url: 'lists/1/deprecated-entries/delete/filter', body: { ...selection, shouldDeleteAll: false } },
      { entries: [makeEntry(1)] },
      [{ 2: 2 }, ['deleted 1']],
      names('DELETING_MULTIPLE_ENTRIES_FAILED'),
    ],
    ['DELETE_LIST_ENTRIES', selection, { method: 'post' }, {}, [{ 1: 1, 2: 2 }, []], names('DELETING_MULTIPLE_ENTRIES_FAILED')],
    [
      'COPY_LIST_ENTRIES',
      selection,
      { method: 'post', url: 'lists/1/entries/copy/filter', body: { ...selection, shouldCopyAll: false } },
      [makeEntry(3)],
      [{ 1: 1, 2: 2, 3: 3 }, ['added 3']],
      names('COPYING_MULTIPLE_ENTRIES_FAILED'),
    ],
    [
      'BULK_ACTION_LIST_ENTRIES',
      {
        ...selection,
        filter: {},
        listElementId: 6,
        bulkAction: 'replace',
        value: [1],
        replaceWith: [2],
        returnLimit: 100,
        selectAll: true,
      },
      {
        method: 'put',
        url: 'lists/1/elements/6/entries/filter/replace?include=entries',
        body: { listEntryUuids: [uuidOf(1)], filter: {}, value: [1], replaceWith: [2], returnLimit: 100, selectAll: true },
      },
      { entries: [makeEntry(1, { sortOrder: 5 })] },
      [{ 1: 5, 2: 2 }, ['changed 1']],
      changing,
    ],
    [
      'ADJUST_DATES_FOR_DEPENDENCIES',
      { dependencyElementAllId: 'a', dateElementAllId: 'b', strategy: 'moveLater' },
      { method: 'put', url: 'lists/1/dependencies/a/dates/b', body: { strategy: 'moveLater' } },
      [makeEntry(2, { sortOrder: 6 })],
      [{ 1: 1, 2: 6 }, ['changed 2']],
      changing,
    ],
  ])('%s', async (name, payload, request, response, [merged, events], message) => {
    const held = holdLists({ entries: [makeEntry(1), makeEntry(2)] });
    const trial = await tryAction(name as ActionName, { identifiers, payload, before: held, response });
    expect(trial.isPossible).toBe(false);
    expect(trial.requests).toMatchObject([request]);
    expect([entriesIn(trial.merged, ['sortOrder']), formatEvents(trial.mergeEvents), trial.message]).toEqual([merged, events, message]);
  });

  it('reject unknown operations', async () => {
    const payload = { ...selection, filter: {}, listElementId: 6, bulkAction: '../x', value: 1, returnLimit: 1 };
    await expect(tryAction('BULK_ACTION_LIST_ENTRIES', { identifiers, payload })).rejects.toThrow('bulkAction');
  });
});

describe('MOVE_LIST_ENTRIES_TO_LIST', () => {
  const [text, number, otherText] = [
    makeElement('Textfield'),
    makeElement('Number'),
    makeElement('Textfield', { uuid: makeUuid(98), isPrimary: false }),
  ];
  const values = {
    Textfield_text: 'Milk',
    Number_number: 3,
    Date_date: '2024-03-05',
    Date_endDate: '2024-03-06',
    Files_files: [5],
    Files_filesData: [{ id: 5 }],
    displayString: 'Milk',
    created_at: at,
    shortId: 'short',
  };
  const move = (payload: object = {}, targets = oneElementOfEachType) =>
    tryAction('MOVE_LIST_ENTRIES_TO_LIST', {
      identifiers,
      payload: { targetListId: 2, listEntryUuids: [uuidOf(1)], listEntryUuidMap: { [uuidOf(1)]: uuidOf(9) }, ...payload },
      before: holdLists(
        { entries: [makeEntry(1, values), makeEntry(2, { deprecated_at: at })] },
        { id: 2, elements: targets, changes: taskList.changes },
      ),
      response: [makeEntry(9, { listId: 2 })],
    });

  it('shows the entries in the other list and removes them from this one', async () => {
    const trial = await move();
    expect(trial.failure).toBe(undefined);
    const { Date_hasTime: _none, created_at: _made, shortId: _shortId, ...taken } = { ...values, Date_hasTime: null };
    expect(brief(trial.response[0])).toMatchObject({
      ...taken,
      uuid: uuidOf(9),
      listId: 2,
      originProvider: 'tavrin',
      origin_created_at: at,
      originData: {
        id: 1,
        uuid: uuidOf(1),
        listId: 1,
        listShortId: 'list1',
        listName: 'List 1',
        listEntryShortId: 'short',
        isListEntryDeprecated: true,
      },
    });
    expect(entriesIn(trial.shown, ['deprecated_at'])[1]).toEqual(expect.any(String));
    expect(formatEvents(trial.events)).toEqual(['added 9', 'removed 1']);
    expect(trial.requests).toEqual([
      {
        method: 'put',
        url: 'lists/1/moveToList/2',
        body: {
          listEntryUuids: [uuidOf(1)],
          listEntryUuidMap: { [uuidOf(1)]: uuidOf(9) },
          suggestionsMap: {},
          deprecateSourceEntries: true,
          shouldMoveAll: false,
          filter: null,
        },
        isSilent: false,
      },
    ]);
    expect(trial.undo).toEqual({ action: 'UNDO_LIST_ENTRIES_STEP', identifiers, payload: {} });
    expect([Object.keys(entriesIn(trial.merged, ['id'], 2)), formatEvents(trial.mergeEvents)]).toEqual([['9'], ['changed 9']]);
    expect(trial.message).toEqual({
      translateId: 'LIST_ENTRIES.ERRORS.MOVING_ONE_ENTRY_FAILED',
      translateValues: { entryType: 'custom', entryName: '', entryNamePlural: '' },
    });
  });

  it('copies the entries if they should stay', async () => {
    const trial = await move({ deprecateSourceEntries: false });
    expect([entriesIn(trial.shown, ['deprecated_at'])[1], trial.response[0].originData.isListEntryDeprecated]).toEqual([null, false]);
    expect(trial.message?.translateId).toBe('LIST_ENTRIES.ERRORS.COPYING_ONE_ENTRY_FAILED');
  });

  it('also moves entries that were archived in the meantime, to free places and in the same order', async () => {
    const listEntryUuidMap = { [uuidOf(1)]: uuidOf(9), [uuidOf(2)]: uuidOf(8) };
    const { shown } = await move({ listEntryUuids: [uuidOf(2), uuidOf(1)], listEntryUuidMap });
    expect([entriesIn(shown, ['sortOrder'], 2), entriesIn(shown, ['deprecated_at'], 2)]).toEqual([
      { 8: 2, 9: 1 },
      { 8: undefined, 9: undefined },
    ]);
  });

  it.each([
    ['each field takes the values of one', {}, undefined, ['Milk', undefined, 3]],
    ['as chosen', { [text.uuid]: otherText.uuid, [number.uuid]: '' }, undefined, [undefined, 'Milk', undefined]],
    ['one field twice', { [text.uuid]: text.uuid, [number.uuid]: text.uuid }, 'duplicate targetUuid in suggestionsMap', []],
    ['unknown fields', { [text.uuid]: makeUuid(50) }, 'could not find elements referenced by suggestionsMap', []],
  ])('maps fields: %s', async (_case, suggestionsMap, problem, expected) => {
    const { failure, response } = await move({ suggestionsMap }, [text, otherText, number]);
    expect(failure).toEqual(problem && new Error(`MOVE_LIST_ENTRIES_TO_LIST: ${problem}`));
    const keys = [`${text.uuid}_text`, `${otherText.uuid}_text`, `${number.uuid}_number`];
    expect(response.flatMap((entry: any) => keys.map((key) => entry[key]))).toEqual(expected);
  });

  it.each([
    [
      'entries that are not here',
      { listEntryUuids: [uuidOf(1), uuidOf(3)], listEntryUuidMap: { [uuidOf(1)]: 'a', [uuidOf(3)]: 'b' } },
      true,
    ],
    ['all of a filter', { shouldMoveAll: true }, false],
    ['entries without new names', { listEntryUuidMap: null }, false],
  ])('waits for the server: %s', async (_case, payload, isPossible) => {
    const trial = await move(payload);
    expect([trial.isPossible, trial.events, entriesIn(trial.shown, ['deprecated_at'])[1]]).toEqual([isPossible, [], null]);
  });
});
