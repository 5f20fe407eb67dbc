import { isEmpty } from 'lodash-es';
import { type ActivityCreatedIn, CODES, type LatestActivities, type Watermark } from '../../src/shared/records';
import { activities } from '../activity/activities';
import { activitiesAfter, activityPage, latestActivity } from '../activity/activityPages';
import { readable, toActivity } from '../activity/activityResponses';
import {
  addReaction,
  changeComment,
  convertComment,
  copyComment,
  findComment,
  findReadableComment,
  makeComment,
  removeComment,
  removeReaction,
  toAttachment,
} from '../activity/comments';
import { linkTo } from '../entries/movedEntries';
import { findReachable, findReadable, toEntry } from '../entries/responses';
import { findMoved, getEntry } from '../entries/store';
import { caller } from '../http/caller';
import { found } from '../http/errors';
import {
  amount,
  boolean,
  type Check,
  fields,
  filledText,
  integer,
  listOf,
  oneOf,
  optional,
  orNull,
  stamp,
  text,
  uuid,
} from '../http/parameters';
import { route } from '../http/route';
import { visibleLists, workspacesWithLists } from '../lists/workspaces';

const filter = optional(oneOf(...Object.values(CODES.activityFilters)));
const page = { filter, skip: optional(amount), limit: optional(amount), includeParentActivities: optional(boolean) };
const created_in = optional(listOf(oneOf(...(Object.values(CODES.activityCreatedIn) as ActivityCreatedIn[]))));

const comment = {
  uuid: optional(uuid),
  message: text,
  created_at: optional(stamp),
  parentUUID: optional(orNull(uuid)),
  enrichments: optional(listOf(toAttachment)),
};
const copy = { uuid };
const emoji: typeof text = (value, name) => [...filledText(value, name)].slice(0, 16).join('');

const mark = fields({ id: integer, updated_at: stamp });
/** Null or an empty object to start with the oldest activity. */
const watermark: Check<Watermark | null> = (value, name) => (isEmpty(value) ? null : mark(value, name));
const since = { filter, watermark: optional(watermark), limit: optional(amount), excludeDeprecatedBefore: optional(orNull(stamp)) };
const MAXIMAL_PAGE = 5000;
const limited = <Wanted extends { limit?: number }>({ limit = MAXIMAL_PAGE, ...wanted }: Wanted) => ({
  ...wanted,
  limit: Math.min(Math.max(limit, 1), MAXIMAL_PAGE),
});

export default [
  route('GET /api/v1/users/me/activities', 'user', {
    query: { ...page, created_in },
    handle({ query }) {
      const seen = workspacesWithLists(caller().holder);
      const listIds = seen.flatMap(({ lists }) => lists.map(({ id }) => id));
      return activityPage({ listIds, workspaceIds: seen.map(({ id }) => id) }, query);
    },
  }),
  route('POST /api/v1/latest-activities', 'user', {
    body: { listIds: optional(listOf(integer)), workspaceIds: optional(listOf(integer)), filter },
    handle({ body: { listIds = [], workspaceIds = [], filter } }): LatestActivities {
      const listsOf = (workspaceId: number) => visibleLists(caller().holder, workspaceId).map(({ id }) => id);
      const examined = [...new Set([...listIds, ...workspaceIds.flatMap(listsOf)])];
      return {
        listIds: examined,
        byList: Object.fromEntries(examined.map((id) => [id, latestActivity({ listIds: [id] }, filter)])),
        byWorkspace: Object.fromEntries(
          workspaceIds.map((id) => [id, latestActivity({ workspaceIds: [id], listIds: listsOf(id) }, filter)]),
        ),
      };
    },
  }),
  route('GET /api/v1/organizations/:organizationId/activities', 'organization: getOrganizationActivities', {
    query: page,
    handle: ({ organization, query }) => activityPage({ organizationId: organization.id }, query),
  }),

  route('GET /api/v1/lists/:listAllId/activities', 'list: getListActivities', {
    query: { ...page, created_in },
    handle: ({ list, query }) => activityPage({ listIds: [list.id] }, query),
  }),
  route('POST /api/v1/lists/:listAllId/activities/sync', 'list: getListActivities', {
    body: since,
    handle: ({ list, body }) => activitiesAfter({ listId: list.id }, limited(body)),
  }),
  route('GET /api/v1/lists/:listAllId/entries/:entryAllId/activities', 'list: getListActivities', {
    query: { ...page, listElementIds: optional(listOf(integer)) },
    handle({ list, grant, params, query: { listElementIds, ...query } }) {
      const { id } = findReadable(list, grant, params.entryAllId);
      return activityPage({ listIds: [list.id], listEntryId: id }, { ...query, elementIds: listElementIds });
    },
  }),
  route('POST /api/v1/users/me/lists/:listAllId/activities', 'list: createListActivities', {
    body: comment,
    handle: ({ list, body }) => toActivity(makeComment({ list }, body)),
  }),
  route('POST /api/v1/users/me/lists/:listAllId/entries/:entryAllId/activities', 'list: createListActivities', {
    body: comment,
    handle({ list, grant, params, body }) {
      const entry = findReachable(list, grant, params.entryAllId);
      const comment = makeComment({ list, entry }, body);
      if (!entry.deprecated_at) return toActivity(comment);
      // the author may not know yet where the entry is
      const moved = comment.movedTo ? findMoved(entry.uuid) : undefined;
      return { ...toActivity(comment), entry: { ...toEntry(entry), changedIn: moved && linkTo(moved) } };
    },
  }),
  route('GET /api/v1/lists/:listAllId/activities/:activityAllId', 'list: getListActivities', {
    handle({ list, params }) {
      const activity = readable(activities.find(params.activityAllId));
      return toActivity(found(activity?.listId === list.id ? activity : null));
    },
  }),
  route('PUT /api/v1/lists/:listAllId/activities/:activityAllId', 'list: updateListActivities', {
    body: { message: text },
    handle: ({ list, params, body }) => toActivity(changeComment(findComment({ list }, params.activityAllId), body.message)),
  }),
  route('DELETE /api/v1/lists/:listAllId/activities/:activityAllId', 'list: deprecateListActivities', {
    handle: ({ list, grant, params }) => toActivity(removeComment(findComment({ list }, params.activityAllId), grant)),
  }),

  route('GET /api/v1/workspaces/:workspaceAllId/activities', 'workspace: getWorkspaceActivities', {
    query: { ...page, created_in },
    handle({ workspace, query }) {
      const listIds = visibleLists(caller().holder, workspace.id).map(({ id }) => id);
      return activityPage({ workspaceIds: [workspace.id], listIds }, query);
    },
  }),
  route('POST /api/v1/workspaces/:workspaceAllId/activities/sync', 'workspace: getWorkspaceActivities', {
    body: since,
    handle: ({ workspace, body }) => activitiesAfter({ workspaceId: workspace.id }, limited(body)),
  }),
  route('POST /api/v1/users/me/workspaces/:workspaceAllId/activities', 'workspace: createWorkspaceActivities', {
    body: comment,
    handle: ({ workspace, body }) => toActivity(makeComment({ workspace }, body)),
  }),
  route('GET /api/v1/workspaces/:workspaceAllId/activities/:activityAllId', 'workspace: getWorkspaceActivities', {
    handle({ workspace, params }) {
      const activity = readable(activities.find(params.activityAllId));
      return toActivity(found(activity?.workspaceId === workspace.id ? activity : null));
    },
  }),
  route('PUT /api/v1/workspaces/:workspaceAllId/activities/:activityAllId', 'workspace: updateWorkspaceActivities', {
    body: { message: text },
    handle: ({ workspace, params, body }) => toActivity(changeComment(findComment({ workspace }, params.activityAllId), body.message)),
  }),
  route('DELETE /api/v1/workspaces/:workspaceAllId/activities/:activityAllId', 'workspace: deprecateWorkspaceActivities', {
    handle: ({ workspace, grant, params }) => toActivity(removeComment(findComment({ workspace }, params.activityAllId), grant)),
  }),

  route('POST /api/v1/activities/:activityAllId/reactions', 'user', {
    body: { uuid, emoji },
    handle: ({ params, body }) => toActivity(addReaction(findReadableComment(params.activityAllId), body)),
  }),
  route('DELETE /api/v1/activities/:activityAllId/reactions/:reactionUUID', 'user', {
    handle: ({ params }) => toActivity(removeReaction(findReadableComment(params.activityAllId), params.reactionUUID)),
  }),

  route('POST /api/v1/activities/:activityAllId/copy/lists/:listAllId', 'list: createListActivities', {
    body: copy,
    handle: ({ list, params, body }) => toActivity(copyComment(findReadableComment(params.activityAllId), { list }, body.uuid)),
  }),
  route('POST /api/v1/activities/:activityAllId/copy/lists/:listAllId/entries/:entryAllId', 'list: createListActivities', {
    body: copy,
    handle({ list, grant, params, body }) {
      const entry = findReachable(list, grant, params.entryAllId);
      return toActivity(copyComment(findReadableComment(params.activityAllId), { list, entry }, body.uuid));
    },
  }),
  route('POST /api/v1/activities/:activityAllId/copy/workspaces/:workspaceAllId', 'workspace: createWorkspaceActivities', {
    body: copy,
    handle: ({ workspace, params, body }) => toActivity(copyComment(findReadableComment(params.activityAllId), { workspace }, body.uuid)),
  }),
  route('POST /api/v1/activities/:activityAllId/convert/lists/:listAllId/entries', 'list: createListEntries', {
    body: { entryPrototype: fields({ uuid }) },
    handle({ list, grant, params, body }) {
      const { entry, activity } = convertComment(findReadableComment(params.activityAllId), list, grant, body.entryPrototype.uuid);
      return { entry: toEntry(found(getEntry(entry.id))), activity: toActivity(activity) };
    },
  }),
];
