/*
 * Sets up the edition for tasks, in which all entries are tasks, with its own navigation views,
 * details dialog and recurrence types.
 */
import { inject } from '../../../framework/injectables';
import { CODES } from '../../../shared/records';
import type { AppConfigProvider } from '../../contracts';

/** Configures the edition for tasks. */
export function configurePemmo(provider: AppConfigProvider) {
  provider.assign({
    allEntriesAreTasks: true,
    navigationUserViews: ['USER_TODAY', 'USER_AGENDA', 'USER_ALL', 'USER_DONE'],
  });
  // The dialog is requested through tavrinLazyLoad when this function is invoked, not while the
  // edition is being configured.
  provider.setInContext(
    'EntryDetailsDialog',
    inject(['tavrinLazyLoad'], (tavrinLazyLoad) => tavrinLazyLoad.makeDialog('tavrin.dialogs', 'TaskDetailsDialog')),
  );
  provider.setInContext(
    'supportedRecurrenceRuleTypes',
    inject([], () => [CODES.recurrence.types.auto, CODES.recurrence.types.task]),
  );
}
