import { debounce } from 'lodash-es';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { lostTextsPrefix } from '../shared/constants/texts';
import type { TextDraft, TextDrafts, TextKey } from './contracts';
import { nameTab } from './openTabs';

const prefix = 'tavrin-text-draft:';
/** Time after the last key press in milliseconds. */
const delay = 500;
const lifetime = 30 * 24 * 60 * 60 * 1000;

/** The same places have the same name, whatever the order of their properties. */
const nameOf = (key: TextKey): string => {
  if (typeof key === 'string') return key;
  const { listId, uuid, part, item, isNew } = key;
  return JSON.stringify({ listId, uuid, part, item, isNew });
};
const readName = (name: string): TextKey => (name.startsWith('{') ? JSON.parse(name) : name);

type StoredDraft = TextDraft & { at: number; tab?: string };

module('tavrin.ui').factory(
  'TextDrafts',
  inject(['$injector', 'LocalStorageService'], ($injector, localStorage): TextDrafts => {
    /** Drafts that are not stored yet, by their full keys. */
    const waiting = new Map<string, StoredDraft>();
    const getUserId = () => $injector.get('AuthenticationService').getCurrentUserId();
    /** The keys of visitors name no user. */
    const getOwnPrefix = () => `${prefix}${getUserId() ?? ''}:`;
    const fullKeyOf = (place: TextKey) => getOwnPrefix() + nameOf(place);
    const getTabStorage = () => $injector.get('SessionStorageService');
    const storageOf = (fullKey: string) => (fullKey.startsWith(`${prefix}:`) ? getTabStorage() : localStorage);

    const tab = nameTab(getTabStorage());
    /** When the drafts of closed tabs were written that this tab continues, by their full keys. */
    const continued = new Map<string, number>();

    /** The drafts of all tabs in which the user edits this text. The latest is the last. */
    function readAll(fullKey: string): StoredDraft[] {
      try {
        // single drafts from before 2027 are not in a list
        return [JSON.parse(storageOf(fullKey).getItem(fullKey) ?? '[]')].flat();
      } catch {
        return [];
      }
    }

    function read(fullKey: string): StoredDraft | null {
      const drafts = readAll(fullKey);
      const own = waiting.get(fullKey) ?? drafts.find((draft) => draft.tab === tab.ownName);
      const draft = own ?? drafts.findLast((other) => !tab.isOpen(other.tab));
      if (!draft) return null;
      if (!own) continued.set(fullKey, draft.at);
      return draft;
    }

    function write(fullKey: string, own: StoredDraft[]) {
      const others = readAll(fullKey).filter((draft) => draft.tab !== tab.ownName && draft.at !== continued.get(fullKey));
      const drafts = [...others, ...own];
      const storage = storageOf(fullKey);
      if (drafts.length) storage.setItem(fullKey, JSON.stringify(drafts));
      else storage.removeItem(fullKey);
    }

    function store() {
      for (const [fullKey, draft] of waiting) {
        waiting.delete(fullKey);
        try {
          write(fullKey, [draft]);
        } catch (error) {
          // the text is still in its editor
          console.warn('A draft could not be stored, because the storage is full:', error);
        }
      }
    }
    const storeSoon = debounce(store, delay);
    document.addEventListener('visibilitychange', () => document.hidden && store());
    addEventListener('pagehide', store);

    function remove(fullKey: string) {
      waiting.delete(fullKey);
      write(fullKey, []);
    }

    const keysOf = (start: string) =>
      storageOf(start)
        .getKeys()
        .filter((key) => key.startsWith(start));
    for (const key of keysOf(prefix)) if (!readAll(key).some(({ at }) => at > Date.now() - lifetime)) localStorage.removeItem(key);

    return {
      whenTabsAreKnown: tab.whenKnown,
      get: (place) => read(fullKeyOf(place)),
      getOfAllTabs: (place) => readAll(fullKeyOf(place)),
      set(place, draft) {
        const fullKey = fullKeyOf(place);
        // what visitors have typed into an input survives a reload of the tab, but not a change of a stored text
        if (draft.former ? getUserId() === undefined : !draft.text) return remove(fullKey);
        waiting.set(fullKey, { ...draft, at: Date.now(), tab: tab.ownName });
        storeSoon();
      },
      remove: (place) => remove(fullKeyOf(place)),
      getKeys() {
        store();
        const own = getOwnPrefix();
        return keysOf(own).map((key) => readName(key.slice(own.length)));
      },
      removeAll() {
        waiting.clear();
        for (const key of keysOf(getOwnPrefix())) storageOf(key).removeItem(key);
        localStorage.removeItem(lostTextsPrefix + getUserId());
      },
    };
  }),
);
