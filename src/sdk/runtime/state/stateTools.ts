import type { InMemoryDb, OfflineStore, ResourceHandlers, StorageHandlers } from '../../types';
import type { WriteQueue } from '../store/writeQueue';
import type { ReadTracker } from './readTracker';
import type { StateHistory } from './stateHistory';

/** What reads and writes of the in-memory database have in common. */
export interface StateTools {
  resourceHandlers: ResourceHandlers;
  storageHandlers: StorageHandlers;
  tavrinIndexedDB: OfflineStore;
  history: StateHistory;
  reads: ReadTracker;
  writes: WriteQueue;
  isListAvailableOffline: InMemoryDb['isListAvailableOffline'];
  /** Resolves when the first state is loaded and no reset is running. */
  whenReady(): Promise<unknown>;
  triggerChange(): void;
}
