/*
 * Checks how a reminder date is proposed from a due date, and which list elements are accepted as
 * task fields.
 */
import { expect, it } from 'vitest';
import { moment } from '../../shared/dateTime';
import type { ListElement } from '../../shared/records';
import { findTaskFields, proposeReminderDate } from './taskLayout';

// With the clock fixed at noon on 12 March, a due date on the day before gives no proposal. Later
// ones give 09:00 on the due day, whether or not they carry a time.
it.each([
  [null, undefined],
  ['2025-03-11', undefined],
  ['2025-03-12T15:00', '12 09:00'],
  ['2025-03-20', '20 09:00'],
])('proposeReminderDate for the due date %s is %s', (dueDate, expected) => {
  expect(proposeReminderDate(dueDate, moment('2025-03-12T12:00'))?.format('DD HH:mm')).toBe(expected);
});

it('findTaskFields accepts the fields of another edition, except its tags', () => {
  const elements = ['title', 'tags'].map((tag) => ({ name: tag, resourceTags: [{ appType: 'corvano', tag }] }) as ListElement);
  const { title, tags } = findTaskFields(elements, { title: 'title', tags: 'tags' }, 'pemmo');
  expect([title?.name, tags]).toEqual(['title', undefined]);
});

// The tag matches in both rows, so only the names of the states decide whether the field is
// accepted.
it.each([
  [['Planned', 'In progress', 'Finished'], 'Stage'],
  [['To do', 'Done'], undefined],
])('findTaskFields shows the states %j as the field %s', (names, expected) => {
  const elementData = { predefinedCategories: names.map((name) => ({ name, deprecated_at: null })) };
  const stage = { name: 'Stage', resourceTags: [{ appType: 'pemmo', tag: 'stage' }], elementData } as unknown as ListElement;
  expect(findTaskFields([stage], { stage: 'stage' }, 'pemmo').stage?.name).toBe(expected);
});
