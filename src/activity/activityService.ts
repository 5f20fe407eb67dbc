import { mapValues, pick } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import { activityFormatter } from '../shared/activityFormatter';
import { activityModes, activityTypes, originProviders } from '../shared/constants/activities';
import { escapeHtml } from '../shared/utils/html';
import { buildInitialsFromFullname } from '../shared/utils/names';
import { now } from '../shared/utils/now';
import type { ActivityFilterSettingsKey, TavrinActivityService } from './contracts';

const { CREATED_IN } = activityTypes;

const filterSettingsKeys: Record<string, ActivityFilterSettingsKey> = {
  [activityModes.USER]: 'userActivityFilter',
  [activityModes.WORKSPACE]: 'workspaceActivityFilter',
  [activityModes.LIST]: 'listActivityFilter',
  [activityModes.LIST_ENTRY]: 'listEntryActivityFilter',
};

function getActivityFilterSettingsKey(mode: string) {
  if (!Object.hasOwn(filterSettingsKeys, mode)) throw new Error('Activity mode not supported');
  return filterSettingsKeys[mode];
}

module('kelbro.activity')
  .factory('TavrinSharedActivityFormatter', () => activityFormatter)
  .factory(
    'TavrinActivityService',
    inject(
      ['$translate', 'AuthenticationService', 'SharedAppLogic', 'TavrinRest', 'TavrinStore'],
      ($translate, AuthenticationService, SharedAppLogic, TavrinRest, TavrinStore): TavrinActivityService => {
        const getActivityProviderName: TavrinActivityService['getActivityProviderName'] = ({ originProvider, originData }) => {
          if (originData?.accessName) return originData.accessName;
          const id = originProvider ?? '';
          const provider = originProviders[id];
          if (provider?.translateId) return $translate.instant(provider.translateId);
          return provider?.name || id.toUpperCase() || 'Unknown Provider';
        };

        return {
          getActivityProviderName,
          getActivityFilterSettingsKey,

          replyToActivity(message, { created_in, workspaceId, listId, listEntryUUID }) {
            const payload = { message, created_at: now() };
            if (created_in === CREATED_IN.WORKSPACE) return TavrinRest.post(`users/me/workspaces/${workspaceId}/activities`, payload);
            // the others are comments of a list or of an entry
            const identifiers = { uuid: createUuid(), listId: listId! };
            return TavrinStore.dispatch(
              created_in === CREATED_IN.LIST_ENTRY
                ? { action: 'CREATE_LIST_ENTRY_COMMENT', identifiers: { ...identifiers, listEntryUuid: listEntryUUID! }, payload }
                : { action: 'CREATE_LIST_COMMENT', identifiers, payload },
              { addToUndoStack: false },
            );
          },

          getActivityUser(activity) {
            if (!activity.userId) {
              const displayname = getActivityProviderName(activity);
              return { id: -1, displayname, initials: buildInitialsFromFullname(displayname), isImagePreferred: false };
            }
            return {
              id: activity.userId,
              displayname: activity.userDisplayname,
              email: activity.userEmail,
              imageLink: activity.userImagelink,
              initials: activity.userInitials,
              username: activity.userUsername,
              isImagePreferred: activity.userIsImagePreferred,
            };
          },

          getActivityProviderForResourceIcon: (activity) => ({
            name: getActivityProviderName(activity),
            ...pick(originProviders[activity.originProvider ?? ''], 'iconClassNames', 'iconBackgroundColor', 'iconColor'),
          }),

          getFormatterDefaults: (list) => ({
            entry: $translate.instant('LIST_ENTRIES.UNTITLED_ENTRY'),
            title: $translate.instant('LIST_ENTRIES.UNTITLED_ENTRY'),
            listFrom: $translate.instant('ACTIVITIES.FROM_OTHER_LIST'),
            listTo: $translate.instant('ACTIVITIES.TO_OTHER_LIST'),
            allUsersGroup: $translate.instant('ALL_USERS_GROUP'),
            originProviders: mapValues(originProviders, ({ id }) => getActivityProviderName({ originProvider: id })),
            ...mapValues(SharedAppLogic.getEntryInterpolateParamsForList(list), escapeHtml),
          }),

          updateActivityFilterSettings: ({ mode, filter }) =>
            AuthenticationService.updateUserSettings({ [getActivityFilterSettingsKey(mode)]: filter }),
          areSystemActivitiesHiddenInModeForOrganization: ({ mode, organization }) =>
            !organization || organization.settings?.hideActivitiesInMode?.[mode] === true,
          isActivityTimestampHiddenForOrganization: ({ organization }) => organization?.settings?.hideActivityTimestamps === true,
        };
      },
    ),
  );
