import { pick, pickBy } from 'lodash-es';
import type { Checklist, ListElement, MovedEntry } from '../../src/shared/records';
import { entryValueKey } from '../../src/shared/utils/entries/entryValue';
import { mergeEntryValues } from '../../src/shared/utils/entries/mergeEntryTexts';
import { grantOf } from '../access/rights';
import { lists } from '../db/tables';
import { copyFile, type StoredFile } from '../files/files';
import { caller } from '../http/caller';
import { syncEntries } from '../http/pushes';
import { elementsOf, isOfCategory, isVisible, options } from '../lists/elements';
import { changeEntry, isFile } from './changes';
import { findMatchingOption } from './matchingOptions';
import { mergeChecklists } from './mergeChecklists';
import { visibleOf } from './responses';
import { getEntry, type StoredEntry } from './store';
import { isSameValue } from './values';

type Values = Readonly<Record<string, unknown>>;

/** Files and references belong to one list, and have other ids in the next one. */
const isKnownEverywhere = (_value: unknown, key: string) =>
  key === 'checklists' || /_(text|textType|link|number|date|hasTime|endDate|duration|checked|categories)$/.test(key);

/** Returns the matching options of another field, unless one is missing there. */
function findOptions(ids: readonly number[], element: ListElement | undefined): number[] | undefined {
  const found = ids.flatMap((id) => {
    const option = options.get(id);
    return (option && element && findMatchingOption(option, element)?.id) ?? [];
  });
  return found.length === ids.length ? found : undefined;
}

/** Returns the values under the keys of the fields that have received them in the next list. */
const translate = (values: Values, fields: NonNullable<StoredEntry['movedFields']>, listId: number): Values =>
  Object.fromEntries(
    Object.entries(values).flatMap(([key, value]) => {
      const [field, suffix] = key.split('_');
      if (!suffix) return [[key, value]];
      const element = elementsOf(listId).find(({ uuid }) => uuid === fields[field]);
      const known = suffix === 'categories' && Array.isArray(value) ? findOptions(value, element) : value;
      return element && known !== undefined ? [[`${element.uuid}_${suffix}`, known]] : [];
    }),
  );

export const linkTo = ({ listId, shortId }: StoredEntry): MovedEntry => {
  const { shortId: listShortId, name: listName } = lists.get(listId)!;
  return { listShortId, listName, entryAllId: shortId };
};

/** Finds where a moved entry is now, if the caller may edit it there, and translates these values of its former fields. */
function findEditable(entry: StoredEntry, given: readonly Values[]) {
  let [there, values]: [StoredEntry | undefined, readonly Values[]] = [entry, given];
  while (there?.isMoved) {
    const { movedFields = {}, movedTo }: StoredEntry = there;
    const next = getEntry(movedTo);
    if (next) values = values.map((held) => translate(held, movedFields, next.listId));
    there = next;
  }
  const list = there && there !== entry && !there.deprecated_at ? lists.get(there.listId) : undefined;
  const grant = list ? grantOf(caller().holder, 'list', list.id) : null;
  if (!there || !list || !grant?.permissions.includes('updateListEntries') || !visibleOf(list.id, [there]).length) return undefined;
  return { there, list, grant, values, shown: elementsOf(list.id).filter((element) => isVisible(element, grant)) };
}

/**
 * The sender may not know yet that the entry was moved to another list. If they may edit it there, the change is also made there, except for
 * values that others have changed since. Returns where that is, if the whole change was made. Call it before the entry itself is changed.
 */
export function changeWhereMoved(entry: StoredEntry, change: Values, formerValues: Values): MovedEntry | undefined {
  const sent = pickBy(change, isKnownEverywhere);
  const place = findEditable(entry, [sent, formerValues, pick(entry, Object.keys(sent))]);
  if (!place) return undefined;
  const { there, list, grant, shown } = place;
  const [given, former, before] = place.values;

  const taken = pickBy(given, (_value, key) => {
    const isUnchanged = isSameValue(there[key], before[key]);
    const isShown = shown.some(({ uuid }) => uuid === key.split('_')[0]);
    return key === 'checklists' || (isShown && (key.replace(/Type$/, '') in former || isUnchanged));
  });
  const { checklists, ...values } = taken as { checklists?: Checklist[] };
  changeEntry(list, grant, there, {
    ...mergeEntryValues(there, values, former).values,
    ...(checklists && {
      checklists: mergeChecklists((former.checklists ?? before.checklists ?? []) as Checklist[], checklists, there.checklists ?? []),
    }),
  });
  syncEntries(list.id, { toSender: true });
  const count = Object.keys(taken).length;
  return count && count === Object.keys(sent).length ? linkTo(there) : undefined;
}

/** Adds a copy of a new file in the same way. */
export function addFileWhereMoved(entry: StoredEntry, field: ListElement, file: StoredFile): MovedEntry | undefined {
  const place = findEditable(entry, [{ [entryValueKey(field, 'files')]: [file.id] }]);
  const element = place?.shown.filter(isOfCategory('Files')).find((candidate) => entryValueKey(candidate, 'files') in place.values[0]);
  if (!place || !element) return undefined;
  const { there, list, grant } = place;
  const key = entryValueKey(element, 'files');
  const { id } = copyFile(file, { listId: list.id, elementId: element.id });
  changeEntry(list, grant, there, { [key]: [...(there[key] ?? []), id] }, { keeps: isFile });
  syncEntries(list.id, { toSender: true });
  return linkTo(there);
}
