/*
 * Registers three pages of an organization's settings: its name and description, its permission
 * and privacy switches, and its audit log. The first two derive their content from organization$
 * and send each change as a small partial update, then wait for a new organization value to
 * redraw. The audit page instead gathers its own list, page by page, in observables that live as
 * long as its controller. It requests the first page as soon as it is set up.
 */
import { uniqBy } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { editName } from '../../binding/texts/recordText';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { activityModes } from '../../shared/constants/activities';
import type { Activity, OrganizationSettings } from '../../shared/records';
import type { OrganizationPermissions } from '../contracts';
import type { SwitchRow } from './pageHelpers';

/**
 * The number of activities asked for per request, not a limit on how many the page can hold.
 */
const AUDIT_PAGE_SIZE = 25;
/**
 * The opening and closing marks put around names in the audit titles.
 */
const quotes = ['"', '"'] as const;

/**
 * Each pair holds the key sent to the server and the text of its switch. That text id also serves
 * as the id of the row, so it must be unique within the section.
 */
const userPermissions = [
  ['canUsersDeleteThemselves', 'ORGANIZATION_PERMISSIONS.CAN_USERS_DELETE_THEM_SELF'],
  ['canUsersChangeTheirEmails', 'ORGANIZATION_PERMISSIONS.CAN_USERS_CHANGE_THEIR_EMAIL'],
  ['canUsersChangeTheirNames', 'ORGANIZATION_PERMISSIONS.CAN_USERS_CHANGE_THEIR_NAME'],
  ['canUsersChangeTheirUsernames', 'ORGANIZATION_PERMISSIONS.CAN_USERS_CHANGE_THEIR_USERNAME'],
] as const;

/**
 * Pairs an activity mode with its text. The mode is the key inside hideActivitiesInMode, both when
 * reading the setting and when changing it.
 */
const hiddenActivities = [
  [activityModes.USER, 'ORGANIZATION_PRIVACY.HIDE_USER_ACTIVITY_MODE'],
  [activityModes.WORKSPACE, 'ORGANIZATION_PRIVACY.HIDE_WORKSPACE_ACTIVITY_MODE'],
  [activityModes.LIST, 'ORGANIZATION_PRIVACY.HIDE_LIST_ACTIVITY_MODE'],
  [activityModes.LIST_ENTRY, 'ORGANIZATION_PRIVACY.HIDE_LIST_ENTRY_ACTIVITY_MODE'],
] as const;

lazyModule('tavrin.organization.settings')
  .factory(
    'OrganizationGeneralSettingsDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ organization$ }) =>
          settings.createPage({
            titleId: 'BUTTONS.SETTINGS',
            templateUrl: '/lazy-modules/tavrin.organization.settings/general-page',
            controller: inject(['$injector', '$scope', 'TavrinStore'], ($injector, $scope, TavrinStore) => {
              // The id is read for each update, and changes holds just the fields to alter. The
              // template and the name editor share this function, so both kinds of edit take the
              // same path through the store.
              const update = (changes: { name?: string; description?: string }) =>
                TavrinStore.dispatch(TavrinStore.organization({ id: organization$.getValue().id }).update(changes));
              expose($scope, { organization$, update, name: editName($scope, $injector, organization$, update) });
            }),
          }),
    ),
  )

  .factory(
    'OrganizationPermissionsDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ organization$ }) =>
          settings.createPage({
            titleId: 'PERMISSIONS',
            templateUrl: '/lazy-modules/tavrin.organization.settings/permissions-page',
            controller: inject(['$scope', '$translate', 'TavrinOrganizationService'], ($scope, $translate, organizations) => {
              // Read once, as the page serves one organization for as long as it is open.
              const organizationId = organization$.getValue().id;
              // Turns a stored value into a switch. Just true counts as on, so a setting that was
              // never stored shows as off and its first toggle sends true. The row keeps the value
              // it was built with; a new organization value replaces the row along with its
              // toggle.
              const toRow = (id: string, value: unknown, send: (value: boolean) => PromiseLike<unknown>): SwitchRow => ({
                id,
                title: $translate.instant(id),
                isOn: value === true,
                toggle: settings.withError(() => send(value !== true)),
              });
              // Sends just the settings given, so each switch names its own key and doesn't repeat
              // the values of the others.
              const updateSettings = (changes: OrganizationSettings) => organizations.updateSettings({ organizationId, settings: changes });

              // Permissions go through updatePermissions, unlike the privacy switches, which are
              // part of the organization's settings.
              async function updatePermission(key: keyof OrganizationPermissions, value: boolean) {
                // Turning this permission on needs consent first, while turning it off goes
                // straight to the request. If the confirmation rejects, the error leaves this
                // function before anything is sent, and the switch keeps its place because it
                // follows organization$.
                if (key === 'canUsersChangeTheirEmails' && value) {
                  await settings.confirm([
                    'ORGANIZATION_PERMISSIONS.CAN_USERS_CHANGE_THEIR_EMAIL_CONFIRM_TITLE',
                    'ORGANIZATION_PERMISSIONS.CAN_USERS_CHANGE_THEIR_EMAIL_CONFIRM_MESSAGE',
                  ]);
                }
                await organizations.updatePermissions({ organizationId, permissions: { [key]: value } });
              }

              // Each row passes its own key, so one function serves the four permissions and the
              // question about emails stays in one place.
              const permissionRows$ = computed($scope, [organization$], (organization) =>
                userPermissions.map(([key, id]) => toRow(id, organization[key], (value) => updatePermission(key, value))),
              );
              // The default of {} covers an organization without settings, and the optional
              // chaining one without hidden modes; in both cases the rows show as off. The row for
              // timestamps is a plain boolean beside the modes, so it is added by hand.
              const activityRows$ = computed(
                $scope,
                [organization$],
                ({ settings: { hideActivitiesInMode: hidden, hideActivityTimestamps } = {} }) => [
                  ...hiddenActivities.map(([mode, id]) =>
                    toRow(id, hidden?.[mode], (value) => updateSettings({ hideActivitiesInMode: { [mode]: value } })),
                  ),
                  toRow('ORGANIZATION_PRIVACY.HIDE_ACTIVITY_TIMESTAMPS', hideActivityTimestamps, (value) =>
                    updateSettings({ hideActivityTimestamps: value }),
                  ),
                ],
              );
              // A section takes a list of rows, so this single switch is wrapped in an array too.
              const accessRows$ = computed($scope, [organization$], (organization) => [
                toRow('ORGANIZATION_PRIVACY.PREVENT_EXTERNAL_USER_ACCESSES', organization.settings?.preventExternalUserAccesses, (value) =>
                  updateSettings({ preventExternalUserAccesses: value }),
                ),
              ]);
              // The array itself is fixed and just the rows inside it change. The first section
              // has no title.
              expose($scope, {
                sections: [
                  { rows$: permissionRows$ },
                  { titleId: 'ACTIVITIES.ACTIVITIES', rows$: activityRows$ },
                  { titleId: 'ACCESSES', rows$: accessRows$ },
                ],
              });
            }),
          }),
    ),
  )

  .factory(
    'OrganizationAuditDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ organization$ }) =>
          settings.createPage({
            titleId: 'AUDIT_LOGS',
            templateUrl: '/lazy-modules/tavrin.organization.settings/audit-page',
            controller: inject(
              ['$scope', '$translate', 'AuthenticationService', 'TavrinSharedActivityFormatter', 'TavrinStore'],
              ($scope, $translate, AuthenticationService, TavrinSharedActivityFormatter, TavrinStore) => {
                // Holds all the activities loaded so far, and its length tells loadMore where the
                // next page starts.
                const activities$ = ObservableValue<readonly Activity[]>([]);
                // The total from the latest response, which may differ from the number of
                // activities loaded.
                const total$ = ObservableValue(0);
                const loading$ = ObservableValue(false);
                const hasFailed$ = ObservableValue(false);

                // Appends the next page. Calling it again after a failure retries the same page,
                // because the list and so the offset have not changed.
                async function loadMore() {
                  // The check and the flag below run before the first await, so two calls in a row
                  // can't both start a request for the same page.
                  if (loading$.getValue()) return;
                  loading$.setValue(true);
                  hasFailed$.setValue(false);
                  try {
                    const loaded = activities$.getValue();
                    const model = TavrinStore.organization({ id: organization$.getValue().id });
                    // With 25 activities loaded this asks to skip 25 and take up to 25 more.
                    const { activities, total } = await model.loadActivities({ skip: loaded.length, limit: AUDIT_PAGE_SIZE });
                    total$.setValue(total);
                    // If entries shift between two requests, a page can repeat some that are
                    // already here. uniqBy keeps the first of each uuid, so 25 loaded plus 25 with
                    // one repeat gives 49.
                    activities$.setValue(uniqBy([...loaded, ...activities], 'uuid'));
                  } catch {
                    // The activities already shown stay; the flag is the one trace of the failure,
                    // as the error itself is dropped.
                    hasFailed$.setValue(true);
                  }
                  // Reached after success and failure alike, since the catch swallows the error.
                  // If the flag stayed true, the guard at the top would block every later call.
                  loading$.setValue(false);
                }

                /** The formatter has already escaped the values. */
                function getTitleHtml(activity: Activity) {
                  // Needs a signed-in user, as the assertion on currentUser has no check behind
                  // it. The values of the listed kinds are wrapped in quotation marks to set names
                  // apart from the sentence.
                  const { translateId, translateValues } = TavrinSharedActivityFormatter.getTranslationParamsForActivity({
                    activity,
                    userSettings: AuthenticationService.currentUser!.settings,
                    translateIdHead: 'ACTIVITIES.ORGANIZATION_ACTIVITIES.',
                    wrapValues: { user: quotes, subgroup: quotes, group: quotes, automation: quotes },
                  });
                  return $translate.instant(translateId, translateValues);
                }

                expose($scope, { activities$, total$, loading$, hasFailed$, loadMore, getTitleHtml });
                // Not awaited, because loadMore handles its own failures and the page can show
                // while the request runs.
                void loadMore();
              },
            ),
          }),
    ),
  );
