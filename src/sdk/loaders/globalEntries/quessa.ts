/*
 * Collects figures about the use of each held list: who has access, how many forms and entries it
 * has, and when it last changed. The lists are opened first, and then their views and accesses are
 * peeked from memory. The result is an object keyed by list id.
 */
import { countBy } from 'lodash-es';
import { listViewModi } from '../../../shared/constants/views';
import type { Access, View } from '../../../shared/records';
import type { LoaderTools } from '../../types';
import { inTurn, makeOverviewReader, reportFailure } from './overviews';

/**
 * Compares the timestamps as texts, which gives the right order only while they share one format.
 * Missing ones are skipped, and the result is undefined if there are none.
 */
const newest = (resources: readonly { updated_at?: string | null }[]) =>
  resources.reduce<string | undefined>(
    (latest, { updated_at }) => (updated_at && !(latest && latest >= updated_at) ? updated_at : latest),
    undefined,
  );

export default (tools: LoaderTools) => {
  const { readLists, openLists, isHeld, peek } = makeOverviewReader(tools);

  /** Counts the users, groups, forms and entries of each list. */
  async function countForms() {
    const held = await openLists((await readLists()).filter((list) => !list.isBuilding && isHeld(list)));
    const figures = held.map(({ list, listEntries, liveEntries }) => {
      const listId = list.id;
      const views: View[] = Object.values(peek('VIEWS', { listId }) ?? {});
      const forms = views.filter(({ type }) => type === listViewModi.FORM);
      const accesses: Access[] = peek('ACCESSES_PER_LIST', { listId }) ?? [];
      // An access with a group id counts as a group, any other as a user. countBy leaves out keys
      // without matches, hence the defaults of 0.
      const { groups = 0, users = 0 } = countBy(accesses, ({ groupId }) => (groupId ? 'groups' : 'users'));
      // Uses all entries and not just the live ones, so `lastUpdated` can be later than the change
      // of any counted entry.
      const lastUpdated = newest([list, ...forms, ...listEntries]);
      return [listId, { listId, users, groups, formViews: forms.length, entries: liveEntries.length, lastUpdated }];
    });
    return Object.fromEntries(figures);
  }

  return { loadStatisticsForFormsApp: inTurn(() => countForms().catch(reportFailure)) };
};
