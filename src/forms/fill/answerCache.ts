import { debounce, isPlainObject } from 'lodash-es';
import type { KeyValueStorage } from '../../binding/contracts';
import type { ListEntry } from '../../shared/records';
import type { ResultEntry } from '../contracts';

const writeDelay = 500;

/** Entries of subforms have no id until the form is submitted, and do not outlive the page. */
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

/** The unfinished answers to one form, kept for the tab. Without a form view nothing is kept. */
export function makeAnswerCache(storage: KeyValueStorage, listId: number, formViewId: number | null | undefined) {
  const key = `tavrin-form-result--${listId}--${formViewId}`;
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
    /** The entry that the action queue holds for these answers. The queue sends it also after a reload. */
    readSubmission: () => parse<ListEntry>(submissionKey),
    writeSubmission(entry: ListEntry) {
      if (isActive) storage.setItem(submissionKey, JSON.stringify(entry));
    },
    forgetSubmission: () => storage.removeItem(submissionKey),
    write,
    flush: () => write.flush(),
    /** The filling is over: what its controls still write is not kept either. */
    discard() {
      if (isActive) for (const each of [key, submissionKey]) storage.removeItem(each);
      isActive = false;
    },
  };
}
