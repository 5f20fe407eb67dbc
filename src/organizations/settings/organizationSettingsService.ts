import { sortBy, throttle, uniq } from 'lodash-es';
import { makeFailureToast } from '../../binding/failureToast';
import { isCancel } from '../../binding/ignoreCancel';
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import { errorOf } from '../../shared/utils/errorOf';
import { findRole, restrictionsOf } from '../sharing/accessRules';
import { findPassedOn, noResources } from './resourceRules';
import type { OrganizationSettingsService, SettingsState } from './types';

const { FORBIDDEN, NOT_FOUND } = TavrinErrorCodes;

const resourceEvents = [
  'tavrin-organization-resources-might-be-outdated',
  'tavrin-workspace-added',
  'tavrin-workspace-changed',
  'tavrin-workspace-removed',
  'tavrin-list-added',
  'tavrin-list-changed',
  'tavrin-list-removed',
] as const;

lazyModule('tavrin.organization.settings').factory(
  'OrganizationSettingsService',
  inject(
    [
      '$rootScope',
      '$translate',
      'SharedAppLogic',
      'TavrinConfirmService',
      'TavrinOrganizationService',
      'TavrinStore',
      'TavrinUiDialogService',
      '$injector',
    ],
    (
      $rootScope,
      $translate,
      SharedAppLogic,
      TavrinConfirmService,
      { organizationsById$ },
      TavrinStore,
      TavrinUiDialogService,
      $injector,
    ) => {
      const failure = makeFailureToast($injector, undefined, 'organization');
      const loadFailure = makeFailureToast($injector, 'ORGANIZATION_SETTINGS.RESOURCES_NOT_LOADED');
      let lastRequest = 0;
      /** The number of the request from which each snapshot comes. A response that arrives after that of a later request is ignored. */
      const shownRequests = new WeakMap<SettingsState['resources$'], number>();

      const service: OrganizationSettingsService = {
        createPage: ({ titleId, ...options }) =>
          TavrinUiDialogService.createDialog({ isForm: false, title: titleId && $translate.instant(titleId), ...options }),

        async reloadResources({ organization$, resources$ }) {
          const request = ++lastRequest;
          try {
            const resources = await TavrinStore.organization({ id: organization$.getValue().id }).loadResources();
            if (request < (shownRequests.get(resources$) ?? 0)) return;
            shownRequests.set(resources$, request);
            resources$.setValue(resources);
            loadFailure.clear();
          } catch (error) {
            const isRefused = [FORBIDDEN.code, NOT_FOUND.code].some((code) => errorOf(error)?.code === code);
            // the settings close when the user loses the organization, and say so
            if (!isRefused || !shownRequests.has(resources$)) loadFailure.show(error);
          }
        },

        followResources(scope, state) {
          const reloadSoon = throttle(() => void service.reloadResources(state), 1000);
          onScopeEnd(
            scope,
            organizationsById$.stream(reloadSoon),
            // what others have changed in the meantime was not pushed
            TavrinStore.onConnectionChanged(({ onLine }) => onLine && reloadSoon()),
            ...resourceEvents.map((name) => $rootScope.$on(name, reloadSoon)),
            () => reloadSoon.cancel(),
          );
        },

        async save(state, action) {
          failure.clear();
          await TavrinStore.dispatch(action, { waitForServerResponse: true });
          await service.reloadResources(state);
        },

        async confirm([titleId, textId, okButtonId], { values, isDanger, furtherText } = {}) {
          await TavrinConfirmService.confirm({
            title: $translate.instant(titleId, { ...values }),
            text: [$translate.instant(textId, { ...values }), furtherText].filter(Boolean).join('\n'),
            ...(okButtonId && { okButtonText: $translate.instant(okButtonId) }),
            ...(isDanger && { okButtonClass: 'tavrin-button-danger' }),
          });
          failure.clear();
        },

        confirmRemoval({ organization$, resources$ }, user, appType) {
          const resources = resources$.getValue() ?? noResources;
          const owner = resources.users.find(({ roleId }) => roleId === 'organizationOwner');
          // members stay the owners of what they own
          const isGuest = resources.externalUsers.some(({ id }) => id === user.id);
          const passesOn = isGuest ? findPassedOn(organization$.getValue(), resources, user.id, appType) : [];
          const names = passesOn.map(({ name }) => name).join(', ');
          return service.confirm(
            [
              'ORGANIZATIONS.REMOVE_USER_CONFIRMATION.TITLE',
              'ORGANIZATIONS.REMOVE_USER_CONFIRMATION.TEXT',
              'ORGANIZATIONS.REMOVE_USER_CONFIRMATION.REMOVE_BUTTON',
            ],
            {
              values: { user: user.fullname },
              isDanger: true,
              furtherText:
                names &&
                $translate.instant('ORGANIZATIONS.REMOVE_USER_CONFIRMATION.NEW_OWNER', { owner: owner?.fullname, resources: names }),
            },
          );
        },

        showError: (error, titleId) => failure.show(error, $translate.instant(titleId)),

        withError:
          (action) =>
          (...parameters) => {
            failure.clear();
            void action(...parameters).then(undefined, (error) => {
              if (isCancel(error)) return;
              if (error instanceof Error) console.error(error);
              service.showError(error, 'ORGANIZATION_SETTINGS.NOT_CHANGED');
            });
          },

        getRoleTitle(roleId, restrictions = {}) {
          const role = findRole(roleId);
          if (!role) return '';
          const names = restrictionsOf(restrictions).map((id) => $translate.instant(id));
          return $translate.instant(role.translateId) + (names.length > 0 ? ` (${names.join(', ')})` : '');
        },
        getUserRoleTitle: ({ roleId }) => service.getRoleTitle(roleId) || $translate.instant('ORGANIZATION_GUEST'),

        toEdition: (type) => ({
          type,
          name: SharedAppLogic.getAppShortName(type),
          iconClassNames: SharedAppLogic.getAppIconClassNames(type),
        }),
        getEditions(...resources) {
          const types = resources.flatMap(({ resourceTags }) => resourceTags ?? []).map(({ appType }) => appType);
          return sortBy(uniq(types).map(service.toEdition), 'name');
        },
      };
      return service;
    },
  ),
);
