import { getValidationForActivityLoader } from './activityLoaderParameters';
import * as entryDefaults from './entryDefaults';
import { isQuotaExceededError } from './isQuotaExceededError';
import * as sorting from './sorting';
import * as sources from './sources';
import * as subentries from './subentries';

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
