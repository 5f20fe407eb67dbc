import { debounce, isPlainObject } from 'lodash-es';
import type { KeyValueStorage } from '../../binding/contracts';
import { formAnswersPrefix } from '../../shared/constants/publicPages';
import type { ListEntry } from '../../shared/records';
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

/** Stores a user's or visitor's unfinished answers to a form for this tab. Stores nothing without a form view. */
export function makeAnswerCache(storage: KeyValueStorage, listId: number, formViewId: number | null | undefined, userId?: number) {
  const key = `${formAnswersPrefix}${listId}--${formViewId}${userId === undefined ? '' : `--${userId}`}`;
  const submissionKey = `${key}--submitted`;
  let isActive = Number.isFinite(formViewId);
  const write = debounce((entry: ResultEntry) => {
    if (isActive) storage.setItem(key, JSON.stringify(entry));
  }, writeDelay);

  function parse<Entry>(storageKey: string): Entry | null {
    const text = isActive && storage.getItem(storageKey);
    try {
      const entry = text ? JSON.parse(text) : null;
      return isPlainObject(entry) ? entry : null;
    } catch (error) {
      console.error('Could not parse cached entry', error);
      return null;
    }
  }

  return {
    read: () => withoutUnsavedReferences(parse<ResultEntry>(key) ?? {}),
    /** Returns the queued entry with these answers. The queue also sends it after a reload. */
    readSubmission: () => parse<ListEntry>(submissionKey),
    writeSubmission(entry: ListEntry) {
      if (isActive) storage.setItem(submissionKey, JSON.stringify(entry));
    },
    forgetSubmission: () => storage.removeItem(submissionKey),
    write,
    flush: () => write.flush(),
    /** Deletes the answers, and ignores further changes by the controls. */
    discard() {
      if (isActive) for (const each of [key, submissionKey]) storage.removeItem(each);
      isActive = false;
    },
  };
}
