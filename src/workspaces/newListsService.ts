import { omit } from 'lodash-es';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { List } from '../shared/records';

module('kelbro.list').factory(
  'TavrinNewListsService',
  inject(['$rootScope', 'SessionStorageService', 'TavrinUrlService'], ($rootScope, SessionStorageService, TavrinUrlService) => {
    /** The short ids of new lists. Each browser tab has its own, and keeps them after a reload. */
    const newLists$ = $rootScope.PersistedObservableValue<Record<string, true>>({
      key: 'tavrin-new-lists-service-store',
      value: {},
      storage: SessionStorageService,
    });
    const isNew = (shortId: string) => !!newLists$.getValue()[shortId];

    function setIsNew(shortId: unknown, shouldBeNew: boolean) {
      if (typeof shortId !== 'string') {
        console.error('TavrinNewListsService.setIsNew: Invalid parameters', shortId, shouldBeNew);
        return;
      }
      if (isNew(shortId) === shouldBeNew) return;
      newLists$.setValue(shouldBeNew ? { ...newLists$.getValue(), [shortId]: true } : omit(newLists$.getValue(), shortId));
    }

    return {
      init() {
        $rootScope.$on('tavrin-list-added', (_event, payload?: { list?: List }) => {
          // the placeholder of an import has no short id yet
          if (payload?.list?.shortId) setIsNew(payload.list.shortId, true);
        });
        // called when the user opens the list, one of its views or an entry
        TavrinUrlService.state$.onChange((state) => {
          if (/^list(\.|$)/.test(state?.name ?? '')) setIsNew(state?.params?.listShortId, false);
        });
      },

      isListNew(list) {
        if (list) return isNew(list.shortId);
        console.warn('TavrinNewListsService.isListNew: list was nil');
        return false;
      },

      onChange: (callback) => newLists$.onChange(() => callback()),
    };
  }),
);
