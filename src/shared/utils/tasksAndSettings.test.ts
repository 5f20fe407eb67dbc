import { expect, test } from 'vitest';
import { notificationTypes } from '../constants/activities';
import { decimalFormats } from '../constants/formats';
import { taskStatus } from '../constants/lists';
import { moment } from '../dateTime';
import { ELEMENT_CATEGORIES, type ResourceTag } from '../records';
import {
  buildListEmailAddress,
  getPossibleTaskElements,
  getTaskData,
  getTaskProgress,
  getTaskStatusForEntry,
  isTaskList,
  isTaskListInAnyApp,
  keyByResourceTag,
} from './entries/tasks';
import { getNotificationTriggerTypeId } from './notifications';
import { getLocalizedUserSettings } from './regionalSettings';
import { getAppSettingsWithDefaults, getUserSettingsForAppWithDefaults, getUserSettingsWithDefaults } from './settings';

const tags = (...names: string[]): ResourceTag[] => names.map((tag) => ({ appType: 'pemmo', tag }));
const stage: any = {
  uuid: 's',
  elementcategory: ELEMENT_CATEGORIES.find(({ name }) => name === 'Categories')?.id,
  resourceTags: tags('stage'),
  elementData: {
    predefinedCategories: [
      { id: 1, resourceTags: tags('todo') },
      { id: 2, resourceTags: tags('done') },
    ],
  },
};
const list = { resourceTags: tags('list') };
const elementcategories = ELEMENT_CATEGORIES;

test('a list is a task list in the edition for which it has the tag', () => {
  expect(['pemmo', 'fendra', 'quessa', 'unknown'].map((appType) => isTaskList({ list, appType }))).toEqual([true, false, false, false]);
  // Every plain object inherits toString, so a lookup by tag must not find inherited members.
  expect([isTaskListInAnyApp({ list }), isTaskListInAnyApp({ list: { resourceTags: tags('toString') } })]).toEqual([true, false]);
  expect(keyByResourceTag([stage, list], { appType: 'pemmo' })).toEqual({ stage, list });

  const taskData = getTaskData({ list, elementcategories, listElements: [stage], appType: 'pemmo' });
  expect(taskData).toMatchObject({ listElementKey: 's_categories', todo: { id: 1 }, done: { id: 2 } });
  expect(getTaskData({ list, elementcategories, listElements: [], appType: 'pemmo' })).toBe(null);
  expect(getPossibleTaskElements({ elementcategories, listElements: [stage, { ...stage, elementData: {} }] })).toEqual([stage]);

  // Only the three entries with nothing but category 2 are done; one that also has category 1 is
  // not. Empty, null and missing values still count as tasks, so 3 of 8 gives 37.5, rounded to 38.
  const entries = [[2], [2], [2], [1, 2], [1], [], null, undefined].map((value) => ({ s_categories: value }));
  expect(getTaskProgress({ taskData, listEntries: entries })).toEqual({ all: 8, done: 3, percentage: 38 });
  expect(getTaskProgress({ taskData: null, listEntries: entries })).toEqual({ all: 0, done: 0, percentage: 0 });
});

test('the status of a task according to its dates', () => {
  const now = moment('2024-03-05T12:00:00');
  const taskData = { listElementKey: 's_categories', done: { id: 2 } };
  const status = (entry: object) => getTaskStatusForEntry({ entry: entry as any, dateElement: { uuid: 'd' }, taskData, now });
  expect(status({ d_date: '2024-03-04', d_endDate: '2024-03-06' })).toBe(taskStatus.dueToday);
  expect(status({ d_date: '2024-03-05' })).toBe(taskStatus.dueToday);
  // Four days from 1 March end with 4 March, so at noon on the 5th the task is overdue. A date
  // without a time lasts its whole day, which is why 5 March itself is still due today.
  expect(status({ d_date: '2024-03-01', d_duration: '4 day' })).toBe(taskStatus.overdue);
  expect(status({ d_date: '2024-03-06' })).toBe(taskStatus.upcoming);
  expect(status({ d_date: null })).toBe(taskStatus.unscheduled);
  // The done category is enough without any date, although an entry that has no date would
  // otherwise be unscheduled.
  expect(status({ s_categories: [2] })).toBe(taskStatus.completed);
});

test('the e-mail address of a list', () => {
  const [address, host] = buildListEmailAddress({ creator: 'anna', listId: 7, hash: 'h4sh' }).split('@');
  expect([address, Boolean(host)]).toEqual(['anna+7+h4sh', true]);
  // With an assignee the address has four parts before the host, and the assignee comes second.
  // The plus signs are escaped because they mean repetition in a pattern.
  expect(buildListEmailAddress({ creator: 'anna', assignee: 'bob', listId: 7, hash: 'h4sh', env: 'production' })).toMatch(
    /^anna\+bob\+7\+h4sh@/,
  );
});

test.each([
  ['de', 'de-DE', 'DD.MM.YYYY', 'HH:mm', 'monday', 'COMMA'],
  ['en', 'en-US', 'MM/DD/YYYY', 'h:mm A', 'sunday', 'POINT'],
  ['en', 'en-GB', 'DD/MM/YYYY', 'HH:mm', 'monday', 'POINT'],
  ['ja', 'ja', 'YYYY/MM/DD', 'HH:mm', 'sunday', 'POINT'],
  // users of a language that we do not support keep the formats of their region, and a selected language has its own default region
  ['en', 'nl-NL', 'DD/MM/YYYY', 'HH:mm', 'monday', 'COMMA'],
  ['de', 'en-US', 'DD.MM.YYYY', 'HH:mm', 'monday', 'COMMA'],
  ['en', 'en-US@posix', 'MM/DD/YYYY', 'h:mm A', 'sunday', 'POINT'],
])('the default settings for %s in a browser with %s', (language, browser, dateFormat, timeFormat, startOfTheWeek, sign) => {
  const decimalFormat = decimalFormats[`DECIMAL_${sign as 'POINT' | 'COMMA'}`];
  expect(getLocalizedUserSettings(language, [browser])).toEqual({ language, dateFormat, timeFormat, startOfTheWeek, decimalFormat });
});

test('missing settings have default values', () => {
  const { DECIMAL_POINT } = decimalFormats;
  const rest = { decimalFormat: DECIMAL_POINT, startOfTheWeek: 'monday' };
  // The time format follows from the date format: the default MM/DD/YYYY goes with a 12-hour
  // clock, while a stored DD.MM.YYYY brings HH:mm.
  expect(getUserSettingsWithDefaults({ userSettings: {} })).toEqual({ dateFormat: 'MM/DD/YYYY', timeFormat: 'h:mm A', ...rest });
  expect(getUserSettingsWithDefaults({ userSettings: { dateFormat: 'DD.MM.YYYY' } })).toEqual({
    dateFormat: 'DD.MM.YYYY',
    timeFormat: 'HH:mm',
    ...rest,
  });
});

test('each edition has separate settings', () => {
  const stored: any = { workspaceActivityFilter: 0, soundEnabled: null, notificationSettings: { mentions: { toast: true, email: false } } };
  const pemmo = getAppSettingsWithDefaults({ appSettings: structuredClone(stored), appType: 'pemmo' });
  // The stored 0 is replaced by 1, but null is kept for soundEnabled, so null does not count as
  // missing there.
  expect(pemmo).toMatchObject({ workspaceActivityFilter: 1, soundEnabled: null, userTagsSettings: {}, taskAddonInfoDismissed: true });
  // Only the missing channels become true; the stored false for email stays.
  expect(pemmo.notificationSettings.mentions).toEqual({
    email: false,
    toast: true,
    notification: true,
    desktopNotification: true,
    pushNotification: true,
  });
  expect(pemmo.smartListsVisibility?.[15]).toBe('visible');

  const murmo = getAppSettingsWithDefaults({ appSettings: { ...structuredClone(stored), chats: [{ muted_at: 'x' }] }, appType: 'murmo' });
  // The stored toast is true, but in this edition the result is false all the same.
  expect(murmo.notificationSettings.mentions?.toast).toBe(false);
  expect(murmo.notificationSettings.activities).toMatchObject({ email: false, desktopNotification: true, notification: true });
  expect(murmo.chats).toMatchObject([{ muted_at: 'x', pinned_at: null, chatNotifications: 'all' }]);

  // users must not share the same default object
  getAppSettingsWithDefaults({ appType: 'fendra' }).recentListShortIds.push('x');
  expect(getAppSettingsWithDefaults({ appType: 'fendra' }).recentListShortIds).toEqual([]);

  // The language de does not influence the date format here, which is the general default and not
  // one localized for the user.
  const all = getUserSettingsForAppWithDefaults({ userSettings: { notificationSettings: {}, language: 'de' }, appType: 'fendra' });
  expect(all).toMatchObject({ notificationSettings: {}, language: 'de', soundEnabled: true, dateFormat: 'MM/DD/YYYY' });
});

test('the group of settings for a notification', () => {
  const { REMINDER, MENTION, SUBSCRIPTION, LIST_SHARE } = notificationTypes;
  // A subscription is split by activityType: 7 belongs to the comments and 2 to the activities.
  // Sharing a list has no group of its own and falls under general.
  expect(
    [
      { notificationType: REMINDER },
      { notificationType: MENTION },
      { notificationType: SUBSCRIPTION, activityType: 7 as const },
      { notificationType: SUBSCRIPTION, activityType: 2 as const },
      { notificationType: LIST_SHARE },
    ].map(getNotificationTriggerTypeId),
  ).toEqual(['reminders', 'mentions', 'comments', 'activities', 'general']);
});
