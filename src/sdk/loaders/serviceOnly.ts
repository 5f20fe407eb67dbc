/*
 * Turns each loader call into one request and returns the answer as it arrives, except for
 * category sort orders. Those go through askAndStore, which hands them to optimisticState, and the
 * loader then picks the one that was asked for.
 */
import { pick } from 'lodash-es';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { CategorySortOrder } from '../../shared/records';
import { getValidationForActivityLoader } from '../../shared/utils/activityLoaderParameters';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { Loaders, LoaderTools } from '../types';
import { makeLoaderRules } from './loaderRules';

/** Loaders that always ask the server, and never read from the offline store. */
export default (tools: LoaderTools): Loaders => {
  const { optimisticState, tavrinFetch } = tools;
  const rules = makeLoaderRules(tools);

  // Sends a GET request after buildUrl has put the values in place of the named parts of the
  // template, such as :listAllId. Without a query, undefined is passed on.
  const getFrom = (template: string, values: object, query?: Record<string, unknown>) =>
    tavrinFetch.get(tavrinFetch.buildUrl(template, values), { query });

  return {
    GLOBAL_FILES: { load: (_identifiers, params) => tavrinFetch.post('users/me/files', params) },
    WORKSPACES: { loadDeprecated: () => tavrinFetch.get('users/me/deprecated-workspaces') },

    BACKGROUNDS: {
      loadForMe: () => tavrinFetch.get('backgrounds/users/me'),
      loadForList: ({ id }: { id?: number }) => getFrom('backgrounds/lists/:listAllId', { listAllId: id }),
    },

    ORGANIZATION: {
      async loadActivities({ id }, params) {
        // As the method is async, an error thrown by the validation reaches the caller as a
        // rejection, before any request is sent. Only the three picked parameters go to the
        // server.
        const question = validateParameters(params, getValidationForActivityLoader());
        return getFrom('organizations/:organizationId/activities', { organizationId: id }, pick(question, ['filter', 'skip', 'limit']));
      },
      loadResources: ({ id }) => getFrom('organizations/:organizationId/resources', { organizationId: id }),
      loadDetails: ({ id }) => getFrom('organizations/:organizationId/details', { organizationId: id }),
    },

    CATEGORY_SORT_ORDER: {
      /** The server returns the sort orders of all fields, and all are stored. */
      async load({ listId, elementId }) {
        const { response } = await rules.askAndStore<CategorySortOrder[]>(
          () => tavrinFetch.post(tavrinFetch.buildUrl('lists/:listAllId/category-sort-orders', { listAllId: listId }), {}),
          (categorySortOrders) => optimisticState.onCategorySortOrdersArrived({ listId, categorySortOrders }),
        );
        // The request does not name the field, so the wanted sort order has to be picked from the
        // answer.
        const sortOrder = response.find((candidate) => candidate.elementId === elementId);
        // By now the answer has been passed on for storing, so the other sort orders are kept even
        // if this one is missing.
        if (!sortOrder) throw TavrinErrorCodes.NOT_FOUND;
        return sortOrder;
      },
    },
  };
};
