import { getValidationForActivityLoader } from './activityLoaderParameters';
import * as entryDefaults from './entries/entryDefaults';
import * as sorting from './entries/sorting';
import * as subentries from './entries/subentries';
import * as sources from './filters/sources';
import { isQuotaExceededError } from './isQuotaExceededError';

/** Helpers for storing and sorting entries, which are used by the page and the data SDK. */
export const TavrinSharedWorkerUtils = {
  isQuotaExceededError,
  getValidationForActivityLoader,
  ...entryDefaults,
  ...sorting,
  ...subentries,
  ...sources,
};

export type SharedWorkerUtils = typeof TavrinSharedWorkerUtils;
