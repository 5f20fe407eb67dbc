/*
 * Provides the importers that the import dialog offers, each with its label, icon, position and a
 * way to get its dialog. On mobile only CSV is a candidate, elsewhere the others join it, and the
 * app configuration then decides which of them remain.
 */
import { pickBy } from 'lodash-es';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import type { ListImporter } from './contracts';

lazyModule('tavrin.dialogs').factory(
  'TavrinListImporters',
  inject(['$translate', 'appConfig', 'tavrinIsOnMobile', 'tavrinLazyLoad'], ($translate, appConfig, isOnMobile, { makeDialog }) => {
    const onDesktop: Record<string, ListImporter> = {
      TRELLO: {
        id: 'trello',
        name: 'Trello',
        iconClassNames: 'fa fa-trello',
        sortOrder: 1,
        // Wrapped in a function, so that makeDialog is called when the importer is chosen and not
        // while this record is built.
        getDialogFactory: () => makeDialog('tavrin.dialogs', 'CreateListFromTrelloDialog'),
      },
      WUNDERLIST: {
        id: 'wunderlist',
        name: 'Wunderlist',
        iconClassNames: 'tvi tvi-favorites-o',
        sortOrder: 2,
        getDialogFactory: () => makeDialog('tavrin.dialogs', 'WunderlistImportDialog'),
      },
      ASANA: {
        id: 'asana',
        name: 'Asana',
        iconClassNames: 'tvi tvi-asana',
        sortOrder: 3,
        getDialogFactory: () => makeDialog('tavrin.dialogs', 'CreateListFromAsanaDialog'),
      },
      MS_TODO: {
        id: 'mstodo',
        name: 'Microsoft To Do',
        iconClassNames: 'fa fa-windows',
        sortOrder: 4,
        skipWorkspaceSelection: true,
        getDialogFactory: () => makeDialog('tavrin.dialogs', 'MSTodoImportDialog'),
      },
      CALENDAR_SYNC: {
        id: 'calendarSync',
        name: $translate.instant('LIST_ADDONS.CALENDAR_SYNC.NAME'),
        iconClassNames: 'tvi tvi-updated',
        sortOrder: 5,
        getDialogFactory: () => makeDialog('tavrin.dialogs', 'CalendarSyncSelectProviderDialog'),
      },
    };
    // Kept apart because it is offered on mobile too. It shares sort order 4 with Microsoft To Do
    // and is added last, so a stable sort shows it after that one.
    const CSV: ListImporter = {
      id: 'csv',
      name: 'CSV',
      iconClassNames: 'fa fa-table',
      sortOrder: 4,
      getDialogFactory: () => makeDialog('tavrin.dialogs', 'CreateListFromCsvDialog'),
    };
    const isSupported = appConfig.get('supportsListImporter');
    // pickBy also passes the key to its callback, so the arrow function hands on the importer
    // alone.
    return pickBy({ ...(isOnMobile ? {} : onDesktop), CSV }, (importer) => isSupported(importer));
  }),
);
