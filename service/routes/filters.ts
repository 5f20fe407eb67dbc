import type { ListFilter } from '../../src/shared/records';
import { type Grant, may } from '../access/rights';
import { now } from '../db/database';
import { lists } from '../db/tables';
import { filterTree } from '../entries/queryParameters';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { boolean, optional, orNull, text, uuid } from '../http/parameters';
import { syncElements } from '../http/pushes';
import { route } from '../http/route';
import { filters } from '../lists/filters';
import { mergeFilterTrees } from '../lists/mergeFilterTrees';

const values = { name: optional(text), description: optional(orNull(text)), isPublic: optional(boolean), filterTree: optional(filterTree) };

const isOwn = (filter: ListFilter) => filter.userId === caller().user?.id;

function findFilter(listId: number, allId: string, { withRemoved = false } = {}): ListFilter {
  const filter = found(filters.find(allId));
  if (filter.listId !== listId || (filter.deprecated_at && !withRemoved)) throw failure('NOT_FOUND');
  return filter;
}

/** Also returns a filter that somebody else has removed in the meantime. It stays removed, and the caller has nothing to decide. */
function findChangeable(listId: number, allId: string): ListFilter {
  const filter = findFilter(listId, allId, { withRemoved: true });
  if (!filter.isPublic && !isOwn(filter)) throw failure('FORBIDDEN');
  return filter;
}

/** Users keep the filters that they have saved, also in published lists where they are no members. */
const isOwnFilter = (_user: unknown, { listAllId, filterAllId }: Record<string, string>): boolean => {
  const [list, filter] = [lists.find(listAllId), filters.find(filterAllId)];
  return filter !== undefined && filter.listId === list?.id && isOwn(filter) && may(caller().holder, 'getListFilters', 'list', list.id);
};

/** Visitors of a published list save filters for themselves only. */
const withoutSharing = <Values extends { isPublic?: boolean }>(body: Values, { permissions }: Grant): Values =>
  permissions.includes('updateListFilters') ? body : { ...body, isPublic: false };

function changed(after: ListFilter, before?: ListFilter): ListFilter {
  if (after.isPublic || before?.isPublic) syncElements(after.listId);
  return after;
}

export default [
  route('GET /api/v1/users/me/lists/:listAllId/filters', 'list: getListFilters', {
    handle: ({ list }) =>
      filters
        .where({ listId: list.id, deprecated_at: null })
        .filter((filter) => filter.isPublic || isOwn(filter))
        .sort((one, other) => one.name.localeCompare(other.name) || one.id - other.id),
  }),
  route('POST /api/v1/users/me/lists/:listAllId/filters', 'list: createListFilters', {
    body: { ...values, uuid: optional(uuid), name: text, filterTree },
    handle({ list, user, grant, body }) {
      if (!user) throw failure('UNAUTHENTICATED');
      return changed(
        filters.insert({ description: null, isPublic: false, ...withoutSharing(body, grant), listId: list.id, userId: user.id }),
      );
    },
  }),
  route('GET /api/v1/lists/:listAllId/filters/:filterAllId', 'list: getListFilters', {
    handle({ list, params }) {
      const filter = findFilter(list.id, params.filterAllId);
      if (!filter.isPublic && !isOwn(filter)) throw failure('FORBIDDEN');
      return filter;
    },
  }),
  route('PUT /api/v1/lists/:listAllId/filters/:filterAllId', 'list: updateListFilters', {
    alsoFor: isOwnFilter,
    body: values,
    handle({ list, params, grant, body, formerValues }) {
      const before = findChangeable(list.id, params.filterAllId);
      if (body.filterTree && formerValues.filterTree) {
        const former = filterTree(formerValues.filterTree, 'formerValues.filterTree');
        body.filterTree = mergeFilterTrees(former, body.filterTree, before.filterTree);
      }
      const after = filters.update(before.id, withoutSharing(body, grant));
      return before.deprecated_at ? after : changed(after, before);
    },
  }),
  route('DELETE /api/v1/lists/:listAllId/filters/:filterAllId', 'list: deprecateListFilters', {
    alsoFor: isOwnFilter,
    handle({ list, params }) {
      const filter = findChangeable(list.id, params.filterAllId);
      return filter.deprecated_at ? filter : changed(filters.update(filter.id, { deprecated_at: now() }));
    },
  }),
];
