import { getValidationForActivityLoader } from './activityLoaderParameters';
import * as entryDefaults from './entryDefaults';
import { isQuotaExceededError } from './isQuotaExceededError';
import * as sorting from './sorting';
import * as sources from './sources';
import * as subentries from './subentries';

/** What page and data SDK need to keep and order entries, as one record. */
export const TavrinSharedWorkerUtils = {
  isQuotaExceededError,
  getValidationForActivityLoader,
  ...entryDefaults,
  ...sorting,
  ...subentries,
  ...sources,
};

export type SharedWorkerUtils = typeof TavrinSharedWorkerUtils;
