import '../../shared/dateLocales';
import { expect, test } from 'vitest';
import { activityTypes } from '../../shared/constants/activities';
import { moment } from '../../shared/dateTime';
import type { Activity, ActivityPage } from '../../shared/records';
import { getFormerChecklists, getFormerValues, revertItems, revertText } from '../feed/undo';
import { makeActivityPages } from './activityPages';
import { getDayTitle, getGroupedReactions, getRowLayout } from './chatRows';
import { toLinkCard } from './linkCard';
import { findMentionAtCaret } from './mentions';

const { COMMENT, UPDATED_AT } = activityTypes.TYPE;
const comment = (id: number, more: object = {}) =>
  ({
    id,
    uuid: `u${id}`,
    type: COMMENT,
    userId: 2,
    listId: 1,
    created_at: new Date(Math.floor(id / 7) * 1000).toISOString(),
    ...more,
  }) as Activity;

test('paging through 5,000 comments skips none, although events add new, old and queued ones', async () => {
  const stored = Array.from({ length: 5000 }, (_, index) => comment(5000 - index));
  const pages = makeActivityPages(async ({ skip, limit }) => ({
    activities: stored.slice(skip, skip + limit),
    thereAreMoreResults: skip + limit < stored.length,
    total: stored.length,
  }));
  await pages.reload(100);
  pages.merge([comment(9000, { id: undefined })]);
  for (let round = 1; pages.thereAreMoreResults$.getValue(); round++) {
    stored.unshift(comment(5000 + round));
    pages.merge([stored[0], comment(round)]);
    await pages.loadMore(100);
  }
  expect(pages.activities$.getValue()).toHaveLength(stored.length + 1);
});

test('data from an event during a request is kept, and a reload drops an older response', async () => {
  const responses: ((activities: Activity[]) => void)[] = [];
  const pages = makeActivityPages(
    () =>
      new Promise<ActivityPage>((resolve) => responses.push((activities) => resolve({ activities, thereAreMoreResults: false, total: 0 }))),
  );
  const loads = [pages.reload(25), pages.reload(25)];
  pages.merge([comment(1, { message: 'edited' })]);
  pages.remove([comment(2)]);
  responses[1]([comment(2), comment(1)]);
  responses[0]([comment(3)]);
  await Promise.all(loads);
  expect(pages.activities$.getValue()).toEqual([comment(1, { message: 'edited' })]);
});

test('a refresh drops what the server has erased, but no older pages and queued comments', async () => {
  let stored = [6, 5, 4, 3, 2, 1].map((id) => comment(id));
  const pages = makeActivityPages(async ({ skip, limit }) => ({
    activities: stored.slice(skip, skip + limit),
    thereAreMoreResults: skip + limit < stored.length,
    total: stored.length,
  }));
  await pages.reload(3);
  await pages.loadMore(3);
  pages.merge([comment(9, { id: undefined })]);
  stored = [comment(7), ...stored.filter(({ id }) => id !== 5)];
  await pages.refresh(3);
  expect(pages.activities$.getValue().map(({ uuid }) => uuid)).toEqual(['u7', 'u6', 'u4', 'u9', 'u3', 'u2', 'u1']);
});

const context = { hasEntry: false, hasList: true, currentUserId: 1, isPrivateChat: false, isOnPhone: false, availableWidth: 975 };
const ofEntry = { listEntryUUID: 'e' };

test.each<[string, object, object | undefined, object, string[]]>([
  ['the first of a day', {}, undefined, {}, ['showArrow', 'showUserName', 'showProfileImage']],
  ['the same author again', {}, {}, {}, []],
  ['an own comment', { userId: 1 }, {}, {}, ['showArrow']],
  ['a narrow chat, after a change', {}, { type: UPDATED_AT }, { availableWidth: 974 }, ['showArrow', 'showUserName']],
  ['a phone', {}, undefined, { isOnPhone: true }, ['showUserName']],
  ['a comment of an entry', ofEntry, {}, {}, ['showUserName', 'showPrefix']],
  ['the same entry again', ofEntry, ofEntry, {}, []],
  ['a change', { type: UPDATED_AT }, undefined, {}, []],
])('the row of %s', (_name, row, previous, overrides, shown) => {
  const layout = getRowLayout(comment(2, row), previous && comment(1, previous), {
    ...context,
    hasVoiceMessage: () => false,
    ...overrides,
  });
  expect(Object.entries(layout).flatMap(([key, value]) => (value && key.startsWith('show') ? [key] : []))).toEqual(shown);
});

test("reactions are grouped by emoji, with the user's own first", () => {
  const [rocket, other, own] = [
    ['🚀', 2],
    ['👍', 2],
    ['👍', 1],
  ].map(([emoji, userId]) => ({ uuid: '', emoji: String(emoji), userId: Number(userId) }));
  expect(getGroupedReactions([rocket, other, own], 1)).toEqual([
    { emoji: '👍', currentUserReacted: true, displayString: '2', reactions: [own, other] },
    { emoji: '🚀', currentUserReacted: false, displayString: '', reactions: [rocket] },
  ]);
});

test.each([
  ['@ad', 3, 'ad'],
  ['hi @ there', 4, ''],
  ['やあ ＠ad', 6, 'ad'],
  ['ada@example.com', 6, undefined],
  ['@ada ', 5, undefined],
])('the mention in "%s" at %i', (text, caret, query) => expect(findMentionAtCaret(text, caret)?.query).toBe(query));

test('a link card opens and shows only web URLs', () => {
  expect(toLinkCard({ url: 'javascript:alert(1)', metadata: { image: 'data:image/png,x' } })).toMatchObject({
    href: undefined,
    backgroundImage: undefined,
  });
  expect(toLinkCard({ url: 'example.com:8080/a', metadata: { image: 'https://example.com/?a=\\"),url(x' } })).toMatchObject({
    href: 'https://example.com:8080/a',
    backgroundImage: 'url("https://example.com/?a=%5C%22),url(x")',
  });
});

test('undo restores every part of a date, and a checklist that has been removed since', () => {
  const parts = { date: '2024-05-01', hasTime: false, endDate: '2024-05-03', duration: null };
  expect(getFormerValues('f', { date: { valueFrom: parts } })).toMatchObject({ f_date: '2024-05-01', f_endDate: '2024-05-03' });
  expect(getFormerValues('f', { date: {} })).toEqual({ f_date: null, f_hasTime: false, f_endDate: null, f_duration: null });
  const other = { uuid: 'a', name: 'A', items: [], shouldCheckedItemsBeHidden: true };
  expect(getFormerChecklists([other], { checklist: { uuid: 'b', name: 'B' }, checklistItemsFrom: [] })).toEqual([
    other,
    { uuid: 'b', name: 'B', items: [] },
  ]);
});

test.each([
  ['a line', 'One\nTwo', 'One\nTwo!', 'Zero\nOne or more\nTwo!', 'Zero\nOne or more\nTwo'],
  ['a text that was emptied', 'One', null, null, 'One'],
  ['the first words of a text', null, 'One', 'One\nTwo', 'Two'],
  ['nothing else', null, 'One', 'One', null],
  ['what somebody has replaced since', 'One', 'Two', 'Three', undefined],
])('undo takes back the change of a text, and keeps what was written since: %s', (_name, valueFrom, valueTo, text, expected) => {
  expect(revertText('f', { valueFrom, valueTo }, { f_text: text } as never)?.f_text).toBe(expected);
});

test.each([
  ['who was added', null, [1], [1, 2], {}, [2]],
  ['who was removed', [1, 2], [2], [2, 3], {}, [1, 2, 3]],
  ['the only one', null, [1], [1], {}, null],
  ['who has been removed since', null, [1], [2], {}, undefined],
  ['a single choice', [1], [2], [2], { multiple: false }, [1]],
  ['a single choice that somebody has replaced since', [1], [2], [3], { multiple: false }, undefined],
])(
  'undo takes back the change of people, labels and references, and keeps the others: %s',
  (_name, valueFrom, valueTo, held, elementData, expected) => {
    const reverted = revertItems({ uuid: 'f', elementData } as never, 'persons', { valueFrom, valueTo }, { f_persons: held } as never);
    expect(reverted?.f_persons).toEqual(expected);
  },
);

test.each([
  ['en', 'Mo. 02. March 2020'],
  ['de', 'Mo., 2. März 2020'],
  ['es', 'lun, 2 de marzo de 2020'],
  ['ja', '2020年3月2日(月)'],
])('the title of a day in %s is %s', (language, expected) => {
  moment.locale(language);
  expect(getDayTitle('2020-03-02', String)).toBe(expected);
  moment.locale('en');
});
