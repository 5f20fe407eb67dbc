import { type Moment, moment } from '../../shared/dateTime';
import type { AppType, ListElement } from '../../shared/records';
import { findByResourceTag } from '../../shared/utils/entries/tasks';

export type TaskFieldTags = Partial<Record<'title' | 'stage' | 'dueDate' | 'notes' | 'assignments' | 'files' | 'tags', string>>;

/** The task's checkbox only sets two states: to do and done. */
const hasFurtherStates = (stage: ListElement | undefined) =>
  (stage?.elementData?.predefinedCategories?.filter(({ deprecated_at }) => !deprecated_at).length ?? 0) > 2;

/** Finds the fields of a task, even if another edition has tagged them. Only its tags are excluded. */
export function findTaskFields(elements: readonly ListElement[], tags: TaskFieldTags, appType: AppType) {
  const find = (tag: string | undefined, more = {}) => (tag ? findByResourceTag(elements, { tag, ...more }) : undefined);
  const stage = find(tags.stage);
  return {
    title: find(tags.title),
    stage: hasFurtherStates(stage) ? stage : undefined,
    dueDate: find(tags.dueDate),
    notes: find(tags.notes),
    assignments: find(tags.assignments),
    files: find(tags.files),
    tags: find(tags.tags, { appType }),
  };
}

/** Returns the morning of the due date, unless that day is over. */
export function proposeReminderDate(dueDate: string | null | undefined, now: Moment): Moment | undefined {
  const day = dueDate ? moment(dueDate).startOf('day') : undefined;
  return day && !day.isBefore(now, 'day') ? day.hour(9) : undefined;
}
