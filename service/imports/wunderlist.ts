/*
 * Checks the content of an uploaded Wunderlist export and converts it into the lists that the task
 * import builds. The checks reject malformed data first, so the conversion only has to handle
 * absent and null values. Completed flags become booleans, several notes become one text, and
 * subtasks become a checklist.
 */
import { moment } from '../../src/shared/dateTime';
import { boolean, type Check, fields, listOf, optional, orNull, record, text } from '../http/parameters';
import type { ImportedList } from './taskLists';

/**
 * Accepts a field that is left out as well as one that is null.
 */
const maybe = <Value>(check: Check<Value>) => optional(orNull(check));

const task = fields({
  title: text,
  completed: maybe(boolean),
  dueDate: maybe(text),
  notes: maybe(listOf(fields({ content: maybe(text) }))),
  subtasks: maybe(listOf(fields({ title: text, completed: maybe(boolean) }))),
});
const exportedLists = listOf(
  fields({ title: text, folder: maybe(fields({ directoryPath: text, title: text })), tasks: maybe(listOf(task, 100_000)) }),
  500,
);

/**
 * Keeps the folder beside the list, so that lists can be grouped into workspaces.
 */
export interface ExportedList extends ImportedList {
  folder?: { directoryPath: string; title: string } | null;
}

/** Due dates are days, but the export adds a time. */
function toDay(dueDate: string | null | undefined) {
  // '2026-03-04T00:00:00' becomes '2026-03-04'.
  const day = dueDate?.slice(0, 10);
  // Parsing is strict, so a missing date or an impossible one such as 2026-02-30 gives undefined,
  // and the task is kept without a due date.
  return moment(day, 'YYYY-MM-DD', true).isValid() ? day : undefined;
}

/** The lists of an export file, under `wunderlistData` or as the whole body. */
export const wunderlistExport: Check<ExportedList[]> = (body, name) =>
  exportedLists(Array.isArray(body) ? body : record(body ?? {}, name).wunderlistData, 'wunderlistData').map(({ title, folder, tasks }) => ({
    name: title,
    folder,
    tasks: (tasks ?? []).map(({ title, completed, dueDate, notes, subtasks }) => ({
      title,
      isDone: Boolean(completed),
      dueDate: toDay(dueDate),
      notes: notes?.flatMap(({ content }) => content ?? []).join('\n\n') || undefined,
      checklist: subtasks?.map(({ title, completed }) => ({ text: title, checked: Boolean(completed) })),
    })),
  }));
