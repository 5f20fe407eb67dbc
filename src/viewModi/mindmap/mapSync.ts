import { debounce, isEqual } from 'lodash-es';
import type { Uuid } from '../../shared/records';
import type { MindmapData } from './mindmapData';

const SAVE_DELAY_MS = 750;

interface Options {
  initial: MindmapData | null;
  /** The store reports a failure. */
  write(data: MindmapData | null): PromiseLike<unknown>;
  getNodeIdToEntryUuidMap(): Record<string, Uuid>;
  /** A map must not name an entry that the store does not have yet. */
  isCreatingEntry(): boolean;
  /** Redrawing would end what the user is typing. */
  isEditing(): boolean;
  /** Loads what a received map needs, and resolves with the function that shows it. */
  prepare(data: MindmapData | null): Promise<() => void>;
}

/**
 * Keeps the shown map and its field in step. Only the user's own changes are written, one request at a time, and the latest
 * wins. A received map is shown once nothing local is pending.
 */
export function makeMapSync(options: Options) {
  /** What the page shows, as it was last written or received. */
  let shown = options.initial;
  /** The store's copy, while it has not been looked at. */
  let received: { data: MindmapData | null } | undefined;
  let pendingText: string | undefined;
  let runningWrites = 0;
  let isEnded = false;

  const isBusy = () => isEnded || pendingText !== undefined || runningWrites > 0 || options.isEditing();

  async function write(data: MindmapData | null) {
    shown = data;
    // Whatever has come before is overwritten now.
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
    /** Writes a pending save now. */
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
