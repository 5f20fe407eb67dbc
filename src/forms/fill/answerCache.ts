import { debounce, isEqual, isPlainObject, omitBy } from 'lodash-es';
import type { KeyValueStorage } from '../../binding/contracts';
import { formAnswersPrefix } from '../../shared/constants/publicPages';
import type { ListEntry } from '../../shared/records';
import type { TextDrafts } from '../../ui/contracts';
import type { ResultEntry } from '../contracts';

const writeDelay = 500;

/** Removes the entries of subforms, which have no id until the form is submitted, and are lost on a reload. */
function withoutUnsavedReferences(entry: ResultEntry): ResultEntry {
  const cleaned = { ...entry };
  for (const [key, records] of Object.entries(entry)) {
    if (!key.endsWith('references_sort') || !Array.isArray(records)) continue;
    const unsaved = records.filter((record) => !record?.id).map((record) => record?.uuid);
    const uuidsKey = `${key.split('_')[0]}_references`;
    const uuids = entry[uuidsKey];
    cleaned[key] = records.filter((record) => record?.id);
    if (Array.isArray(uuids)) cleaned[uuidsKey] = uuids.filter((uuid) => !unsaved.includes(uuid));
  }
  return cleaned;
}

/**
 * Removes the values that a link or a column of a board has filled in, unless the user has changed them, since the user may continue from
 * another one. A field has several values, such as the ids of labels and their names.
 */
export function withoutPrefilled(entry: ResultEntry, prefilled: ResultEntry): ResultEntry {
  const fieldOf = (key: string) => key.split('_')[0];
  const fields = new Set(Object.keys(prefilled).map(fieldOf));
  for (const [key, value] of Object.entries(prefilled)) if (!isEqual(entry[key], value)) fields.delete(fieldOf(key));
  return omitBy(entry, (_value, key) => fields.has(fieldOf(key)));
}

/**
 * Stores a user's or visitor's unfinished answers to a form for this tab. If drafts are given, what a user has typed is also there after
 * the tab was closed. Stores nothing without a form view.
 */
export function makeAnswerCache(
  storage: KeyValueStorage,
  listId: number,
  formViewId: number | null | undefined,
  userId?: number,
  drafts?: Pick<TextDrafts, 'get' | 'set' | 'remove'>,
) {
  const key = `${formAnswersPrefix}${listId}--${formViewId}${userId === undefined ? '' : `--${userId}`}`;
  const submissionKey = `${key}--submitted`;
  let isActive = Number.isFinite(formViewId);
  let hasDraft = Boolean(drafts?.get(key));
  const store = debounce((entry: ResultEntry) => {
    if (isActive) storage.setItem(key, JSON.stringify(entry));
  }, writeDelay);

  function parse<Entry>(text: string | null | undefined): Entry | null {
    try {
      const entry = isActive && text ? JSON.parse(text) : null;
      return isPlainObject(entry) ? entry : null;
    } catch (error) {
      console.error('Could not parse cached entry', error);
      return null;
    }
  }

  return {
    read: () => withoutUnsavedReferences(parse<ResultEntry>(storage.getItem(key)) ?? parse<ResultEntry>(drafts?.get(key)?.text) ?? {}),
    /** Returns the queued entry with these answers. The queue also sends it after a reload. */
    readSubmission: () => parse<ListEntry>(storage.getItem(submissionKey)),
    writeSubmission(entry: ListEntry) {
      if (!isActive) return;
      storage.setItem(submissionKey, JSON.stringify(entry));
      // in another tab, the same answers could be sent twice
      drafts?.remove(key);
    },
    forgetSubmission: () => storage.removeItem(submissionKey),
    /** Call this when the user types. The default answers of a form need no draft. */
    noteInput() {
      hasDraft = true;
    },
    write(entry: ResultEntry) {
      store(entry);
      if (isActive && hasDraft) drafts?.set(key, { text: JSON.stringify(entry) });
    },
    flush: () => store.flush(),
    /** Deletes the answers, and ignores further changes by the controls. */
    discard() {
      if (isActive) for (const each of [key, submissionKey]) storage.removeItem(each);
      if (isActive) drafts?.remove(key);
      isActive = false;
    },
  };
}
