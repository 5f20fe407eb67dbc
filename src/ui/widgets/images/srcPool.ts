/*
 * Turns image sources into URLs that an element can show, with at most ten requests at once and
 * the others queued by priority. A request either starts or is queued; when it settles, its slot
 * goes to the next in the queue. Callers of load get a request of their own unless the result is
 * cached, while callers of wait share one per source and can withdraw from it. The cache holds
 * promises instead of URLs, so it also answers while the request is still running.
 */
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import { validateParameters } from '../../../shared/utils/validateParameters';

interface Load {
  src: string;
  priority: number;
  deferred: angular.IDeferred<string>;
}

/** A request that is shared by all displayed images with the same source. */
interface Shared {
  load: Load;
  promise: angular.IPromise<string>;
  waiting: number;
}

const mostAtOnce = 10;
const requestMilliseconds = 5000;

const source = { type: 'string', customCheck: (src: string) => src !== '' } as const;
const loadParameters = {
  src: source,
  cacheResult: { type: 'boolean', default: false },
  priority: { type: 'number', default: 0 },
} as const;

module('tavrin.ui').factory(
  'TavrinUiSrcPool',
  inject(['$http', '$injector', '$q', 'globals', 'utils'], ($http, $injector, $q, { isMobileApp }, utils) => {
    const cache = new Map<string, angular.IPromise<string>>();
    const shared = new Map<string, Shared>();
    /** Sorted by priority, then by the time of the request. */
    let queue: Load[] = [];
    let inProgress = 0;

    async function fetchPicture(src: string): Promise<string> {
      if (isMobileApp) {
        // The service is looked up here and not injected above, so it is requested in the mobile
        // app alone.
        const files = $injector.get('TavrinMobileFileService');
        if (files.isFileSrc(src)) return files.resolveFileSrc(src);
      }
      const { data } = await utils.executePromiseFn({
        // The timeout is set inside fn, so the retry gets its own 5000 milliseconds.
        fn: () => $http.get<Blob>(src, { timeout: requestMilliseconds, responseType: 'blob' }),
        retries: 1,
      });
      return URL.createObjectURL(data);
    }

    function start({ src, deferred }: Load) {
      inProgress += 1;
      const free = () =>
        setTimeout(() => {
          // The slot is given back and taken again in the same step, so requests stay in the queue
          // only while all ten slots are in use. That is why begin can start a request without
          // looking at the queue.
          inProgress -= 1;
          const next = queue.shift();
          if (next) start(next);
        });
      fetchPicture(src).then(
        (url) => {
          deferred.resolve(url);
          free();
        },
        (error) => {
          deferred.reject(error);
          free();
        },
      );
    }

    function enqueue(load: Load) {
      // The new request goes before the first one with a lower priority. With priorities 2, 1, 0
      // in the queue, another 1 is inserted at index 2, behind the equal one.
      const index = queue.findIndex(({ priority }) => priority < load.priority);
      queue.splice(index === -1 ? queue.length : index, 0, load);
    }

    // Affects queued requests alone; one that has started runs to its end and keeps its slot until
    // then.
    function drop(isDropped: (load: Load) => boolean) {
      const dropped = queue.filter(isDropped);
      queue = queue.filter((load) => !dropped.includes(load));
      for (const { deferred } of dropped) deferred.reject();
    }

    function remember(src: string, promise: angular.IPromise<string>) {
      const remembered = promise.catch((error) => {
        // A failure is not kept, so the next caller sends a new request.
        cache.delete(src);
        return $q.reject(error);
      });
      cache.set(src, remembered);
      // the caller handles the error
      remembered.catch(() => {});
      return remembered;
    }

    function begin(src: string, priority: number): Load {
      const load: Load = { src, priority, deferred: $q.defer<string>() };
      if (inProgress < mostAtOnce) start(load);
      else enqueue(load);
      return load;
    }

    return {
      load(parameters) {
        const { src, cacheResult, priority } = validateParameters(parameters, loadParameters);
        const cached = cache.get(src);
        if (cached) return cached;
        const { promise } = begin(src, priority).deferred;
        return cacheResult ? remember(src, promise) : promise;
      },

      cancel({ src }) {
        drop((load) => load.src === src);
      },

      wait(parameters) {
        const { src, cacheResult, priority } = validateParameters(parameters, loadParameters);
        const cached = cache.get(src);
        let common = shared.get(src);
        // Without a shared request there is nothing to count, so withdrawing does nothing. If a
        // shared one is still running, the caller joins it despite the cache, and its withdrawal
        // counts.
        if (cached && !common) return { promise: cached, withdraw() {} };
        if (!common) {
          const load = begin(src, priority);
          const { promise } = load.deferred;
          common = { load, promise, waiting: 0 };
          shared.set(src, common);
          const forget = () => shared.get(src)?.load === load && shared.delete(src);
          promise.then(forget, forget);
        } else if (priority > common.load.priority) {
          common.load.priority = priority;
          // The queue is sorted on insertion, so a raised priority takes effect only by removing
          // and inserting the request again.
          if (queue.includes(common.load)) {
            queue = queue.filter((load) => load !== common!.load);
            enqueue(common.load);
          }
        }
        const { load, promise } = common;
        if (cacheResult && !cached) void remember(src, promise);

        common.waiting += 1;
        let isWaiting = true;
        return {
          promise,
          withdraw() {
            // A second call must not lower the count again, or the request could be dropped while
            // another image still waits for it.
            if (!isWaiting) return;
            isWaiting = false;
            common.waiting -= 1;
            if (common.waiting === 0) drop((queued) => queued === load);
          },
        };
      },
    };
  }),
);
