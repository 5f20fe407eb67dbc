import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { path } from '../../shared/addresses';
import type { AllId } from '../../shared/records';

const listing = 'users/me/subscriptions';

/** Manages the subscriptions of the signed-in user to lists, saved filters and entries. */
module('kelbro.models').factory(
  'SubscriptionModelService',
  inject(['TavrinRest'], (TavrinRest) => {
    function addressOf(operation: string, listAllId: AllId, rest = '') {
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
      getListSubscriptionForMe: (listAllId) => TavrinRest.get(addressOf('getListSubscriptionForMe', listAllId)),
      createListSubscriptionForMe: (listAllId) => TavrinRest.post(addressOf('createListSubscriptionForMe', listAllId), {}),
      deleteListSubscriptionForMe: (listAllId) => TavrinRest.delete(addressOf('deleteListSubscriptionForMe', listAllId)),
      getFilterSubscriptionForMe: (listAllId, filterAllId) =>
        TavrinRest.get(addressOf('getFilterSubscriptionForMe', listAllId, filter(filterAllId))),
      createFilterSubscriptionForMe: (listAllId, filterAllId) =>
        TavrinRest.post(addressOf('createFilterSubscriptionForMe', listAllId, filter(filterAllId)), {}),
      deleteFilterSubscriptionForMe: (listAllId, filterAllId) =>
        TavrinRest.delete(addressOf('deleteFilterSubscriptionForMe', listAllId, filter(filterAllId))),
      getEntrySubscriptionForMe: (listAllId, entryAllId) =>
        TavrinRest.get(addressOf('getEntrySubscriptionForMe', listAllId, entry(entryAllId))),
      createEntrySubscriptionForMe: (listAllId, entryAllId) =>
        TavrinRest.post(addressOf('createEntrySubscriptionForMe', listAllId, entry(entryAllId)), {}),
      deleteEntrySubscriptionForMe: (listAllId, entryAllId) =>
        TavrinRest.delete(addressOf('deleteEntrySubscriptionForMe', listAllId, entry(entryAllId))),
    };
  }),
);
