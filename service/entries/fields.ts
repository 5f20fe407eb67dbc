import { isEqual } from 'lodash-es';
import type { ListElement, PredefinedCategory, Uuid } from '../../src/shared/records';
import { entryValueKey, getEntryValue } from '../../src/shared/utils/entries/entryValue';
import { copyFile, files } from '../files/files';
import { perRequest } from '../http/caller';
import { syncEntries } from '../http/pushes';
import { categoryOf, isOfCategory } from '../lists/elements';
import { listsComputingWith } from './formulaValues';
import { entriesOf, refreshFormulasOf, type StoredEntry, withTotalsAtEnd, writeEntry } from './store';
import { arrangeNewTree, arrangeTree } from './trees';
import { isEmptyValue } from './values';

/** Returns the keys of a field's values in an entry, the main one first. */
export const keysOf = (element: ListElement) =>
  Object.keys(categoryOf(element).businessDataDefinition).map((suffix) => `${element.uuid}_${suffix}`);

const entriesWith = (element: ListElement, test: (entry: StoredEntry) => boolean) => [...entriesOf(element.listId).values()].filter(test);

const shownOf = ({ id, name, colorHex, resourceTags, deprecated_at }: PredefinedCategory) => [
  id,
  name,
  colorHex,
  resourceTags,
  deprecated_at,
];

/** Updates the entries of a list after a field was created or changed. */
export function fitEntries(after: ListElement, before?: ListElement): void {
  if (isOfCategory('Formula')(after)) refreshFormulasOf(after.listId);
  if (isOfCategory('Subentries')(after) && !before) {
    arrangeNewTree(after);
    // the response holds only the fields
    syncEntries(after.listId, { toSender: true });
  }
  if (isOfCategory('Categories')(after) && before) {
    // entries carry the names and colours of their options
    const former = new Map(before.elementData.predefinedCategories?.map((option) => [option.id, shownOf(option)]));
    const options = after.elementData.predefinedCategories ?? [];
    const changed = new Set(
      options.filter((option) => former.has(option.id) && !isEqual(former.get(option.id), shownOf(option))).map(({ id }) => id),
    );
    const shows = (entry: StoredEntry) => (getEntryValue(entry, after, 'categories') ?? []).some((id) => changed.has(id));
    for (const { id } of changed.size ? entriesWith(after, shows) : []) writeEntry(id);
  }
}

/** Recomputes formulas that read this field: they show an error if it is gone, and a result once it is back. */
export function refreshFormulasOver(element: ListElement): void {
  for (const listId of listsComputingWith(element)) {
    refreshFormulasOf(listId);
    // the response holds only the fields
    syncEntries(listId, { toSender: true });
  }
}

/** Sends the values of a restored field to clients, whose copies of the entries lack them. */
export function showValues(element: ListElement): void {
  const keys = keysOf(element);
  withTotalsAtEnd(() => {
    for (const { id } of entriesWith(element, (entry) => keys.some((key) => !isEmptyValue(entry[key])))) writeEntry(id);
    if (isOfCategory('Subentries')(element)) arrangeTree(element);
  });
}

/** Clears the values of a permanently deleted field. */
export function clearValues(element: ListElement): void {
  const keys = keysOf(element);
  const isFilled = (entry: StoredEntry) => keys.some((key) => !isEmptyValue(entry[key]));
  for (const entry of entriesWith(element, isFilled)) writeEntry(entry.id, Object.fromEntries(keys.map((key) => [key, undefined])));
}

/** Updates all titles after another field has become the title. */
export function refreshTitles(listId: number): void {
  for (const { id } of entriesOf(listId).values()) writeEntry(id);
}

/** The fields that this request has filled with the values of others. So nobody has added what entries have there. */
export const copiedFields = perRequest(() => new Set<Uuid>());

/** Copies the values of a field to another one of the same type. Files are copied too, since they are deleted with their field. */
export function copyValues(from: ListElement, to: ListElement): void {
  copiedFields().add(to.uuid);
  const keys = keysOf(from);
  const place = { listId: to.listId, elementId: to.id };
  const copyFiles = (ids: readonly number[]) => ids.flatMap((id) => files.get(id) ?? []).map((file) => copyFile(file, place).id);
  for (const entry of entriesWith(from, (entry) => keys.some((key) => !isEmptyValue(entry[key])))) {
    const values = Object.fromEntries(keys.map((key) => [key.replace(from.uuid, to.uuid), entry[key]]));
    const held = isOfCategory('Files')(from) && getEntryValue(entry, from, 'files');
    writeEntry(entry.id, held ? { ...values, [entryValueKey(to, 'files')]: copyFiles(held) } : values);
  }
  if (isOfCategory('Subentries')(to)) arrangeTree(to);
}
