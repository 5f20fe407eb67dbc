import type { List, ListStatistics, ViewType } from '../../src/shared/records';
import { isOfEdition } from '../../src/shared/utils/isOfEdition';
import { userIdsOf } from '../access/accesses';
import { demand, grantOf, holdsInOrganization } from '../access/rights';
import { publicRoles, publishList, unpublishList } from '../access/sharing';
import { activityStamps } from '../activity/activityPages';
import { demandOwnSession } from '../auth/accounts';
import { bySortOrder } from '../db/sortOrder';
import { accesses, lists, views, workspaces } from '../db/tables';
import { countEntries } from '../entries/responses';
import { backgrounds, maySeeBackground } from '../files/backgrounds';
import { deleteFile, storeImage } from '../files/files';
import { caller } from '../http/caller';
import { failure, found } from '../http/errors';
import { integer, listOf, oneOf, optional, orNull } from '../http/parameters';
import { pushViews, syncAccesses } from '../http/pushes';
import { route } from '../http/route';
import { changeDescribed } from '../lists/descriptions';
import { newElement } from '../lists/elementChanges';
import { lastTargetOf } from '../lists/elementMappings';
import { endFormMails } from '../lists/formRecipients';
import { changeList, deleteLists, listValues, makeList, moveList, newList, removeList, restoreList, visibility } from '../lists/lists';
import { makeNotesList } from '../lists/notebooks';
import { appTypes, defaultTag } from '../lists/resourceTags';
import { sortViews, withFormOfSubmitter } from '../lists/views';

type Picture = 'imageId' | 'coverImageId';
/** Deletes the former picture, which would otherwise become a file of the list that everybody finds there. */
function setPicture(list: List, key: Picture, id: number | null): List {
  deleteFile(list[key]);
  return changeList(list, { [key]: id });
}

/** Makes another edition the owner. Adds its tag if the list has none. */
function transferTags(list: List, appType: List['resourceTags'][number]['appType']): List {
  const known = isOfEdition(list, appType);
  const all = known ? list.resourceTags : [...list.resourceTags, defaultTag('list', appType)];
  const owner = all.findIndex((tag) => tag.appType === appType);
  return changeList(list, { resourceTags: all.map(({ appType, tag }, index) => ({ appType, tag, isOwner: index === owner })) });
}

/** Moves a view of this type to the front, because people who open the list for the first time get the first one. */
function moveToFront({ id: listId }: List, type: ViewType): void {
  const findAll = () => views.where({ listId, deprecated_at: null }).sort(bySortOrder);
  const first = findAll().find((view) => view.isPublic && view.type === type);
  if (!first) return;
  sortViews(findAll(), first, null);
  pushViews('update', listId, findAll());
}

export default [
  route('POST /api/v1/workspaces/:workspaceAllId/lists', 'workspace: createListsInWorkspace', {
    body: newList,
    handle: ({ workspace, body }) => (caller().appType === 'quillory' && !body.resourceTags ? makeNotesList : makeList)(workspace, body),
  }),
  route('POST /api/v1/workspaces/:workspaceAllId/lists-with-elements', 'workspace: createListsInWorkspace', {
    body: { list: newList, elements: listOf(newElement) },
    handle: ({ workspace, body }) => makeList(workspace, body.list, body.elements),
  }),

  route('GET /api/v1/lists/:listAllId', 'list: getList', { handle: ({ list }) => withFormOfSubmitter(list, caller().holder) }),
  route('PUT /api/v1/lists/:listAllId', 'list: updateList', {
    body: listValues,
    handle({ list, body, formerValues, demandUnchanged }) {
      demandUnchanged(list);
      const { defaultViewModus = list.defaultViewModus } = body;
      if (defaultViewModus !== list.defaultViewModus) moveToFront(list, defaultViewModus);
      return changeDescribed(list, body, formerValues, (values) => changeList(list, values));
    },
  }),
  route('PUT /api/v1/lists/:listAllId/visibility', 'list: updateListVisibility', {
    body: { visibility },
    handle({ list, body }) {
      const former = userIdsOf({ listId: list.id });
      const changed = endFormMails([{ listId: list.id, workspaceId: null }], () => changeList(list, body));
      syncAccesses(...new Set([...former, ...userIdsOf({ listId: list.id })]));
      return changed;
    },
  }),
  route('PUT /api/v1/lists/:listId/background', 'list: updateList', {
    body: { backgroundId: orNull(integer) },
    handle({ list, body: { backgroundId } }) {
      if (backgroundId !== null && !maySeeBackground(found(backgrounds.get(backgroundId)))) throw failure('NOT_FOUND');
      return changeList(list, { backgroundId });
    },
  }),
  route('PUT /api/v1/lists/:listAllId/apps/:targetAppType/owner', 'list: updateList', {
    handle: ({ list, params }) => transferTags(list, appTypes(params.targetAppType, 'targetAppType')),
  }),

  route('POST /api/v1/lists/:listAllId/image', 'list: updateList', {
    handle: ({ list, file }) => setPicture(list, 'imageId', storeImage(file, { listId: list.id }).id),
  }),
  route('DELETE /api/v1/lists/:listAllId/image', 'list: updateList', { handle: ({ list }) => setPicture(list, 'imageId', null) }),
  route('POST /api/v1/lists/:listAllId/cover', 'list: updateList', {
    handle: ({ list, file }) => setPicture(list, 'coverImageId', storeImage(file, { listId: list.id }).id),
  }),
  route('DELETE /api/v1/lists/:listAllId/cover', 'list: updateList', { handle: ({ list }) => setPicture(list, 'coverImageId', null) }),

  route('PUT /api/v1/lists/:listId/publish', 'list: publishList', {
    body: { roleId: optional(oneOf(...publicRoles)) },
    handle: ({ list, body }) => publishList(list, body.roleId ?? 'readOnlyListUser'),
  }),
  route('PUT /api/v1/lists/:listId/unpublish', 'list: unpublishList', { handle: ({ list }) => unpublishList(list) }),

  route('PUT /api/v1/lists/:listAllId/move/:targetWorkspaceAllId', 'list: moveListToAnotherWorkspace', {
    body: { beforeAnchorId: optional(integer) },
    handle({ list, params, body }) {
      demandOwnSession();
      const target = found(workspaces.find(params.targetWorkspaceAllId));
      demand('createListsInWorkspace', 'workspace', target.id);
      return moveList(list, target.id, body.beforeAnchorId);
    },
  }),

  route('DELETE /api/v1/lists/:listAllId', 'list: deprecateList', {
    alsoFor: holdsInOrganization('deprecateOrganizationResource'),
    handle: ({ list }) => removeList(list),
  }),
  route('PUT /api/v1/deprecated-lists/:listAllId/restore', 'list: deprecateList', { handle: ({ list }) => restoreList(list) }),
  route('DELETE /api/v1/deprecated-lists/:listAllId', 'list: deleteList', {
    handle({ list }) {
      if (!list.deprecated_at) throw failure('NOT_ELIGIBLE', 'Only removed lists can be deleted.');
      deleteLists([list]);
      return list;
    },
  }),

  route('GET /api/v1/lists/:listAllId/lastTargetList', 'list: getList', {
    handle({ list }) {
      const target = lists.get(lastTargetOf(list.id));
      return target && !target.deprecated_at && grantOf(caller().holder, 'list', target.id) ? target : null;
    },
  }),
  route('GET /api/v1/lists/:listAllId/statistics', 'list: getList', {
    handle({ list, grant }): ListStatistics {
      const held = accesses.where({ listId: list.id });
      return {
        entriesTotal: grant.permissions.includes('getListEntries') ? countEntries(list, grant) : 0,
        userListAccesses: held.filter(({ userId }) => userId).length,
        groupListAccesses: held.filter(({ groupId }) => groupId).length,
        lastActivityCreatedAt: activityStamps({ listId: list.id }).activities,
      };
    },
  }),
  route('GET /api/v1/users/me/deprecated-lists', 'user', {
    handle: () => lists.select('"deprecated_at" IS NOT NULL ORDER BY id').filter(mayRestore),
  }),
  route('GET /api/v1/users/me/lists-without-workspace-access', 'user', {
    handle({ user }) {
      const shared = accesses.where({ userId: user.id }).flatMap(({ listId }) => listId ?? []);
      return (
        lists
          .where({ id: shared, deprecated_at: null })
          // an organization may refuse the caller's IP address
          .filter(({ id, workspaceId }) => {
            const { holder } = caller();
            return grantOf(holder, 'list', id) && !grantOf(holder, 'workspace', workspaceId)?.roleId;
          })
      );
    },
  }),
  route('GET /api/v1/lists/:listId/collapsedListPermission', 'user', {
    handle({ params }) {
      const list = found(lists.find(params.listId));
      const { roleId, permissions } = found(grantOf(caller().holder, 'list', list.id));
      return { roleId, permissions };
    },
  }),
];

/** Lists of a removed workspace cannot be restored one by one. They come back with the workspace. */
const mayRestore = ({ id, workspaceId }: List) =>
  grantOf(caller().holder, 'list', id)?.permissions.includes('deprecateList') && !workspaces.get(workspaceId)?.deprecated_at;
