/*
 * Provides the logic that apps sharing the same workspaces and lists have in common: names, icons
 * and descriptions of apps, display names of resources, and sorting. Resource tags tell which app
 * a resource belongs to, and the names of chat workspaces and their lists are derived from them.
 * Where an edition can supply its own behaviour, appConfig is asked at the time of the call and a
 * default is used if it has none.
 */
import { toKebabCase } from '../../binding/utils/codeNames';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { textEllipsis } from '../../shared/constants/texts';
import type { Edition } from '../../shared/editions';
import type { List, ResourceTag, Workspace } from '../../shared/records';
import { isOfEdition } from '../../shared/utils/isOfEdition';
import type { SharedAppLogic } from '../contracts';

/**
 * The part of a workspace's appData that is read here. All of it is optional, so readers need a
 * fallback.
 */
interface Chat {
  users?: { id: number; fullname: string }[];
  groups?: { name: string; isAllUsers?: boolean }[];
}

/** A sentence names at most this many lists. */
const MAX_NAMED_LISTS = 10;

/**
 * Gives an empty object when there is no chat data, so that callers can read users and groups
 * without checking the levels above.
 */
const chatOf = (workspace: Workspace): Chat => (workspace as { appData?: { chat?: Chat } }).appData?.chat ?? {};

module('tavrin.apps').factory(
  'SharedAppLogic',
  inject(
    ['$injector', '$q', '$translate', 'appConfig', 'globals', 'TavrinControlsShared'],
    ($injector, $q, $translate, appConfig, { appType: currentType }, TavrinControlsShared): SharedAppLogic => {
      // Typed as partial because types also come from resource tags, which may name an app that is
      // not in this table.
      const apps: Partial<Record<string, Edition>> = TavrinControlsShared.apps;
      const { murmo, quillory } = TavrinControlsShared.apps;

      // The type and the tag name must match within the same tag. With owned set, that tag must
      // also have isOwner exactly true, so a missing value does not count.
      const hasTag = (
        { resourceTags }: { resourceTags?: ResourceTag[] },
        { type }: { type: string },
        name: string,
        options: { owned: boolean } = { owned: false },
      ) =>
        Boolean(
          resourceTags?.some(({ appType, tag, isOwner }) => appType === type && tag === name && (!options.owned || isOwner === true)),
        );
      const owned = { owned: true };

      const isPrivateChatWorkspace = (workspace: Workspace) => hasTag(workspace, murmo, murmo.resourceTags.workspaces.privateChat);
      const isOrganizationGroupChatWorkspace = (workspace: Workspace) =>
        hasTag(workspace, murmo, murmo.resourceTags.workspaces.organizationGroupChat);
      const isGeneratedChatTaskList = (list: List) => hasTag(list, murmo, murmo.resourceTags.lists.tasks, owned);
      // Such lists are shown under the name of their workspace, see getListName. The task lists
      // must be owned by the app, while for notes the tag is enough.
      const shouldDisplayWorkspaceForList = (list: List) =>
        isGeneratedChatTaskList(list) ||
        hasTag(list, quillory, quillory.resourceTags.lists.tasks, owned) ||
        hasTag(list, quillory, quillory.resourceTags.lists.notes);

      // Returns the first member who is not the current user, or undefined if the chat data has no
      // such member.
      const getPrivateChatUser = (workspace: Workspace) => {
        const ownId = $injector.get('AuthenticationService').getCurrentUserId();
        return chatOf(workspace).users?.find(({ id }) => id !== ownId) as ReturnType<SharedAppLogic['getPrivateChatUser']>;
      };

      // The order matters: a private chat is named after the other person, an organization's group
      // chat after its first group, and anything else by its own name. A group chat without group
      // data falls through to the workspace's name.
      function getWorkspaceName(workspace?: Workspace | null): string {
        if (!workspace) return $translate.instant('ERRORS.NOT_FOUND.NAME');
        if (isPrivateChatWorkspace(workspace))
          return getPrivateChatUser(workspace)?.fullname ?? $translate.instant('STORE.USER_NOT_CACHED');
        const group = isOrganizationGroupChatWorkspace(workspace) && chatOf(workspace).groups?.[0];
        if (group) return group.isAllUsers ? $translate.instant('ALL_USERS_GROUP') : group.name;
        return workspace.name;
      }

      const getAppName = (type: string) => apps[type]?.name ?? type;
      // Falls back in steps: a known app without a short name gives its full name, and an unknown
      // type gives the type itself.
      const getAppShortName = (type: string) => apps[type]?.shortName ?? getAppName(type);
      const getAppIconClassNames = (type: string) => apps[type]?.iconClassNames ?? '';
      const getAppDescription = (type: string) => {
        // Builds the key in upper case with underscores, so the type 'foo-bar' leads to
        // 'APP_DESCRIPTIONS.FOO_BAR'.
        const id = `APP_DESCRIPTIONS.${toKebabCase(type).replaceAll('-', '_').toUpperCase()}`;
        const description = $translate.instant(id);
        // $translate.instant returns the id itself when there is no translation, and that must not
        // be shown as a description.
        return description === id ? '' : description;
      };

      // injected when it is needed, because services of the edition may depend on this one
      const getEntryWords = () => appConfig.getInContext('getEntryInterpolateParamsForList');

      return {
        isPrivateChatWorkspace,
        getPrivateChatUser,
        isOrganizationGroupChatWorkspace,
        isGeneratedChatTaskList,
        shouldDisplayWorkspaceForList,
        getWorkspaceName,
        getListName(list) {
          if (!list) return $translate.instant('ERRORS.NOT_FOUND.NAME');
          // If the workspace is not in the cache, the list's own name is used instead of the text
          // for missing workspaces.
          const workspace =
            shouldDisplayWorkspaceForList(list) &&
            $injector.get('WorkspacesAndListsLiveCache').allWorkspacesById$.getValue()[list.workspaceId];
          return workspace ? getWorkspaceName(workspace) : list.name;
        },
        // Lists of the current edition are left out. The others get the short name of the owning
        // app in brackets, or just their name if no tag marks an owner.
        nameListsOfOtherApps(lists) {
          const names = lists
            .filter((list) => !isOfEdition(list, currentType))
            .map(({ name, resourceTags }) => {
              const owner = resourceTags?.find(({ isOwner }) => isOwner);
              return owner ? `${name} (${getAppShortName(owner.appType)})` : name;
            });
          // With 12 names, the first 10 and an ellipsis are joined. With exactly 10 there is no
          // ellipsis.
          return [...names.slice(0, MAX_NAMED_LISTS), ...(names.length > MAX_NAMED_LISTS ? [textEllipsis] : [])].join(', ');
        },
        getAppName,
        getCurrentAppName: () => getAppName(currentType),
        getAppShortName,
        getCurrentAppShortName: () => getAppShortName(currentType),
        getAppDescription,
        getCurrentAppDescription: () => getAppDescription(currentType),
        getAppIconClassNames,
        getCurrentAppIconClassNames: () => getAppIconClassNames(currentType),
        getEntryInterpolateParamsForList: (list) => getEntryWords()?.(list) ?? { entryType: 'generic' },
        getWorkspaceInterpolateParams: (workspace) => appConfig.getInContext('getWorkspaceInterpolateParams')?.(workspace) ?? {},
        // Returns criteria in order of priority, where later ones decide ties.
        getSortCriteriaForWorkspaces(sortedWorkspaceIds) {
          // The id comes last, so that workspaces with equal names keep a fixed order.
          const byName = [({ name }: Workspace) => name.toLowerCase(), ({ id }: Workspace) => id];
          if (!sortedWorkspaceIds?.length) return byName;
          const positions = new Map(sortedWorkspaceIds.map((id, position) => [id, position]));
          // For the ids [5, 3], workspace 5 gets position 0 and workspace 3 gets 1. Workspace 9 is
          // not included, gets infinity and follows after them, sorted by name with others of its
          // kind.
          return [({ id }) => positions.get(id) ?? Number.POSITIVE_INFINITY, ...byName];
        },
        // $q.when makes a promise of either result, so callers need not know whether the edition
        // transforms anything. Without a transformer they get a new array, and sorting it leaves
        // the given one untouched.
        transformWorkspacesWithLists: (workspaces) =>
          $q.when(appConfig.getInContext('transformWorkspacesWithLists', { workspaces }) ?? [...workspaces]),
        installApp: () => appConfig.getInContext('installApp')?.() ?? $q.resolve(null),
      };
    },
  ),
);
