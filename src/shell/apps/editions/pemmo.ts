import type { AppConfigProvider } from '../../contracts';

/** The edition for tasks. */
export function configurePemmo(provider: AppConfigProvider) {
  provider.assign({
    allEntriesAreTasks: true,
    navigationUserViews: ['USER_TODAY', 'USER_AGENDA', 'USER_ALL', 'USER_DONE'],
  });
  // The edition's own dialogs go here: provider.setInContext('EntryDetailsDialog', …) for the task details.
}
