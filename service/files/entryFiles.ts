import { isEqual } from 'lodash-es';
import { CODES, type FileRecord, type List, type ListElement } from '../../src/shared/records';
import { entryValueKey, getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { type Grant, grantOf } from '../access/rights';
import { activities, type StoredActivity, syncActivitiesOf } from '../activity/activities';
import { now } from '../db/database';
import { lists } from '../db/tables';
import { isWithheld, listDataOf, visibleOf } from '../entries/responses';
import { entriesOf, type StoredEntry, writeEntry } from '../entries/store';
import { entryWritten } from '../events';
import { caller } from '../http/caller';
import { failure } from '../http/errors';
import { syncFiles } from '../http/pushes';
import { elements, elementsOf, findVisibleElement, isOfCategory, isVisible } from '../lists/elements';
import { hasHadForm } from '../lists/publishedForms';
import { visibleViews } from '../lists/views';
import { files, type StoredFile, toFileRecord } from './files';

/** Files of lists: in entry fields, in comments, and of the lists themselves. */

export function findFilesField(list: List, grant: Grant, allId: string): ListElement {
  const element = findVisibleElement(list.id, allId, grant);
  if (!isOfCategory('Files')(element)) throw failure('API_VALIDATION_FAILED', 'This field holds no files.');
  return element;
}

/** Files of removed fields are shown to those who may restore the field. */
const isFieldShown = (element: ListElement | undefined, grant: Grant): boolean =>
  element !== undefined && isVisible(element, grant) && (!element.deprecated_at || grant.permissions.includes('getDeprecatedListElements'));

const commentsOf = (listId: number) => activities.where({ listId, type: CODES.activityTypes.COMMENT });

/** Whoever sees a text sees its pictures too, whatever holds them. Texts name them by the short id, which cannot be guessed. */
export function isInText({ listId, shortId }: StoredFile, grant: Grant): boolean {
  const address = `/files/${shortId}`;
  const fields = elementsOf(listId!).filter((element) => isVisible(element, grant));
  const shared = [lists.get(listId), ...fields, ...visibleViews({ listId: listId! })];
  if (shared.some((record) => JSON.stringify(record).includes(address))) return true;
  const texts = fields.filter(isOfCategory('Textfield'));
  const shows = (entry: StoredEntry) => texts.some((element) => getEntryValue(entry, element, 'text')?.includes(address));
  return visibleOf(listId!, [...entriesOf(listId!).values()].filter(shows)).length > 0;
}

/** Whether a member with restricted access to a list may open one of its files. */
export function isFileShown(file: StoredFile, grant: Grant, isOwn = false): boolean {
  const listId = file.listId!;
  const element = elements.get(file.elementId);
  if (file.elementId && !isFieldShown(element, grant)) return false;
  // it may have been in a field that is hidden from the member
  const isFromHidden = file.isAttached && grant.elementRestrictions;
  // nobody takes files back out of the answers that they have sent
  const isSender = !grant.permissions.includes('getListEntries') && hasHadForm(listId, file.created_at);
  if (!isWithheld(grant) && !isFromHidden && !isSender) return true;
  const comments = element ? [] : commentsOf(listId).filter(({ enrichments }) => enrichments.some(({ fileId }) => fileId === file.id));
  if (comments.length && !grant.permissions.includes('getListActivities')) return false;
  const holders = element
    ? [...entriesOf(listId).values()].filter((entry) => getEntryValue(entry, element, 'files')?.includes(file.id))
    : comments.flatMap(({ listEntryId }) => entriesOf(listId).get(listEntryId ?? 0) ?? []);
  // a file that nothing shows belongs to the list itself, or its owner is about to add it to a field or a comment
  const isOfList = !element && (comments.length ? comments.every(({ listEntryId }) => !listEntryId) : !file.isAttached);
  return holders.length ? visibleOf(listId, holders).length > 0 : isOwn || isOfList;
}

function changeHolders({ id, elementId }: StoredFile, change: (ids: readonly number[]) => readonly number[]): void {
  const element = elements.get(elementId);
  if (!element) return;
  const key = entryValueKey(element, 'files');
  for (const entry of [...entriesOf(element.listId).values()]) {
    const ids = entry[key];
    if (ids?.includes(id)) writeEntry(entry.id, { [key]: change(ids) });
  }
}

entryWritten.listen((entry, before) => {
  const shownFiles = (one: typeof entry | undefined, key: `${string}_files`): number[] => (one && !one.deprecated_at && one[key]) || [];
  const keys = elementsOf(entry.listId)
    .filter(isOfCategory('Files'))
    .map((element) => entryValueKey(element, 'files'));
  if (keys.some((key) => !isEqual(shownFiles(entry, key), shownFiles(before, key)))) syncFiles(entry.listId);
});

/** Removes files from comments. A comment without any other content becomes a deleted comment. */
export function dropFromComments(comments: readonly StoredActivity[], fileIds: ReadonlySet<number | undefined>): void {
  for (const comment of comments) {
    const enrichments = comment.enrichments.filter(({ fileId }) => !fileIds.has(fileId));
    if (enrichments.length === comment.enrichments.length) continue;
    const isEmpty = !comment.message && enrichments.length === 0;
    syncActivitiesOf(activities.update(comment.id, { enrichments, ...(isEmpty && { message: null, deprecated_at: now() }) }));
  }
}

/** Removes a file from all entries and comments that refer to it. */
export function forgetFile(file: StoredFile): void {
  const { id, listId, workspaceId } = file;
  changeHolders(file, (ids) => ids.filter((other) => other !== id));
  if (!listId && !workspaceId) return;
  const type = CODES.activityTypes.COMMENT;
  dropFromComments(activities.where(listId ? { listId, type } : { workspaceId, type }), new Set([id]));
}

/** Makes clients reload the entries that show this file's name. */
export const refreshHolders = (file: StoredFile) => changeHolders(file, (ids) => ids);

/** Returns the files in live entries of a list, and those of the list itself, as far as the caller may see them. */
export function filesOfList(list: List): FileRecord[] {
  const { listEntries, listElementsByUuid } = listDataOf(list);
  const fields = Object.values(listElementsByUuid).filter(isOfCategory('Files'));
  const ofEntries = listEntries
    .filter(({ deprecated_at }) => !deprecated_at)
    .flatMap((entry) => fields.flatMap(({ uuid }) => getEntryValue(entry, { uuid }, 'filesData') ?? []));
  const pictures = new Set([list.imageId, list.coverImageId]);
  const commented = new Set(commentsOf(list.id).flatMap(({ enrichments }) => enrichments.map(({ fileId }) => fileId)));
  const own = files
    .where({ listId: list.id, elementId: null })
    .filter(({ id, isAttached }) => !pictures.has(id) && (!isAttached || commented.has(id)));
  const grant = grantOf(caller().holder, 'list', list.id)!;
  const shown = own.filter((file) => isFileShown(file, grant)).map(toFileRecord);
  return [...new Map([...ofEntries, ...shown].map((file) => [file.id, file])).values()];
}
