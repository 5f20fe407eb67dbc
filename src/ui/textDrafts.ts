import { debounce } from 'lodash-es';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { TextDraft, TextDrafts } from './contracts';

const prefix = 'tavrin-text-draft:';
/** Time after the last key press in milliseconds. */
const delay = 500;
const lifetime = 30 * 24 * 60 * 60 * 1000;

type StoredDraft = TextDraft & { at: number };

module('tavrin.ui').factory(
  'TextDrafts',
  inject(['$injector', 'LocalStorageService'], ($injector, storage): TextDrafts => {
    /** Drafts that are not stored yet, by their full keys. */
    const waiting = new Map<string, StoredDraft>();
    const ownPrefix = () => {
      const userId = $injector.get('AuthenticationService').getCurrentUserId();
      return userId === undefined ? null : `${prefix}${userId}:`;
    };
    const fullKeyOf = (key: string) => {
      const own = ownPrefix();
      return own && own + key;
    };
    /** Visitors have no drafts of stored texts, but what they have typed into an input survives a reload of the tab. */
    const getTabStorage = () => $injector.get('SessionStorageService');
    const visitorKeyOf = (key: string) => `${prefix}:${key}`;

    function read(fullKey: string): StoredDraft | null {
      try {
        return waiting.get(fullKey) ?? JSON.parse(storage.getItem(fullKey) ?? 'null');
      } catch {
        return null;
      }
    }

    function store() {
      for (const [fullKey, draft] of waiting) {
        waiting.delete(fullKey);
        try {
          storage.setItem(fullKey, JSON.stringify(draft));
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
      storage.removeItem(fullKey);
    }

    const keysOf = (start: string) => storage.getKeys().filter((key) => key.startsWith(start));
    for (const key of keysOf(prefix)) if (!((read(key)?.at ?? 0) > Date.now() - lifetime)) storage.removeItem(key);

    return {
      get(key) {
        const fullKey = fullKeyOf(key);
        if (fullKey) return read(fullKey);
        const text = getTabStorage().getItem(visitorKeyOf(key));
        return text ? { text } : null;
      },
      set(key, draft) {
        const fullKey = fullKeyOf(key);
        if (!fullKey) {
          if (draft.text && !draft.former) getTabStorage().setItem(visitorKeyOf(key), draft.text);
          else getTabStorage().removeItem(visitorKeyOf(key));
          return;
        }
        if (!draft.text && !draft.former) return remove(fullKey);
        waiting.set(fullKey, { ...draft, at: Date.now() });
        storeSoon();
      },
      remove(key) {
        const fullKey = fullKeyOf(key);
        if (fullKey) remove(fullKey);
        else getTabStorage().removeItem(visitorKeyOf(key));
      },
      getKeys() {
        store();
        const own = ownPrefix();
        const keys = own ? keysOf(own) : getTabStorage().getKeys();
        const start = own ?? visitorKeyOf('');
        return keys.flatMap((key) => (key.startsWith(start) ? key.slice(start.length) : []));
      },
      removeAll() {
        waiting.clear();
        const own = ownPrefix();
        for (const key of own ? keysOf(own) : []) storage.removeItem(key);
      },
    };
  }),
);
