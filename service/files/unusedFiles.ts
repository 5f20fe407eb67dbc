import { isMatch, memoize, partition, pick, sortBy, uniqBy } from 'lodash-es';
import { CODES, type List, type ListElement } from '../../src/shared/records';
import { may } from '../access/rights';
import { activities, type StoredActivity } from '../activity/activities';
import { automations } from '../automations/store';
import { elements, groups, lists, organizations, views, workspaces } from '../db/tables';
import { filesIn } from '../entries/idMapping';
import { entriesWithFiles, getEntry, type StoredEntry } from '../entries/store';
import { caller } from '../http/caller';
import { syncFiles } from '../http/pushes';
import { allElementsOf } from '../lists/elements';
import { filters } from '../lists/filters';
import { backgrounds } from './backgrounds';
import { isPictureOf } from './downloads';
import { dropFromComments } from './entryFiles';
import { deleteFile, filePlaces, files, type HomeOfFile, type StoredFile } from './files';
import { filesShownIn, textsAt, textsOf } from './shownFiles';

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

/** Separates the files to which nothing refers any more. */
function splitUnused(held: readonly StoredFile[]): [unused: StoredFile[], shown: StoredFile[]] {
  const names = held.length ? findReferences(held.map(({ id }) => id)) : new Set();
  return partition(held, ({ id, shortId, uuid }) => ![String(id), shortId, uuid].some((name) => names.has(name)));
}

/** Deletes the files in the fields, texts and comments of entries that have just been deleted for good, except for those that are still shown elsewhere. */
export function deleteFilesOf(list: List, entries: readonly StoredEntry[]): void {
  const comments = activities.where({ listEntryId: entries.map(({ id }) => id), type: CODES.activityTypes.COMMENT });
  const attached = comments.flatMap(({ enrichments }) => enrichments.flatMap(({ fileId }) => fileId ?? []));
  // in its own list, a file that nothing shows may still come back with an undo
  const mayDelete = ({ listId }: StoredFile) => listId !== null && may(caller().holder, 'deprecateListFiles', 'list', listId);
  const isHere = (file: StoredFile) =>
    file.listId === list.id || (filePlaces.first({ fileId: file.id, listId: list.id }) !== undefined && mayDelete(file));
  const inTexts = files
    .where({ shortId: [...filesShownIn(entries.map(textsOf).join('\n'))] })
    .filter((file) => (file.elementId || file.isAttached) && isHere(file));
  const held = files
    .where({ id: [...filesIn(entries, allElementsOf(list.id)), ...attached], listId: list.id })
    .filter((file) => !isPictureOf(list, file));
  const [unused] = splitUnused(uniqBy([...held, ...inTexts], 'id'));
  if (!held.length && !unused.length) return;
  dropFromComments(comments, new Set(unused.map(({ id }) => id)));
  for (const { id } of unused) deleteFile(id);
  syncFiles(list.id);
}

/** Deletes the files of a field that has just been deleted for good. Those that something else shows, such as the pictures in texts, stay with that. */
export function deleteFilesOfField({ id, listId }: ListElement): void {
  const held = files.where({ elementId: id });
  const [unused, shown] = splitUnused(held);
  for (const file of unused) deleteFile(file.id);
  for (const file of shown) files.update(file.id, { elementId: null, isAttached: true });
  if (held.length) syncFiles(listId);
}

/** Deletes the files of a list or workspace that is about to be deleted for good. Those that texts of others show go there. */
export function deleteFilesAt(home: { listId: number } | { workspaceId: number }): void {
  const shownAt = memoize(
    (place: HomeOfFile) => filesShownIn(textsAt(place)),
    ({ listId, workspaceId }) => `${listId}/${workspaceId}`,
  );
  // the owner of the next place can delete the file, also from the texts of all others
  const { holder } = caller();
  const isOthers = ({ listId, workspaceId }: HomeOfFile) =>
    !(listId ? may(holder, 'deprecateList', 'list', listId) : may(holder, 'deprecateWorkspace', 'workspace', workspaceId!));
  for (const file of files.where(home)) {
    const places = filePlaces.where({ fileId: file.id }).filter((place) => !isMatch(place, home));
    const next = sortBy(places, isOthers).find((place) => shownAt(place).has(file.shortId));
    if (!next) {
      deleteFile(file.id);
      continue;
    }
    files.update(file.id, { ...pick(next, 'listId', 'workspaceId'), elementId: null, isAttached: true });
    filePlaces.remove(next.id);
  }
}
