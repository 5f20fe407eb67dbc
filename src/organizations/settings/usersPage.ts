/*
 * Builds the page that lists an organization's users and suggests accounts to add when the search
 * text is an email address. The settled query drives both halves: it filters the existing users
 * and starts `suggest`, which fills the suggestions, the loading flag and the hint. The caller's
 * `state` is shared with the dialogs opened from here. Adding somebody ends with a reload of that
 * state, from whose `resources$` the list is computed.
 */
import { ObservableValue } from '../../binding/observableValue';
import { paginate } from '../../binding/paginate';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { labelled } from '../../binding/utils/labelled';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { OrganizationUser, User } from '../../shared/records';
import { isValidEmail } from '../../shared/utils/names';
import { handled, makeSearch } from './pageHelpers';
import { filterUsers, sortUsers } from './resourceRules';

lazyModule('tavrin.organization.settings').factory(
  'OrganizationUsersDialog',
  inject(
    ['OrganizationSettingsService'],
    (settings) => (state) =>
      settings.createPage({
        titleId: 'USERS',
        templateUrl: '/lazy-modules/tavrin.organization.settings/users-page',
        controller: inject(
          [
            '$dialog',
            '$filter',
            '$scope',
            '$translate',
            'ExportOrganizationUsersDialog',
            'OrganizationUserDialog',
            'TavrinStore',
            'TavrinOrganizationService',
          ],
          ($dialog, $filter, $scope, $translate, ExportOrganizationUsersDialog, OrganizationUserDialog, TavrinStore, organizations) => {
            const { query$, settledQuery$ } = makeSearch($scope);
            // Members and external users are merged into a new array before sorting, so the arrays
            // inside the resources keep their order. Until resources exist, the list is empty.
            const allUsers$ = computed($scope, [state.resources$], (resources) =>
              resources ? sortUsers([...resources.users, ...resources.externalUsers], organizations.isUserImported) : [],
            );
            const userSuggestions$ = ObservableValue<readonly User[]>([]);
            const userSuggestionsLoading$ = ObservableValue(false);
            /** Why nobody can be added. Empty while an address is being looked up. */
            const hintId$ = ObservableValue('');
            const formatDate = $filter<(time: string, withTime: boolean) => string>('dateLocale');
            // Number of the most recent search, by which an answer that arrives late is
            // recognised.
            let latestSearch = 0;

            // The number is raised even for text that isn't an address, so that such text also
            // invalidates a search still under way. For example, if search 1 is waiting when the
            // query changes, the counter becomes 2 and the answer to 1 is dropped because 1 is no
            // longer the latest.
            async function suggest(query: string) {
              const search = ++latestSearch;
              const isAddress = isValidEmail(query);
              // Earlier suggestions go at once, since they belong to a different query.
              userSuggestions$.setValue([]);
              userSuggestionsLoading$.setValue(isAddress);
              hintId$.setValue(isAddress ? '' : 'ORGANIZATION_USERS.NEEDS_ADDRESS');
              if (!isAddress) return;
              try {
                const found = await TavrinStore.users().search({ query, includeSelf: false });
                if (search !== latestSearch) return;
                userSuggestions$.setValue(found);
                // An empty result proves that there is no account only while online. Offline, it
                // is shown as a failed search.
                if (found.length === 0)
                  hintId$.setValue(TavrinStore.isOnline() ? 'ORGANIZATION_USERS.NO_ACCOUNT' : 'GLOBAL_SEARCH.ERRORS.SEARCH_FAILED');
              } catch {
                if (search === latestSearch) hintId$.setValue('GLOBAL_SEARCH.ERRORS.SEARCH_FAILED');
              }
              // Reached after success and after an error, hence the repeated check: an outdated
              // search that failed must not end the loading state of the newer one.
              if (search === latestSearch) userSuggestionsLoading$.setValue(false);
            }
            onScopeEnd($scope, settledQuery$.onChange(suggest));

            // The exposed `userSuggestions$` is narrower than the local one: it omits accounts
            // that are already listed with a role. If 4 and 9 are found and both are listed, but
            // only 4 has a `roleId`, then 9 is still suggested. As it also depends on `allUsers$`,
            // an added user disappears from it once the reloaded resources include their role.
            expose($scope, {
              resources$: state.resources$,
              query$,
              settledQuery$,
              users: paginate($scope, computed($scope, [allUsers$, settledQuery$], filterUsers), 25, 50),
              userSuggestions$: computed($scope, [userSuggestions$, allUsers$], (found, all) =>
                found.filter(({ id }) => !all.some((user) => user.id === id && user.roleId)),
              ),
              userSuggestionsLoading$,
              hintId$,
              isImportedUser: organizations.isUserImported,
              // Deactivation takes precedence over the last visit, so a deactivated user's
              // subtitle never shows a date. With neither, the role stands alone.
              getSubtitleForUser({ user }: { user: OrganizationUser }) {
                const role = settings.getUserRoleTitle(user);
                if (user.deactivated_at) return `${role} (${$translate.instant('USER_DEACTIVATED')})`;
                return user.last_seen
                  ? `${role} (${labelled($translate.instant('USER_LAST_SEEN'), formatDate(user.last_seen, false))})`
                  : role;
              },
              // not a dialog toggle, because a new name or role can remove the row from the list, which would close its page
              openUser: handled((user: OrganizationUser) =>
                OrganizationUserDialog({ ...state, user$: ObservableValue(user) }).open({ containerKey: $dialog.containerKey }),
              ),
              getExportPage: () => ExportOrganizationUsersDialog(state),
              addUserToOrganization: handled(async ({ id }: User) => {
                // The steps run strictly in turn, and a rejection in one skips the rest: without a
                // confirmation nobody is added, and without a successful addition nothing is
                // reloaded.
                await settings.confirm(['ADD_USER_TO_ORGANIZATION', 'ADD_USER_TO_ORGANIZATION_MESSAGE', 'BUTTONS.ADD']);
                await organizations.addUserToOrganization({ organizationId: state.organization$.getValue().id, userId: id });
                await settings.reloadResources(state);
              }),
            });
          },
        ),
      }),
  ),
);
