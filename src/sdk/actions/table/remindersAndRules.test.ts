/*
 * Runs the actions on board order, reminders and recurrence rules through the shared case table,
 * then tests their failures one by one. No case shows a change early, so the rows have waits in
 * the place of the early state. The state is reduced to sort orders and rules; reminders do not
 * appear in it and are checked through their events and requests.
 */
import { expect, it } from 'vitest';
import type { StateTree } from '../../types';
import { type Case, tryAction, tryCases, waits } from '../testing';

const order = (elementId: number, sortedCategoryIds: number[][]): any => ({ listId: 1, elementId, sortedCategoryIds });
/**
 * List 1 holds one board, element 2, with columns 1 and 2, and one recurrence rule with id 5.
 */
const before: any = { categorySortOrdersPerList: { 1: [order(2, [[1], [2]])] }, recurrenceRulesPerList: { 1: { 5: { id: 5 } } } };
const reminder = { uuid: 'r' };
/**
 * The fields the server adds to the uuid in its answers. The alarmDate is null because the
 * reminder hangs on an element and an offset instead.
 */
const ofReminder = { listId: 1, entryId: 3, elementId: 2, alarmDate: null, offset: '1 day' };
const stamp = '2024-01-01T00:00:00.000Z';

/** Returns the sort orders of the boards, and the recurrence rules. */
const describeState = ({ categorySortOrdersPerList, recurrenceRulesPerList }: StateTree) =>
  [
    categorySortOrdersPerList[1].map(({ elementId, sortedCategoryIds }) => `${elementId}:${JSON.stringify(sortedCategoryIds)}`),
    Object.values(recurrenceRulesPerList[1] as any).map(({ id, deprecated_at }: any) => `${id}${deprecated_at ? '-' : ''}`),
  ].join(' | ');
/**
 * The unchanged state as text. A rule with deprecated_at gets a trailing minus, so 5 becomes 5-
 * after deprecation: the rule stays in the state although its event says removed.
 */
const same = '2:[[1],[2]] | 5';

// biome-ignore format: a table
const cases: Case[] = [
  ['SORT_CATEGORIES', { listId: 1, elementId: 2 }, before, { beforeAnchorId: -1, toSortId: [2] }, [[2], [1], []],
    'put lists/1/elements/2/kanbanSort {"beforeAnchorId":-1,"toSortId":[2]}', waits, '', '2:[[2],[1],[]] | 5', 'CATEGORY_SORT_ORDER {"listId":1,"elementId":2} changed: 2'],
  ['SORT_CATEGORIES', { listId: 1, elementId: 4 }, before, { beforeAnchorId: [3], toSortId: [4] }, [[3], [4]],
    'put lists/1/elements/4/kanbanSort {"beforeAnchorId":[3],"toSortId":[4]}', waits, '', '2:[[1],[2]],4:[[3],[4]] | 5', 'CATEGORY_SORT_ORDER {"listId":1,"elementId":4} changed: 4'],
  ['CREATE_REMINDER', reminder, before, { listId: 1, entryId: 3, elementId: 2, offset: '1 day' }, [{ ...reminder, ...ofReminder }],
    'post users/me/reminders {"reminders":[{"uuid":"r","listId":1,"entryId":3,"elementId":2,"offset":"1 day","alarmDate":null}]}', waits, '', same, 'REMINDERS {} added: r'],
  ['UPDATE_REMINDER', reminder, before, { timeToPostpone: 'forever' }, { ...reminder, ...ofReminder },
    'put reminders/r {"timeToPostpone":"forever"}', waits, '', same, 'REMINDERS {} changed: r'],
  ['DEPRECATE_REMINDER', reminder, before, undefined, reminder,
    'delete reminders/r', waits, '', same, 'REMINDERS {} removed: r'],
  ['CREATE_RECURRENCE_RULE', { listId: 1 }, before, { elementId: 2, entryId: 3, rule: { interval: 1 } }, { id: 6, listId: 1 },
    'post lists/1/elements/2/entries/3/recurrence/rules {"interval":1}', waits, '', '2:[[1],[2]] | 5,6', 'RECURRENCE_RULES {"listId":1} added: 6'],
  ['DEPRECATE_RECURRENCE_RULE', { listId: 1, id: 5 }, before, { deprecateEntries: true }, { id: 5, deprecated_at: stamp },
    'delete lists/1/recurrence/rules/5 {"deprecateEntries":true}', waits, '', '2:[[1],[2]] | 5-', 'RECURRENCE_RULES {"listId":1} removed: 5'],
];
tryCases(cases, describeState);

it('sends no reminder without a time', async () => {
  // Neither elementId nor alarmDate is given, so both become null and save throws before it
  // reaches the server.
  const { error, requests, message } = await tryAction('CREATE_REMINDER', { identifiers: reminder, payload: { listId: 1, entryId: 3 } });
  // The empty request list is the point: the error must come before any fetch. The thrown text and
  // the translated message for the user are separate things.
  expect([error.message, requests]).toEqual(['Reminder payload needs either an elementId or alarmDate.', []]);
  expect(message).toEqual({ translateId: 'REMINDERS.REMINDER_MODAL.SAVE_ERROR' });
});

it('the error message for a board uses the name that the list gives to its entries', async () => {
  const lists: any[] = [{ id: 1, itemNamePlural: 'Tasks' }];
  const sort = { identifiers: { listId: 1, elementId: 2 }, payload: { beforeAnchorId: -1, toSortId: [2] } };
  // The same action fails to find a list in the first state and finds list 1 in the second. The
  // callback is async, so names holds promises, which Promise.all resolves in the original order.
  const names = [{}, { workspacesWithLists: [{ id: 1, lists }] as any }].map(
    async (held) => (await tryAction('SORT_CATEGORIES', { ...sort, before: held })).message,
  );
  // Only the entry name is compared; toMatchObject ignores the translateId and other fields of the
  // message.
  expect(await Promise.all(names)).toMatchObject(['', 'Tasks'].map((entryNamePlural) => ({ translateValues: { entryNamePlural } })));
});
