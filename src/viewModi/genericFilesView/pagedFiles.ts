import { uniqBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import type { FileRecord } from '../../shared/records';

const PAGE_SIZE = 1000;

interface Options {
  load(page: { skip: number; limit: number }): PromiseLike<{ files: FileRecord[]; total: number }>;
  onFailure(error: unknown): void;
}

/** Loads the files of a query page by page. Only one request runs at a time, and a reload requested meanwhile follows it. */
export function makePagedFiles({ load, onFailure }: Options) {
  const files$ = ObservableValue<FileRecord[]>([]);
  const total$ = ObservableValue(0);
  const state$ = ObservableValue<'loading' | 'loaded' | 'failed'>('loading');
  let isRunning = false;
  let isOutdated = false;

  async function request(skip: number, limit: number) {
    [isRunning, isOutdated] = [true, false];
    state$.setValue('loading');
    let state: 'loaded' | 'failed' = 'loaded';
    try {
      const page = await load({ skip, limit });
      if (!isOutdated) {
        const before = skip === 0 ? [] : files$.getValue();
        const files = uniqBy([...before, ...page.files], 'id');
        // If a page contains nothing new, files were deleted since they were counted. Stop loading in this case.
        if (skip === 0) total$.setValue(page.total);
        else if (files.length === before.length) total$.setValue(files.length);
        files$.setValue(files);
      }
    } catch (error) {
      state = 'failed';
      if (!isOutdated) onFailure(error);
    }
    isRunning = false;
    if (isOutdated) reload();
    else state$.setValue(state);
  }

  function reload() {
    if (isRunning) isOutdated = true;
    else void request(0, PAGE_SIZE);
  }

  return {
    files$: files$.readOnly(),
    total$: total$.readOnly(),
    state$: state$.readOnly(),
    reload,
    loadUpTo(needed: number) {
      const { length } = files$.getValue();
      if (state$.getValue() !== 'loaded' || length === 0 || length >= Math.min(needed, total$.getValue())) return;
      void request(length, Math.max(needed - length, PAGE_SIZE));
    },
  };
}
