import { debounce, isPlainObject } from 'lodash-es';
import type { KeyValueStorage } from '../../binding/contracts';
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
  let isActive = Number.isFinite(formViewId);
  const write = debounce((entry: ResultEntry) => {
    if (isActive) storage.setItem(key, JSON.stringify(entry));
  }, writeDelay);

  return {
    read(): ResultEntry {
      const text = isActive && storage.getItem(key);
      try {
        const entry = text ? JSON.parse(text) : {};
        return isPlainObject(entry) ? withoutUnsavedReferences(entry) : {};
      } catch (error) {
        console.error('Could not parse cached entry', error);
        return {};
      }
    },
    write,
    flush: () => write.flush(),
    /** The filling is over: what its controls still write is not kept either. */
    discard() {
      if (isActive) storage.removeItem(key);
      isActive = false;
    },
  };
}
