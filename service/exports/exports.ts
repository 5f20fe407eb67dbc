import { groupBy, keyBy, omitBy, pick, sortBy } from 'lodash-es';
import {
  type Activity,
  CODES,
  type ExportedFiles,
  type FileRecord,
  type FilterTree,
  type List,
  type ListElement,
  type ListEntry,
  type OrderTerm,
  type Uuid,
} from '../../src/shared/records';
import { escapeFormula } from '../../src/shared/utils/csvFormulas';
import { getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { isTaskDone } from '../../src/shared/utils/entries/tasks';
import { filterAndPage } from '../../src/shared/utils/filters/filterAndPage';
import { manualOrder } from '../../src/shared/utils/views/listData';
import { activityPage } from '../activity/activityPages';
import { bySortOrder } from '../db/sortOrder';
import { listDataOf } from '../entries/responses';
import { taskDataOf } from '../entries/tasks';
import { checklistLines, makeValueTexts } from '../entries/valueTexts';
import { defaultName } from '../lists/defaultNames';
import { categoryOf, isOfCategory, toElement } from '../lists/elements';

interface Selection {
  filter?: FilterTree | null;
  orderBy?: readonly OrderTerm[] | null;
  includeDeprecatedEntries?: boolean;
}

/** Returns what the caller may see of a list: its fields in order, and the selected entries. */
function readList(list: List, { filter, orderBy, includeDeprecatedEntries }: Selection) {
  const data = listDataOf(list);
  const elements = Object.values(data.listElementsByUuid).sort(bySortOrder);
  const order = orderBy?.length ? orderBy : manualOrder;
  const limit = data.listEntries.length;
  return { elements, entries: filterAndPage({ ...data, filter, orderBy: order, limit, allowDeprecated: includeDeprecatedEntries }) };
}

/* ------------------------------------------------------------- whole lists */

export interface ListExport extends Selection {
  dateFormat?: string;
  /** These fields come first. */
  elementOrder?: readonly Uuid[];
  hiddenElements?: readonly Uuid[];
  includeRichText?: boolean;
  includeComments?: boolean;
  includeChecklists?: boolean;
}

function readColumns(list: List, { elementOrder = [], hiddenElements = [], ...selection }: ListExport) {
  const { elements, entries } = readList(list, selection);
  const places = new Map(elementOrder.map((uuid, index) => [uuid, index]));
  const shown = elements.filter(({ uuid }) => !hiddenElements.includes(uuid));
  return { entries, elements: sortBy(shown, ({ uuid }) => places.get(uuid) ?? places.size) };
}

/** Returns the comments on each entry, newest first. */
function commentsByEntry({ id }: List): Partial<Record<number, Activity[]>> {
  const comments: Activity[] = [];
  for (let isThereMore = true; isThereMore; ) {
    const page = activityPage({ listIds: [id] }, { filter: CODES.activityFilters.COMMENTS, skip: comments.length, limit: 1000 });
    comments.push(...page.activities);
    isThereMore = page.thereAreMoreResults;
  }
  return groupBy(
    comments.filter(({ deprecated_at }) => !deprecated_at),
    'listEntryId',
  );
}

const attachmentsOf = ({ enrichments }: Activity) => enrichments.flatMap(({ file, data }) => file?.fileName ?? data?.url ?? []).join(', ');

/** Writes a header row, and a row for each entry. */
export function toCsv(
  list: List,
  { quoted = false, delimiter = ',', ...wanted }: ListExport & { quoted?: boolean; delimiter?: string },
): string {
  const { includeRichText = true, includeComments = true, includeChecklists = true, dateFormat } = wanted;
  const { elements, entries } = readColumns(list, wanted);
  const { textOf, stampText } = makeValueTexts({ list, dateFormat, withMarkup: includeRichText, isExact: true });
  const comments = includeComments ? commentsByEntry(list) : {};
  const commentText = (comment: Activity) => {
    const said = [attachmentsOf(comment), comment.message].filter(Boolean).join('\n');
    return `${comment.userDisplayname ?? ''} (${stampText(comment.created_at)}) > ${said}`;
  };

  const columns: [name: string, read: (entry: ListEntry) => string][] = [
    ['Id', ({ id }) => String(id)],
    ...elements.map((element): [string, (entry: ListEntry) => string] => [element.name, (entry) => textOf(element, entry)]),
  ];
  if (includeChecklists) columns.push([defaultName('Checklists'), (entry) => checklistLines(entry).join('\n')]);
  if (includeComments) columns.push([defaultName('Comments'), ({ id }) => (comments[id] ?? []).map(commentText).join('\n')]);

  const toCell = (text: string) => {
    const harmless = escapeFormula(text);
    return quoted || /["\r\n]/.test(harmless) || harmless.includes(delimiter) ? `"${harmless.replaceAll('"', '""')}"` : harmless;
  };
  const rows = [columns.map(([name]) => name), ...entries.map((entry) => columns.map(([, read]) => read(entry)))];
  return rows.map((cells) => cells.map(toCell).join(delimiter)).join('\r\n');
}

/** Exports the records in the format of the API, without properties that only affect their appearance. */
export function toDocument(list: List, wanted: ListExport): object {
  const { includeComments = true, includeChecklists = true } = wanted;
  const { elements, entries } = readColumns(list, wanted);
  const shown = keyBy(elements, 'uuid');
  const comments = includeComments ? commentsByEntry(list) : {};
  const isLeftOut = (_: unknown, key: string) =>
    (key.charAt(36) === '_' && !shown[key.slice(0, 36)]) || (key === 'checklists' && !includeChecklists);
  return {
    ...pick(list, 'id', 'uuid', 'name', 'description', 'itemName', 'itemNamePlural', 'created_at'),
    elements: elements.map((element) => ({
      ...pick(toElement(element), 'id', 'uuid', 'name', 'description', 'isPrimary', 'elementData'),
      category: categoryOf(element).name,
    })),
    entries: entries.map((entry) => ({
      ...omitBy(entry, isLeftOut),
      ...(includeComments
        ? {
            comments: (comments[entry.id] ?? []).map((comment) => ({
              ...pick(comment, 'uuid', 'created_at', 'userDisplayname', 'message'),
              attachments: attachmentsOf(comment),
            })),
          }
        : {}),
    })),
  };
}

/* ----------------------------------------------------- to read, mail, print */

export interface SimpleExport extends Selection {
  showTaskCheckbox?: boolean;
  dateFormat?: string;
  /** Defaults to all fields. */
  includedElementIds?: readonly number[];
  includeChecklists?: boolean;
}

/** An entry as a plain-text note. */
export interface Note {
  title: string;
  /** Null if it is no task, or if the state was not requested. */
  isDone: boolean | null;
  /** "Name: value" for every field with a value, then the checklists. */
  lines: string[];
}

export function toNotes(list: List, { showTaskCheckbox = true, includeChecklists, includedElementIds, ...wanted }: SimpleExport): Note[] {
  const { elements, entries } = readList(list, wanted);
  const { textOf } = makeValueTexts({ list, ...wanted });
  const task = showTaskCheckbox ? taskDataOf(list) : null;
  const isNoted = (element: ListElement) =>
    // a note does not say when and by whom it was changed, and its checkbox shows the state of a task
    !categoryOf(element).isStatic && element.id !== task?.listElement.id && (includedElementIds?.includes(element.id) ?? true);
  const noted = elements.filter((element) => !element.isPrimary && isNoted(element));
  return entries.map((entry) => ({
    title: entry.displayString || defaultName('Untitled'),
    isDone: task && isTaskDone(entry, task),
    lines: [
      ...noted.flatMap((element) => {
        const text = textOf(element, entry);
        return text ? `${element.name}: ${text}` : [];
      }),
      ...(includeChecklists ? checklistLines(entry) : []),
    ],
  }));
}

export const toPlainNotes = (notes: readonly Note[], delimiter = '\n'): string =>
  notes
    .flatMap(({ title, isDone, lines }) => [
      isDone === null ? title : `[${isDone ? 'x' : ' '}] ${title}`,
      ...lines.map((line) => `  ${line}`),
    ])
    .join(delimiter);

/* ------------------------------------------------------------------- files */

/** Clients create folders and files with these names, so a name must not lead out of its folder, or be used twice. */
function nameFor(taken: object, wanted: string): string {
  const safe = wanted.replace(/[\\/:*?"<>|\u0000-\u001f\u007f]/g, '_').replace(/^[. ]+|(?<![. ])[. ]+$/g, '');
  const ending = /\.\w{1,8}$/.exec(safe)?.[0] ?? '';
  const stem =
    safe
      .slice(0, safe.length - ending.length)
      .slice(0, 100)
      // Windows removes dots at the end
      .replace(ending ? / +$/ : /[. ]+$/, '')
      // an object cannot have this key
      .replace(/^__proto__$/, '_proto_') || '_';
  let name = stem + ending;
  for (let count = 2; Object.hasOwn(taken, name); count++) name = `${stem} (${count})${ending}`;
  return name;
}

/** Returns the files of the entries, by entry and field. Links are left out, since they have no bytes to export. */
export function listFiles(list: List, selection: Selection): ExportedFiles {
  const { elements, entries } = readList(list, selection);
  const fields = elements.filter(isOfCategory('Files'));
  const result: ExportedFiles = {};
  for (const entry of entries) {
    const ofEntry: ExportedFiles[string] = {};
    for (const { uuid, name } of fields) {
      const ofField: Record<string, FileRecord> = {};
      for (const file of getEntryValue(entry, { uuid }, 'filesData') ?? []) {
        if (!file.provider) ofField[nameFor(ofField, file.fileName)] = file;
      }
      if (Object.keys(ofField).length) ofEntry[nameFor(ofEntry, name)] = ofField;
    }
    if (Object.keys(ofEntry).length) result[nameFor(result, entry.displayString || defaultName('Untitled'))] = ofEntry;
  }
  return result;
}
