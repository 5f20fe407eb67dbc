import { inject } from '../../../framework/injectables';
import type { AppConfigProvider } from '../../contracts';

/** The edition for tasks. */
export function configurePemmo(provider: AppConfigProvider) {
  provider.assign({
    allEntriesAreTasks: true,
    navigationUserViews: ['USER_TODAY', 'USER_AGENDA', 'USER_ALL', 'USER_DONE'],
  });
  provider.setInContext(
    'EntryDetailsDialog',
    inject(['tavrinLazyLoad'], (tavrinLazyLoad) => tavrinLazyLoad.makeDialog('tavrin.dialogs', 'TaskDetailsDialog')),
  );
}
