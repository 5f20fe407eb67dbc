import { debounce, isEqual } from 'lodash-es';
import type { Uuid } from '../../shared/records';
import type { MindmapData } from './mindmapData';

const SAVE_DELAY_MS = 750;

interface Options {
  initial: MindmapData | null;
  /** Writes the map. The store reports a failure. */
  write(data: MindmapData | null): PromiseLike<unknown>;
  getNodeIdToEntryUuidMap(): Record<string, Uuid>;
  /** Returns whether an entry is still being created. A map must not refer to an entry that the store does not have yet. */
  isCreatingEntry(): boolean;
  /** Returns whether the user is typing. Redrawing the map would interrupt that. */
  isEditing(): boolean;
  /** Loads the entries of a received map, and resolves with a function that shows it. */
  prepare(data: MindmapData | null): Promise<() => void>;
}

/**
 * Keeps the displayed map and its field in sync. Only the user's own changes are written, one request at a time, and the latest one
 * wins. A received map is shown once no local changes are pending.
 */
export function makeMapSync(options: Options) {
  /** The displayed map, as it was last written or received. */
  let shown = options.initial;
  /** A version from the store that has not been processed yet. */
  let received: { data: MindmapData | null } | undefined;
  let pendingText: string | undefined;
  let runningWrites = 0;
  let isEnded = false;

  const isBusy = () => isEnded || pendingText !== undefined || runningWrites > 0 || options.isEditing();

  async function write(data: MindmapData | null) {
    shown = data;
    // The new version overwrites any map received before.
    received = undefined;
    runningWrites++;
    try {
      await options.write(data);
    } catch (error) {
      console.warn('The mind map could not be saved.', error);
    }
    runningWrites--;
    await showReceived();
  }

  function drop() {
    saveSoon.cancel();
    pendingText = undefined;
  }

  async function flush() {
    if (pendingText === undefined) return;
    const mindmapDocument = JSON.parse(pendingText);
    drop();
    await write({ ...shown, mindmapDocument, nodeIdToEntryUuidMap: options.getNodeIdToEntryUuidMap() });
  }

  const saveSoon = debounce(() => {
    if (options.isCreatingEntry() || runningWrites > 0) saveSoon();
    else void flush();
  }, SAVE_DELAY_MS);

  async function showReceived() {
    const candidate = received;
    if (!candidate || isBusy() || isEqual(candidate.data, shown)) return;
    try {
      const show = await options.prepare(candidate.data);
      if (received !== candidate || isBusy()) return;
      received = undefined;
      shown = candidate.data;
      show();
    } catch (error) {
      console.warn('A changed mind map could not be shown.', error);
    }
  }

  return {
    getData: () => shown,
    save(text: string) {
      pendingText = text;
      saveSoon();
    },
    /** Writes a pending save immediately. */
    flush,
    clear() {
      drop();
      return write(null);
    },
    receive(data: MindmapData | null) {
      received = { data };
      return showReceived();
    },
    showReceived,
    end() {
      isEnded = true;
      void flush();
    },
  };
}
