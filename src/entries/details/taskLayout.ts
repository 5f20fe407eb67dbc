import { type Moment, moment } from '../../shared/dateTime';
import type { AppType, ListElement } from '../../shared/records';
import { findByResourceTag } from '../../shared/utils/entries/tasks';

export type TaskFieldTags = Partial<Record<'title' | 'dueDate' | 'notes' | 'assignments' | 'files' | 'tags', string>>;

/** The fields of a task count whichever edition has tagged them, except its tags. */
export function findTaskFields(elements: readonly ListElement[], tags: TaskFieldTags, appType: AppType) {
  const find = (tag: string | undefined, more = {}) => (tag ? findByResourceTag(elements, { tag, ...more }) : undefined);
  return {
    title: find(tags.title),
    dueDate: find(tags.dueDate),
    notes: find(tags.notes),
    assignments: find(tags.assignments),
    files: find(tags.files),
    tags: find(tags.tags, { appType }),
  };
}

/** The morning of the due day, unless that day is over. */
export function proposeReminderDate(dueDate: string | null | undefined, now: Moment): Moment | undefined {
  const day = dueDate ? moment(dueDate).startOf('day') : undefined;
  return day && !day.isBefore(now, 'day') ? day.hour(9) : undefined;
}
