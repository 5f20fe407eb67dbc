/*
 * Searches the stored comments with a parsed query tree. The tree is first compiled into a single
 * function that tests a message. The activities are then read, sorted from newest to oldest and
 * tested one by one until the limit is reached. Invalid queries therefore fail before any
 * activities are read.
 */
import { isEmpty, orderBy } from 'lodash-es';
import { activityTypes } from '../../shared/constants/activities';
import type { Activity } from '../../shared/records';
import { getValidationForActivityLoader } from '../../shared/utils/activityLoaderParameters';
import { makeLuceneUtils, type QueryTreeNode } from '../../shared/utils/filters/luceneUtils';
import { type ParametersFor, typed, validateParameters } from '../../shared/utils/validateParameters';
import type { LoaderTools } from '../types';

const { LUCENE_IMPLICIT_KEYWORD, LUCENE_OPERATORS, getLuceneStringFilter } = makeLuceneUtils();

type Test = (message: string | null) => boolean;

const never: Test = () => false;

/** Compiles the query to a test for the text of a comment. Comments have no fields, so terms for a field match nothing. */
function compileCommentQuery(node: QueryTreeNode | null | undefined): Test {
  // An empty query finds nothing rather than everything. The same holds for an empty operand
  // within a larger query.
  if (!node || isEmpty(node)) return never;
  const { operator, left, field } = node;
  if (operator) {
    // Only own properties count, because a name such as "constructor" would otherwise be found on
    // the prototype of the object.
    if (!Object.hasOwn(LUCENE_OPERATORS, operator)) throw new Error(`Invalid operator: ${operator}`);
    const { compare, earlyReturn } = LUCENE_OPERATORS[operator];
    const [passesLeft, passesRight] = [compileCommentQuery(left), compileCommentQuery(node.right)];
    return (message) => {
      const isLeft = passesLeft(message);
      // With earlyReturn, a failed left side settles the result as false and the right side is not
      // tested. Other operators need both sides: for OR, the right one can still match.
      return isLeft || !earlyReturn ? compare(isLeft, passesRight(message)) : false;
    };
  }
  // A node with a left side but no operator is just a wrapper, as in { left: { field, term } }.
  if (left) return compileCommentQuery(left);
  if (!field) throw new Error('Invalid query expression');
  return field === LUCENE_IMPLICIT_KEYWORD ? getLuceneStringFilter(node) : never;
}

export const searchParameters = {
  ...getValidationForActivityLoader(),
  query: typed<QueryTreeNode | null | undefined>('object', 'null', 'undefined'),
  created_in: { ...typed<readonly Activity['created_in'][] | null>('array', 'null'), default: null },
  listIds: { ...typed<readonly number[] | null>('array', 'null'), default: null },
} as const;

/** Finds the newest comments that match a query in the local data. */
export function makeLuceneSearchComments({ inMemoryDb, optimisticState, resourceHandlers }: LoaderTools) {
  async function readActivities(listIds: readonly number[] | null): Promise<Activity[]> {
    // Null means all stored activities, while an empty array means no lists and so finds nothing.
    if (!listIds) return inMemoryDb.loadAllActivities();
    // The states of the lists have to be in memory before the optimistic state is read below,
    // otherwise their activities would be missing.
    await inMemoryDb.ensureStatesAreLoaded({ listIds, withEntries: false });
    return listIds.flatMap((listId) => Object.values(resourceHandlers.ACTIVITIES.get(optimisticState.getData(), { listId }) ?? {}));
  }

  return async (params?: ParametersFor<typeof searchParameters>): Promise<Activity[]> => {
    const { query, created_in, listIds, limit } = validateParameters(params, searchParameters);
    const matches = compileCommentQuery(query);
    // Comments of the same time are ordered by ascending id, which keeps the result stable when
    // the limit cuts between them.
    const newestFirst = orderBy(await readActivities(listIds), [({ created_at }) => Date.parse(created_at), 'id'], ['desc', 'asc']);

    const found: Activity[] = [];
    for (const activity of newestFirst) {
      if (found.length >= limit) break;
      // Without created_in, comments from all places pass. An empty array lets none pass.
      const isWanted =
        activity.type === activityTypes.TYPE.COMMENT && !activity.deprecated_at && (created_in?.includes(activity.created_in) ?? true);
      if (isWanted && matches(activity.message)) found.push(activity);
    }
    return found;
  };
}
