import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { AllId } from '../../shared/records';
import { path } from '../../shared/urls';

const listing = 'users/me/subscriptions';

/** Manages the subscriptions of the signed-in user to lists, saved filters and entries. */
module('kelbro.models').factory(
  'SubscriptionModelService',
  inject(['TavrinRest'], (TavrinRest) => {
    function urlOf(operation: string, listAllId: AllId, rest = '') {
      if (!listAllId) {
        console.error('expected listAllId, got', listAllId);
        throw new Error(`SubscriptionModelService::${operation} Error: listAllId is required`);
      }
      return `${listing}/${path`lists/${listAllId}`}${rest}`;
    }
    const filter = (filterAllId: AllId) => `/${path`filter/${filterAllId}`}`;
    const entry = (entryAllId: AllId) => `/${path`entries/${entryAllId}`}`;

    return {
      getSubscriptionsForMe: () => TavrinRest.get(listing),
      getListSubscriptionForMe: (listAllId) => TavrinRest.get(urlOf('getListSubscriptionForMe', listAllId)),
      createListSubscriptionForMe: (listAllId) => TavrinRest.post(urlOf('createListSubscriptionForMe', listAllId), {}),
      deleteListSubscriptionForMe: (listAllId) => TavrinRest.delete(urlOf('deleteListSubscriptionForMe', listAllId)),
      getFilterSubscriptionForMe: (listAllId, filterAllId) =>
        TavrinRest.get(urlOf('getFilterSubscriptionForMe', listAllId, filter(filterAllId))),
      createFilterSubscriptionForMe: (listAllId, filterAllId) =>
        TavrinRest.post(urlOf('createFilterSubscriptionForMe', listAllId, filter(filterAllId)), {}),
      deleteFilterSubscriptionForMe: (listAllId, filterAllId) =>
        TavrinRest.delete(urlOf('deleteFilterSubscriptionForMe', listAllId, filter(filterAllId))),
      getEntrySubscriptionForMe: (listAllId, entryAllId) =>
        TavrinRest.get(urlOf('getEntrySubscriptionForMe', listAllId, entry(entryAllId))),
      createEntrySubscriptionForMe: (listAllId, entryAllId) =>
        TavrinRest.post(urlOf('createEntrySubscriptionForMe', listAllId, entry(entryAllId)), {}),
      deleteEntrySubscriptionForMe: (listAllId, entryAllId) =>
        TavrinRest.delete(urlOf('deleteEntrySubscriptionForMe', listAllId, entry(entryAllId))),
    };
  }),
);
