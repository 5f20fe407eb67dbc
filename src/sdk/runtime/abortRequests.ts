import type { AbortRequestService } from '../types';

/** Only the latest request with a key continues. Older ones notice this at their next check and stop. */
export function makeAbortRequestService(): AbortRequestService {
  const latestByKey = new Map<string, number>();
  let lastId = 0;

  return {
    start({ abortKey, name }) {
      const getAbortError = () => Object.assign(new Error(`${name} was aborted.`), { isAbortError: true });
      if (abortKey === null || abortKey === undefined) return { wasAborted: () => false, getAbortError, end() {} };

      const id = ++lastId;
      latestByKey.set(abortKey, id);
      const isLatest = () => latestByKey.get(abortKey) === id;
      return {
        wasAborted: () => !isLatest(),
        getAbortError,
        end() {
          if (isLatest()) latestByKey.delete(abortKey);
        },
      };
    },
    abort(abortKey) {
      latestByKey.delete(abortKey);
    },
    isAbortError: (error) => (error as { isAbortError?: unknown } | null | undefined)?.isAbortError === true,
  };
}
