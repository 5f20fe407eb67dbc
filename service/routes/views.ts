import { isEqual, pick } from 'lodash-es';
import { CODES, type List, type TextsOfBoth, type View, type ViewType } from '../../src/shared/records';
import { mergeViewSettings } from '../../src/shared/utils/entries/mergeViewSettings';
import { collaboratorIdsOf, type Grant, seesAll } from '../access/rights';
import { toUsers } from '../auth/people';
import { now, table } from '../db/database';
import { bySortOrder } from '../db/sortOrder';
import { views } from '../db/tables';
import { migrateMindMap } from '../entries/mindMaps';
import { viewSettings } from '../entries/queryParameters';
import { caller } from '../http/caller';
import { describedFailure, failure, found } from '../http/errors';
import { allId, amount, boolean, integer, oneOf, optional, orNull, text, uuid } from '../http/parameters';
import { pushOwnView, pushViews, syncElements, syncEntries, syncUserViews, syncWorkspaceActivities } from '../http/pushes';
import { route } from '../http/route';
import { changeList } from '../lists/lists';
import { asSetBy, maySetForAll, storeOwnSettings } from '../lists/ownViewSettings';
import { formOfSubmitter, makeView, sortViews, viewsOfUser, visibleViews } from '../lists/views';

const viewType = oneOf(...Object.values(CODES.viewTypes));
const newView = { uuid: optional(uuid), name: optional(text), type: viewType, settings: optional(viewSettings) };
const changes = {
  name: optional(text),
  description: optional(orNull(text)),
  settings: optional(viewSettings),
  isPublic: optional(boolean),
  /** Null restores a removed view. Other values are refused, because views are removed with DELETE. */
  deprecated_at: optional(orNull(oneOf<never>())),
};
const order = { toSortAllId: allId, beforeAnchorAllId: optional(orNull(allId)) };

/** The view that each user last opened in each list. */
const lastViews = table<{ id: number; userId: number; listId: number; viewId: number }>('lastViews', { columns: ['userId', 'listId'] });

function rememberView(listId: number, viewId: number) {
  const { user } = caller();
  if (!user) return;
  const known = lastViews.first({ userId: user.id, listId });
  if (!known) lastViews.insert({ userId: user.id, listId, viewId });
  else if (known.viewId !== viewId) lastViews.update(known.id, { viewId });
}

/**
 * Changes a view, but keeps settings that others have changed since the caller loaded it. If a text then has both versions of a paragraph,
 * the result also has the settings before and after the change.
 */
function changeView(view: View, { settings, ...values }: Partial<View>, formerValues: Readonly<Record<string, unknown>>) {
  const merged = settings && mergeViewSettings(formerValues.settings, settings, view.settings);
  const changed = views.update(view.id, { ...values, ...(merged && { settings: merged.settings }) });
  const textsOfBoth: TextsOfBoth = { [view.uuid]: { before: pick(view, 'settings'), saved: pick(changed, 'settings') } };
  return { changed, ...(merged?.hasTextsOfBoth && { textsOfBoth }) };
}

/** Returns the view with the caller's own settings. */
const asSeen = (view: View) => asSetBy(caller().holder, view);

const isAllIdOf = (view: View, id: string | number) => [String(view.id), view.uuid, view.shortId].includes(String(id));

/**
 * Finds a view that the caller may see, in the list or workspace of the URL. Changes and removals also pass `withRemoved`: if somebody
 * else has removed the view in the meantime, it takes the change but stays removed, and the caller has nothing to decide.
 */
const findView = (place: { listId: number } | { workspaceId: number }, id: string | number, options?: { withRemoved: boolean }) =>
  found(visibleViews(place, options).find((view) => isAllIdOf(view, id)));

const findOwnView = (userId: number, id: string | number, options?: { withRemoved: boolean }) =>
  found(viewsOfUser(userId, options).find((view) => isAllIdOf(view, id)));

/** Makes the user's other devices reload the user's views. */
function changedForUser<Result>(userId: number, result: Result): Result {
  syncUserViews(userId);
  return result;
}

/** Returns the user's view of this type across lists, and creates it on first use. */
const ownViewOfType = (userId: number, type: ViewType) =>
  viewsOfUser(userId).find((view) => view.type === type) ?? changedForUser(userId, makeView({ userId }, { type }));

/**
 * A form decides which fields take the answers of others, and can mail them to anybody. So only those who see the whole list make, change,
 * move or remove the forms that others use.
 */
const mayChangeForAll = (type: ViewType, grant: Grant) => type !== CODES.viewTypes.FORM || seesAll(grant);

function demandForm({ type, isPublic = true }: Pick<View, 'type'> & Partial<View>, grant: Grant): void {
  if (isPublic && !mayChangeForAll(type, grant))
    throw failure('MISSING_PERMISSIONS', 'Only those who see the whole list can change its forms.');
}

/** Every role has the right to update views. Clients send all values with each save, so only changed ones are checked. */
function demandMayChange(view: View, changedKeys: readonly string[], grant: Grant): void {
  const { user } = caller();
  const staysPrivate = !view.isPublic && !changedKeys.includes('isPublic');
  if (staysPrivate) return;
  if (grant.isPublic || !user) throw failure('MISSING_PERMISSIONS', 'Visitors cannot change a view that others see.');
  demandForm({ type: view.type }, grant);
  // the settings of a form are its questions
  if (!maySetForAll(grant) && (view.type === CODES.viewTypes.FORM || changedKeys.some((key) => key !== 'settings'))) {
    throw failure('MISSING_PERMISSIONS', 'This role can change only how it sees a view itself.');
  }
}

/** Notifies the other clients. The settings of the list name its first tab, with which newcomers start. */
function changedInList(action: 'update' | 'delete', list: List, changed: View[]): void {
  pushViews(action, list.id, changed);
  const tabs = views.where({ listId: list.id, deprecated_at: null }).filter(({ isPublic }) => isPublic);
  const [first] = tabs.sort(bySortOrder);
  if (first && first.type !== list.defaultViewModus) changeList(list, { defaultViewModus: first.type });
}

/** Views of a workspace have no push message of their own: clients compare the workspace's timestamps. */
function changedInWorkspace<Result>(workspaceId: number, result: Result): Result {
  syncWorkspaceActivities(workspaceId);
  return result;
}

export default [
  route('GET /api/v1/users/me/lists/:listAllId/views', 'list: getListViews', {
    handle: ({ list }) => visibleViews({ listId: list.id }).map(asSeen),
  }),
  route('POST /api/v1/users/me/lists/:listAllId/views', 'list: createListViews', {
    body: newView,
    handle({ list, grant, body }) {
      demandForm(body, grant);
      const view = makeView({ listId: list.id }, body);
      pushViews('create', list.id, [view]);
      return view;
    },
  }),
  route('GET /api/v1/users/me/lists/:listAllId/views/preferred', 'list: getListViews', {
    query: {
      viewType: optional(oneOf<'any' | ViewType>('any', ...Object.values(CODES.viewTypes))),
      similarViewAllId: optional(allId),
      autoCreatePreferredViewType: optional(boolean),
    },
    handle({ list, user, grant, query: { viewType: type, similarViewAllId, autoCreatePreferredViewType } }) {
      const seen = visibleViews({ listId: list.id });
      const wanted = type === 'any' ? undefined : type;
      const mayShare = (type: ViewType) => grant.permissions.includes('createListViews') && mayChangeForAll(type, grant);
      const mayMake = autoCreatePreferredViewType && wanted !== undefined && mayShare(wanted);
      const make = (type: ViewType) => {
        // Users who may not add views get a private one if the list has none that they can see.
        const view = makeView({ listId: list.id }, { type, isPublic: mayShare(type) });
        pushViews('create', list.id, [view]);
        return view;
      };
      const last = user && lastViews.first({ userId: user.id, listId: list.id })?.viewId;
      const view =
        (similarViewAllId !== undefined && seen.find((view) => isAllIdOf(view, similarViewAllId))) ||
        (!wanted && formOfSubmitter(list, grant)) ||
        seen.find((view) => view.type === wanted) ||
        (mayMake && make(wanted)) ||
        seen.find(({ id }) => id === last) ||
        seen[0];
      if (!view && !user) throw failure('NO_PUBLIC_VIEW_FOUND');
      const chosen = view ?? make(list.defaultViewModus);
      rememberView(list.id, chosen.id);
      return asSeen(chosen);
    },
  }),
  route('PUT /api/v1/users/me/lists/:listAllId/views/preferred', 'list: getListViews', {
    body: { viewId: integer },
    handle: ({ list, body }) => rememberView(list.id, findView({ listId: list.id }, body.viewId).id),
  }),

  route('PUT /api/v1/lists/:listAllId/views/sort', 'list: reorderListViews', {
    body: order,
    handle({ list, grant, body: { toSortAllId, beforeAnchorAllId } }) {
      const place = { listId: list.id };
      const findAll = () => views.where({ ...place, deprecated_at: null }).sort(bySortOrder);
      const moved = findView(place, toSortAllId);
      // visitors get the first one
      demandForm(moved, grant);
      sortViews(findAll(), moved, beforeAnchorAllId == null ? null : findView(place, beforeAnchorAllId));
      changedInList('update', list, findAll());
      return visibleViews(place, { withRemoved: true });
    },
  }),
  route('PUT /api/v1/lists/:listAllId/views/:viewAllId', 'list: updateListViews', {
    body: changes,
    handle({ list, grant, params, body, formerValues, demandUnchanged }) {
      const shared = findView({ listId: list.id }, params.viewAllId, { withRemoved: true });
      const before = asSeen(shared);
      if (!before.deprecated_at) demandUnchanged(before);
      const changedKeys = (Object.keys(body) as (keyof typeof body)[]).filter((key) => !isEqual(body[key], before[key]));
      if (!changedKeys.length) return before;
      demandMayChange(before, changedKeys, grant);
      if (before.isPublic && !maySetForAll(grant)) {
        const { id: userId } = found(caller().user);
        storeOwnSettings(userId, shared, mergeViewSettings(formerValues.settings, body.settings ?? {}, before.settings).settings);
        const own = asSeen(shared);
        pushOwnView(userId, own);
        return own;
      }
      // a view that becomes private belongs to the user who changed it
      const owner = before.isPublic && body.isPublic === false ? { userId: caller().user?.id ?? before.userId } : {};
      const { changed, ...texts } = changeView(before, { ...body, ...owner }, formerValues);
      // a new name or other settings do not change which tab is the first, and the list may name a view that it does not have yet
      if (changedKeys.includes('deprecated_at') || changedKeys.includes('isPublic')) changedInList('update', list, [changed]);
      else pushViews('update', list.id, [changed]);
      return { ...changed, ...texts };
    },
  }),
  route('DELETE /api/v1/lists/:listAllId/views/:viewAllId', 'list: deprecateListViews', {
    handle({ list, grant, params }) {
      const former = findView({ listId: list.id }, params.viewAllId, { withRemoved: true });
      if (former.deprecated_at) return former;
      demandForm(former, grant);
      const { id, isPublic } = former;
      const others = views.where({ listId: list.id, deprecated_at: null }).filter((view) => view.id !== id);
      if (isPublic && !others.some((view) => view.isPublic)) throw describedFailure('NOT_ELIGIBLE', 'ERRORS.LAST_VIEW');
      const view = views.update(id, { deprecated_at: now() });
      changedInList('delete', list, [view]);
      return view;
    },
  }),
  route('POST /api/v1/lists/:listAllId/views/:viewAllId/copy', 'list: createListViews', {
    body: { name: optional(text), uuid: optional(uuid) },
    handle({ list, grant, params, body }) {
      const { type, name, description, settings, isPublic } = findView({ listId: list.id }, params.viewAllId);
      demandForm({ type, isPublic }, grant);
      const view = makeView({ listId: list.id }, { type, name, description, settings, isPublic, ...body });
      pushViews('create', list.id, [view]);
      return view;
    },
  }),

  route('POST /api/v1/lists/:listAllId/bravinet/:viewAllId/migrate', 'list: createListElements', {
    handle({ list, grant, params }) {
      const response = migrateMindMap(list, grant, findView({ listId: list.id }, params.viewAllId));
      pushViews('create', list.id, [response.mindmapView]);
      syncElements(list.id);
      // The response does not contain the entries that were arranged in the tree.
      syncEntries(list.id, { toSender: true });
      return response;
    },
  }),

  route('GET /api/v1/workspaces/:workspaceAllId/views', 'workspace: getWorkspaceViews', {
    handle: ({ workspace }) => visibleViews({ workspaceId: workspace.id }),
  }),
  route('POST /api/v1/workspaces/:workspaceAllId/views', 'workspace: createWorkspaceViews', {
    body: newView,
    handle: ({ workspace, body }) => changedInWorkspace(workspace.id, makeView({ workspaceId: workspace.id }, body)),
  }),
  route('PUT /api/v1/workspaces/:workspaceAllId/views/sort', 'workspace: reorderWorkspaceViews', {
    body: order,
    handle({ workspace, body: { toSortAllId, beforeAnchorAllId } }) {
      const place = { workspaceId: workspace.id };
      const anchor = beforeAnchorAllId == null ? null : findView(place, beforeAnchorAllId);
      sortViews(visibleViews(place), findView(place, toSortAllId), anchor);
      return changedInWorkspace(workspace.id, visibleViews(place, { withRemoved: true }));
    },
  }),
  route('PUT /api/v1/workspaces/:workspaceAllId/views/:viewAllId', 'workspace: updateWorkspaceViews', {
    body: changes,
    handle({ workspace, params, body, formerValues, demandUnchanged }) {
      const view = findView({ workspaceId: workspace.id }, params.viewAllId, { withRemoved: true });
      if (!view.deprecated_at) demandUnchanged(view);
      return changedInWorkspace(workspace.id, changeView(view, body, formerValues).changed);
    },
  }),
  route('DELETE /api/v1/workspaces/:workspaceAllId/views/:viewAllId', 'workspace: deprecateWorkspaceViews', {
    handle({ workspace, params }) {
      const view = findView({ workspaceId: workspace.id }, params.viewAllId, { withRemoved: true });
      return view.deprecated_at ? view : changedInWorkspace(workspace.id, views.update(view.id, { deprecated_at: now() }));
    },
  }),

  route('GET /api/v1/users/me/views', 'user', { handle: ({ user }) => viewsOfUser(user.id) }),
  route('POST /api/v1/users/me/views', 'user', {
    body: newView,
    handle: ({ user, body }) => changedForUser(user.id, makeView({ userId: user.id }, body)),
  }),
  route('PUT /api/v1/users/me/views/sort', 'user', {
    body: order,
    handle({ user, body: { toSortAllId, beforeAnchorAllId } }) {
      const anchor = beforeAnchorAllId == null ? null : findOwnView(user.id, beforeAnchorAllId);
      sortViews(viewsOfUser(user.id), findOwnView(user.id, toSortAllId), anchor);
      return changedForUser(user.id, viewsOfUser(user.id));
    },
  }),
  route('GET /api/v1/users/me/views/preferred', 'user', {
    query: { viewType },
    handle: ({ user, query }) => ownViewOfType(user.id, query.viewType),
  }),
  route('GET /api/v1/users/me/calendar/preferred', 'user', {
    handle: ({ user }) => ownViewOfType(user.id, CODES.viewTypes.USER_CALENDAR),
  }),
  route('GET /api/v1/users/me/views/tags/preferred', 'user', {
    handle: ({ user }) => ownViewOfType(user.id, CODES.viewTypes.USER_TAGS),
  }),
  route('GET /api/v1/users/me/views/user-assignments/preferred', 'user', {
    handle: ({ user }) => ownViewOfType(user.id, CODES.viewTypes.USER_ASSIGNMENTS),
  }),
  route('GET /api/v1/users/me/views/user-assignments/suggested-users', 'user', {
    query: { limit: optional(amount), skip: optional(amount) },
    handle({ user, query: { skip = 0, limit = 500 } }) {
      const people = toUsers(collaboratorIdsOf(user.id)).filter(({ id }) => id !== user.id);
      return people.sort((one, other) => one.displayname.localeCompare(other.displayname) || one.id - other.id).slice(skip, skip + limit);
    },
  }),
  route('GET /api/v1/users/me/views/:viewAllId', 'user', { handle: ({ user, params }) => findOwnView(user.id, params.viewAllId) }),
  route('PUT /api/v1/users/me/views/:viewAllId', 'user', {
    body: changes,
    handle({ user, params, body, formerValues, demandUnchanged }) {
      const view = findOwnView(user.id, params.viewAllId, { withRemoved: true });
      if (!view.deprecated_at) demandUnchanged(view);
      return changedForUser(user.id, changeView(view, body, formerValues).changed);
    },
  }),
  route('DELETE /api/v1/users/me/views/:viewAllId', 'user', {
    handle({ user, params }) {
      const view = findOwnView(user.id, params.viewAllId, { withRemoved: true });
      return view.deprecated_at ? view : changedForUser(user.id, views.update(view.id, { deprecated_at: now() }));
    },
  }),
];
