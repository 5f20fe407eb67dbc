/*
 * Checks which translation id and which values the formatter picks for activities and
 * notifications. Small helpers complete the records, so that a case states only what differs from
 * a plain entry update. The tables compare the id and just the listed values. Two tests also look
 * the ids up in the English sentences, so an activity type that is added without a sentence fails
 * here.
 */
import { expect, test, vi } from 'vitest';
import sentences from '../../localization/en/activity.sentences.json';
import { activityFormatter } from './activityFormatter';
import { activityTypes, notificationTypes } from './constants/activities';
import type { Activity, Notification } from './records';

const { TYPE, CREATED_IN } = activityTypes;
const userSettings = { decimalFormat: 0, dateFormat: 'YYYY-MM-DD', timeFormat: 'HH:mm' } as never;
const base = { type: TYPE.UPDATED_AT, created_in: CREATED_IN.LIST_ENTRY, userId: 1, userDisplayname: 'Ada', listName: 'Plan' };

/**
 * The options are spread last, so a test can replace the empty translateIdHead. With an empty head
 * the id is just the tail, such as UPDATE_ENTRY.CLEAR.
 */
const format = (activity: object, options: object = {}) =>
  activityFormatter.getTranslationParamsForActivity({
    activity: { ...base, ...activity } as Activity,
    translateIdHead: '',
    userSettings,
    ...options,
  });
/**
 * By default label b is added to label a. A case overrides one side or adds bulkAction.
 */
const labels = (change: object) => ({ categories: { valueFromAsStrings: ['a'], valueToAsStrings: ['a', 'b'], ...change } });

// The columns are the tail of the id, the changed data, the expected values and extra options.
// Replacing a by b is neither a pure addition nor a pure removal, so it reads DEFAULT instead of a
// BULK text.
test.each<[string, object, object, object?]>([
  ['BULK.ADD', labels({}), { added: 'b' }],
  ['BULK.REMOVE', labels({ valueToAsStrings: [] }), { removed: 'a' }],
  ['DEFAULT', labels({ valueToAsStrings: ['b'] }), { added: 'b', removed: 'a', to: 'b' }],
  ['BULK.SET', labels({ valueToAsStrings: ['a'], bulkAction: 'set' }), { added: '' }],
  ['MARKED_AS_DONE', labels({ valueToIsDone: true, bulkAction: 'add' }), {}],
  ['CLEAR', { text: { valueFrom: 'old', valueTo: null } }, { to: '' }],
  // an entry without a title was linked
  ['ELEMENT_ONLY', { references: { valueFrom: null, valueTo: ['a'], valueFromAsStrings: [], valueToAsStrings: [''] } }, {}],
  ['ELEMENT_ONLY', { references: { valueFromAsStrings: ['Hall', ''], valueToAsStrings: ['Hall', '', ''] } }, {}],
  ['DEFAULT_FROM', { text: { valueFrom: '<old>', valueTo: null } }, { from: '&lt;old&gt;', to: '' }, { detailed: true }],
  ['DEFAULT', { number: { valueTo: 0 } }, { to: '0.00' }],
  ['UNCHECK', { checked: { valueFrom: true, valueTo: false } }, {}],
  ['ELEMENT_ONLY', {}, {}],
  ['UPDATE_CHECKLISTS', { checklists: { valueFrom: [{ uuid: 'a' }], valueTo: [{ uuid: 'b' }] } }, {}],
  ['CREATE_CHECKLIST', { checklists: { valueTo: [{ uuid: 'b', name: 'Tools' }] } }, { added: 'Tools' }],
])('an entry update reads %s for %j', (tail, changedData, values, options) => {
  // toMatchObject ignores further values, such as the list and the user that come with each text
  // here.
  expect(format({ changedData }, options)).toMatchObject({ translateId: `UPDATE_ENTRY.${tail}`, translateValues: values });
});

test('many added entries and many changed entries have different texts', () => {
  const many = { type: TYPE.BULK_COUNT, created_in: CREATED_IN.LIST, bulk_rowcount: 3 };
  const translateIdHead = 'ACTIVITIES.LIST_ACTIVITIES.';
  expect(format(many, { translateIdHead }).translateId).toBe(`${translateIdHead}UPDATE_ENTRIES_BULK`);
  // isAdded alone switches the text, although the type is still BULK_COUNT.
  const { translateId } = format({ ...many, changedData: { isAdded: true } }, { translateIdHead });
  expect([translateId, Object.keys(sentences)]).toEqual([`${translateIdHead}ADD_ENTRIES_BULK`, expect.arrayContaining([translateId])]);
});

test('values are shortened, escaped once, replaced by defaults if empty, and then wrapped', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // The entry and the element are both missing from the activity. Only the entry has a default, so
  // the element stays empty and is wrapped as two quotes.
  const { translateValues } = format(
    { type: TYPE.CREATED_AT, listName: 'x'.repeat(60), userDisplayname: 'A &amp; <b>' },
    { defaultValues: { entry: 'Untitled' }, wrapValues: { entry: ['[', ']'], element: ['"', '"'], to: ['"', '"'], user: ['?'] } },
  );
  expect(translateValues).toMatchObject({ entry: '[Untitled]', element: '""', user: 'A &amp; &lt;b&gt;' });
  expect(translateValues.list).toMatch(/^x{47}[^x]/);
  // A creation has no value named to, and wrapping must not create one.
  expect(translateValues).not.toHaveProperty('to');
  // The pair for user has one part instead of two, which warns and leaves the name unwrapped.
  expect(warn).toHaveBeenCalledOnce();
});

test('every type of activity has a text in the feed of a user or an organization', () => {
  // Relies on the numbering: the types of organizations start at ADDED_USER_TO_ORGANIZATION, and
  // no other type may have a higher number.
  const isOfOrganization = (type: number) => type >= TYPE.ADDED_USER_TO_ORGANIZATION;
  for (const type of Object.values(TYPE)) {
    const { ORGANIZATION, ...places } = CREATED_IN;
    const translateIdHead = `ACTIVITIES.${isOfOrganization(type) ? 'ORGANIZATION' : 'USER'}_ACTIVITIES.`;
    // Other types are tried in each place except the organization, even in combinations that may
    // not occur.
    for (const created_in of isOfOrganization(type) ? [ORGANIZATION] : Object.values(places)) {
      const { translateId } = format({ type, created_in }, { translateIdHead });
      expect(translateId).not.toContain('INVALID');
      expect(Object.keys(sentences)).toContain(translateId);
    }
  }
});

const ofComment = { activityId: 1, activityType: TYPE.COMMENT, activityCreated_in: CREATED_IN.LIST_ENTRY };
// The first case has no activityId, so its type comes from status. The robot has no senderId and
// no known name, so its id is shown in capitals. In messages an ampersand is escaped even where it
// already starts an entity, unlike in names.
test.each<[string | undefined, object, object]>([
  [
    'NOTIFICATIONS.TEXTS.SUBSCRIPTION.DELETE_LIST',
    { notificationType: notificationTypes.SUBSCRIPTION, status: TYPE.DELETED_AT, activityCreated_in: CREATED_IN.LIST, provider: 'robot' },
    { sender: 'ROBOT' },
  ],
  [
    'NOTIFICATIONS.TEXTS.SUBSCRIPTION.COMMENT_ENTRY',
    { notificationType: notificationTypes.SUBSCRIPTION, ...ofComment, activityMessage: '<b> &lt;' },
    { message: '&lt;b&gt; &amp;lt;' },
  ],
  ['ACTIVITIES.USER_ACTIVITIES.COMMENT_ENTRY', { notificationType: notificationTypes.SUBSCRIPTION, ...ofComment }, {}],
  [
    'NOTIFICATIONS.TEXTS.MENTION_ENTRY',
    { notificationType: notificationTypes.MENTION, listEntryId: 1, senderId: 2, activityMessage: '**<i>** &lt; 2 * 3' },
    { sender: 'Unknown User', message: '&lt;i&gt; &amp;lt; 2 * 3' },
  ],
  [
    'NOTIFICATIONS.TEXTS.REMINDER_OVERDUE_CHECKED',
    { notificationType: notificationTypes.REMINDER, reminderDate: '2001-01-01T10:00:00Z', reminderChecked_at: '2001-01-02' },
    { offset: expect.stringContaining('ago') },
  ],
  [undefined, { notificationType: 99 }, {}],
])('a notification reads %s', (translateId, notification, translateValues) => {
  const result = activityFormatter.getTranslationParamsForNotification({ notification: notification as Notification, userSettings });
  expect(result).toMatchObject({ translateId, translateValues });
});
