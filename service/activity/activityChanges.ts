import { isEqual, keyBy } from 'lodash-es';
import { textTypes } from '../../src/shared/constants/texts';
import {
  type ActivityType,
  type Checklist,
  CODES,
  type ElementCategoryName,
  type List,
  type ListElement,
  type PredefinedCategory,
  type ValueChange,
} from '../../src/shared/records';
import { getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { isTaskDone } from '../../src/shared/utils/entries/tasks';
import { toPlainText } from '../../src/shared/utils/plainText';
import { toUser } from '../auth/people';
import { users } from '../db/tables';
import type { StoredEntry } from '../entries/store';
import { taskDataOf } from '../entries/tasks';
import { files } from '../files/files';
import { categoryOf, elementsOf } from '../lists/elements';

const { activityTypes } = CODES;

/** An entry in the change log. */
export interface LoggedChange {
  type: ActivityType;
  element?: ListElement;
  changedData: Record<string, unknown>;
}

/** The field values that are logged, each with its key in the change log. Values derived from others are not logged. */
const loggedValues: Partial<Record<ElementCategoryName, [key: string, ...suffixes: string[]]>> = {
  Textfield: ['text', 'text'],
  Number: ['number', 'number'],
  Link: ['link', 'link'],
  Date: ['date', 'date', 'hasTime', 'endDate', 'duration'],
  Checkbox: ['checked', 'checked'],
  Categories: ['categories', 'categories'],
  Persons: ['persons', 'persons'],
  Files: ['files', 'files'],
  References: ['references', 'references'],
  Subentries: ['references', 'references'],
  Dependencies: ['references', 'references'],
};

/** Returns the names of the records that a value refers to. Names of entries are looked up when the log is read. */
function namesOf(key: string, element: ListElement, value: unknown): string[] | undefined {
  const ids = (value ?? []) as number[];
  if (key === 'categories') {
    const options = keyBy(element.elementData.predefinedCategories as PredefinedCategory[], 'id');
    return ids.flatMap((id) => options[id]?.name ?? []);
  }
  if (key === 'persons') return users.where({ id: ids }).map((user) => toUser(user, { withEmail: false }).displayname);
  if (key === 'files') return files.where({ id: ids }).map(({ fileName }) => fileName);
  return undefined;
}

/** Logs formatted text without its tags. The stored value keeps them, so that the change can be undone. */
function readText(element: ListElement, entry: StoredEntry, text: unknown) {
  const isHtml = getEntryValue(entry, element, 'textType') === textTypes.HTML;
  return isHtml && typeof text === 'string' ? toPlainText(text, textTypes.HTML) : undefined;
}

function describeValue(list: List, element: ListElement, before: StoredEntry, entry: StoredEntry): LoggedChange | null {
  const [key, ...suffixes] = loggedValues[categoryOf(element).name] ?? [];
  if (!key) return null;
  const valueOf = (source: StoredEntry) => {
    const values = suffixes.map((suffix) => [suffix, source[`${element.uuid}_${suffix}`] ?? null]);
    return suffixes.length > 1 ? Object.fromEntries(values) : values[0][1];
  };
  const change: ValueChange = { valueFrom: valueOf(before), valueTo: valueOf(entry) };
  if (isEqual(change.valueFrom, change.valueTo)) return null;
  if (key === 'text') {
    const [from, to] = [readText(element, before, change.valueFrom), readText(element, entry, change.valueTo)];
    Object.assign(change, from !== undefined && { valueFromAsString: from }, to !== undefined && { valueToAsString: to });
  }
  const [valueFromAsStrings, valueToAsStrings] = [namesOf(key, element, change.valueFrom), namesOf(key, element, change.valueTo)];
  if (valueToAsStrings) Object.assign(change, { valueFromAsStrings, valueToAsStrings });
  const task = key === 'categories' ? taskDataOf(list) : null;
  if (task?.done && task.listElement.id === element.id) {
    Object.assign(change, { valueFromIsDone: isTaskDone(before, task), valueToIsDone: isTaskDone(entry, task) });
  }
  return { type: activityTypes.UPDATED_AT, element, changedData: { [key]: change } };
}

type Item = Checklist['items'][number];

/** Logs a single changed item as such, and several items as one change of the checklist. */
function describeItems(before: Checklist, after: Checklist): LoggedChange | null {
  const checklist = { uuid: after.uuid, name: after.name };
  const idOf = ({ uuid, text }: Item) => uuid ?? text;
  const [former, present] = [keyBy(before.items, idOf), keyBy(after.items, idOf)];
  const changes: [keyof typeof activityTypes, object][] = [
    ...after.items
      .filter((item) => !former[idOf(item)])
      .map((checklistItem): [keyof typeof activityTypes, object] => ['ADDED_CHECKLIST_ITEM', { checklistItem }]),
    ...before.items
      .filter((item) => !present[idOf(item)])
      .map((checklistItem): [keyof typeof activityTypes, object] => ['REMOVED_CHECKLIST_ITEM', { checklistItem }]),
  ];
  for (const item of after.items) {
    const old = former[idOf(item)];
    if (old && old.text !== item.text) changes.push(['CHANGED_CHECKLIST_ITEM_TEXT', { from: { text: old.text }, to: { text: item.text } }]);
    if (old && old.checked !== item.checked)
      changes.push([item.checked ? 'CHECKED_CHECKLIST_ITEM' : 'UNCHECKED_CHECKLIST_ITEM', { checklistItem: item }]);
  }
  if (!changes.length) return null;
  const [type, data] = changes.length > 1 ? (['UPDATED_MULTIPLE_CHECKLIST_ITEMS', {}] as const) : changes[0];
  return { type: activityTypes[type], changedData: { checklist, checklistItemsFrom: before.items, ...data } };
}

function describeChecklists(before: readonly Checklist[], after: readonly Checklist[]): LoggedChange[] {
  const [former, present] = [keyBy(before, 'uuid'), keyBy(after, 'uuid')];
  const describe = (type: ActivityType, { uuid, name }: Checklist, more: object = {}): LoggedChange => ({
    type,
    changedData: { checklist: { uuid, name }, ...more },
  });
  return [
    ...after.filter(({ uuid }) => !former[uuid]).map((checklist) => describe(activityTypes.ADDED_CHECKLIST, checklist)),
    ...before
      .filter(({ uuid }) => !present[uuid])
      .map((checklist) => describe(activityTypes.REMOVED_CHECKLIST, checklist, { checklistItemsFrom: checklist.items })),
    ...after.flatMap((checklist) => {
      const old = former[checklist.uuid];
      if (!old) return [];
      const names = { from: { name: old.name }, to: { name: checklist.name } };
      const items = describeItems(old, checklist);
      return [
        ...(old.name === checklist.name ? [] : [describe(activityTypes.CHANGED_CHECKLIST_NAME, checklist, names)]),
        ...(items ? [items] : []),
      ];
    }),
  ];
}

/** Returns the change log of an edited entry: one line for each field and checklist. */
export function describeChanges(list: List, before: StoredEntry, entry: StoredEntry, changedKeys: readonly string[]): LoggedChange[] {
  const uuids = new Set(changedKeys.filter((key) => key.charAt(36) === '_').map((key) => key.slice(0, 36)));
  const changed = elementsOf(list.id).filter(({ uuid }) => uuids.has(uuid));
  return [
    ...changed.flatMap((element) => describeValue(list, element, before, entry) ?? []),
    ...(changedKeys.includes('checklists') ? describeChecklists(before.checklists ?? [], entry.checklists ?? []) : []),
  ];
}
