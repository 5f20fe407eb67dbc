import { getValidationForActivityLoader } from './activityLoaderParameters';
import * as entryDefaults from './entries/entryDefaults';
import * as sorting from './entries/sorting';
import * as subentries from './entries/subentries';
import * as sources from './filters/sources';
import { isQuotaExceededError } from './isQuotaExceededError';

/** Helpers that both the page and the data SDK use to store and sort entries. */
export const TavrinSharedWorkerUtils = {
  isQuotaExceededError,
  getValidationForActivityLoader,
  ...entryDefaults,
  ...sorting,
  ...subentries,
  ...sources,
};

export type SharedWorkerUtils = typeof TavrinSharedWorkerUtils;
