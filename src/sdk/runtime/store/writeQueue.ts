import { isQuotaExceededError } from '../../../shared/utils/isQuotaExceededError';
import type { SdkEvent } from '../../types';

/** Runs the writes to the offline store one after the other, so that an older value can never replace a newer one. */
export function makeWriteQueue(emitEvent: (event: SdkEvent) => void) {
  let latest: Promise<unknown> = Promise.resolve();

  return {
    /** Resolves when all writes added so far have ended, even if they failed. Each further write replaces this promise. */
    get latest() {
      return latest;
    },

    /**
     * Rejects if the write fails, after logging the error with the details. These must not contain values, because one of them is the
     * access token.
     */
    add(write: () => Promise<unknown>, ...details: unknown[]): Promise<void> {
      const writing = latest.then(write).then(
        () => {},
        (error) => {
          console.error('Could not update offline storage', ...details, error);
          if (isQuotaExceededError(error)) emitEvent({ name: 'workerError', error: { type: 'QUOTA_EXCEEDED' } });
          throw error;
        },
      );
      latest = writing.catch(() => {});
      return writing;
    },
  };
}
export type WriteQueue = ReturnType<typeof makeWriteQueue>;
