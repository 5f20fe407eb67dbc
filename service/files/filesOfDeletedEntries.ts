import { CODES, type List } from '../../src/shared/records';
import { activities, type StoredActivity } from '../activity/activities';
import { automations } from '../automations/store';
import { elements, groups, lists, organizations, views, workspaces } from '../db/tables';
import { filesIn } from '../entries/idMapping';
import { entriesWithFiles, getEntry, type StoredEntry } from '../entries/store';
import { syncFiles } from '../http/pushes';
import { allElementsOf } from '../lists/elements';
import { filters } from '../lists/filters';
import { backgrounds } from './backgrounds';
import { isPictureOf } from './downloads';
import { dropFromComments } from './entryFiles';
import { deleteFile, files } from './files';

/** Besides entries and activities, everything with pictures, or with texts in which users can link to any file. Add new tables of this kind. */
const otherTables = [automations, backgrounds, elements, filters, groups, lists, organizations, views, workspaces];

/** How stored records name files: in texts, in comments and backgrounds, and in fields. */
const references = /\/files\/([\w-]+)|"fileId":"?([\w-]+)|_files":\[([\d,]+)\]/g;
const NAMES_FILE = `data LIKE '%/files/%' OR data LIKE '%"fileId":%'`;

/** Returns the ids, short ids and UUIDs by which anything that users can still see or undo refers to files. For fields, only these files are looked up. */
function findReferences(fileIds: readonly number[]): Set<string> {
  const isReadable = ({ listEntryId }: StoredActivity) => !listEntryId || getEntry(listEntryId) !== undefined;
  const records = [
    ...entriesWithFiles(fileIds),
    ...activities.select(NAMES_FILE).filter(isReadable),
    ...otherTables.flatMap((table): object[] => table.select(NAMES_FILE)),
  ];
  const found = records.flatMap((record) => [...JSON.stringify(record).matchAll(references)]);
  return new Set(found.flatMap(([, ...ids]) => ids.join().split(',')));
}

/** Deletes the files in the fields and comments of entries that have just been deleted for good, except for those that are still shown elsewhere. */
export function deleteFilesOf(list: List, entries: readonly StoredEntry[]): void {
  const comments = activities.where({ listEntryId: entries.map(({ id }) => id), type: CODES.activityTypes.COMMENT });
  const attached = comments.flatMap(({ enrichments }) => enrichments.flatMap(({ fileId }) => fileId ?? []));
  const held = files
    .where({ id: [...filesIn(entries, allElementsOf(list.id)), ...attached], listId: list.id })
    .filter((file) => !isPictureOf(list, file));
  if (!held.length) return;
  const shown = findReferences(held.map(({ id }) => id));
  const unused = held.filter(({ id, shortId, uuid }) => ![String(id), shortId, uuid].some((name) => shown.has(name)));
  dropFromComments(comments, new Set(unused.map(({ id }) => id)));
  for (const { id } of unused) deleteFile(id);
  syncFiles(list.id);
}
