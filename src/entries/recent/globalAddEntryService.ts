import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { ListEntry } from '../../shared/records';
import { flag, validateParameters } from '../../shared/utils/validateParameters';
import type { GlobalAddEntryService } from '../contracts';

const dialogParameters = {
  selectedList: { type: ['object', 'null'], default: null },
  showListSelection: flag(true),
  closeOnClickOutside: flag(true),
  closeOnEscape: flag(true),
  closeOnStateChange: flag(true),
  openCreatedEntry: flag(true),
} as const;

module('tavrin.collection.entry').factory(
  'GlobalAddEntryService',
  inject(['$q', 'TavrinStore', 'TavrinUrlService', 'appConfig'], ($q, TavrinStore, TavrinUrlService, appConfig) => {
    /** Set from the first call on, also while the dialog's module is loading. */
    let whileOpen: angular.IPromise<ListEntry | undefined> | undefined;

    const service: GlobalAddEntryService = {
      openDialog(parameters = {}) {
        const { openCreatedEntry, ...options } = validateParameters(parameters, dialogParameters);
        if (whileOpen) return whileOpen;
        whileOpen = $q.when(appConfig.getInContext('GlobalAddEntryDialog')?.(options)).then((dialog) => dialog?.open());
        return whileOpen
          .finally(() => {
            whileOpen = undefined;
          })
          .then((entry) => {
            // the entry has been created, even if it cannot be opened
            if (entry && openCreatedEntry) service.openCreatedEntry(entry).catch((error) => console.info(error));
            return null;
          });
      },
      openCreatedEntry: ({ listId, shortId, uuid, displayString }) =>
        $q
          .when(TavrinStore.list({ id: listId }).load())
          .then((list) =>
            TavrinUrlService.goToEntryState({ listShortId: list.shortId, entryAllId: shortId || uuid, entryName: displayString }),
          ),
    };
    return service;
  }),
);
