/*
 * Provides one loader for a single recurrence rule and one for all rules of a list. Each gives
 * offlineFirst two routes: reading the list's local state, or asking the server and writing the
 * answer to inMemoryDb under the same identifiers.
 */
import { sortBy } from 'lodash-es';
import type { RecurrenceRule } from '../../shared/records';
import type { Loaders, LoaderTools } from '../types';
import { makeLoaderRules } from './loaderRules';

/** Loads the recurrence rules of a list. */
export default (tools: LoaderTools): Loaders => {
  const { inMemoryDb, tavrinFetch } = tools;
  const rules = makeLoaderRules(tools);

  return {
    RECURRENCE_RULE: {
      load: ({ listId, id }) =>
        rules.offlineFirst<RecurrenceRule>(
          { listId },
          {
            // Nothing is filtered here, so a deprecated rule can still be loaded by its id.
            offline: () => rules.readFromList('RECURRENCE_RULE', { listId, id }),
            server: () =>
              rules.askAndKeep<RecurrenceRule>(
                () => tavrinFetch.get(tavrinFetch.buildUrl('lists/:listId/recurrence/rules/:ruleId', { listId, ruleId: id })),
                (rule) => inMemoryDb.update('RECURRENCE_RULE', { listId, id }, rule),
              ),
          },
        ),
    },

    RECURRENCE_RULES: {
      load: ({ listId }) =>
        rules.offlineFirst<RecurrenceRule[]>(
          { listId },
          {
            async offline() {
              // The store holds the rules as a record that can include deprecated ones. They are
              // dropped, and sorting by id gives the rest a fixed order.
              const held = Object.values<RecurrenceRule>(await rules.readFromList('RECURRENCE_RULES', { listId }));
              return sortBy(
                held.filter(({ deprecated_at }) => !deprecated_at),
                'id',
              );
            },
            server: () =>
              rules.askAndKeep<RecurrenceRule[]>(
                () => tavrinFetch.get(tavrinFetch.buildUrl('lists/:listId/recurrence/rules', { listId })),
                (arrived) => inMemoryDb.update('RECURRENCE_RULES', { listId }, arrived),
              ),
          },
        ),
    },
  };
};
