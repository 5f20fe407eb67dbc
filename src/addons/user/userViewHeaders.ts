/*
 * Provides the headers of the user's calendar, files and assignments views, and the filter of the
 * assignments view. The first two headers differ only in their add-on and come from plainHeader.
 * The header and the filter for assignments both read tavrinAssignedToUserId$ and find the user by
 * the same rule in findAssignedUser. The users to search come in through the users$ binding.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { userAddons } from '../../shared/constants/addons';
import type { User } from '../../shared/records';

type Bindings = { users$: ReadOnlyObservableValue<readonly User[] | null | undefined> };

/**
 * No id means the current user. If me has id 7, both null and 7 give me without a look at users,
 * so this works before that list is there. An id of 9 is searched for and gives undefined if it is
 * not found.
 */
const findAssignedUser = (id: number | null | undefined, me: User | null, users: readonly User[] | null | undefined) =>
  !id || id === me?.id ? me : users?.find((user) => user.id === id);

/** Shows the name of a view over all lists. Clicking it opens the settings of its add-on. */
const plainHeader = ({ id }: { id: string }) => ({
  templateUrl: '/templates/addons/tavrin-user-view-header',
  controller: inject(['$scope', 'TavrinAddonService'], ($scope, { getUserAddon, getSettingsDialogForUserAddon }) => {
    // The dialog gets the add-on as it is looked up on opening, not the object exposed when the
    // header was built.
    expose($scope, { addon: getUserAddon(id), getAddonSettingsDialog: () => getSettingsDialogForUserAddon(getUserAddon(id)) });
  }),
});

module('tavrin.addons.user')
  .component('tavrinUserCalendarViewHeader', plainHeader(userAddons.USER_CALENDAR))
  .component('tavrinUserFilesViewHeader', plainHeader(userAddons.USER_FILES))
  .component('tavrinUserAssignmentsViewHeader', {
    templateUrl: '/templates/addons/tavrin-user-assignments-view-header',
    controller: inject(
      ['$scope', '$attrs', 'AuthenticationService', 'tavgularComponentBindings', 'TavrinAddonService', 'tavrinAssignedToUserId$'],
      ($scope, $attrs, { currentUser$ }, tavgularComponentBindings, { getUserAddon, getSettingsDialogForUserAddon }, assignedToUserId$) => {
        const { users$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { users$: '$' });
        const { id } = userAddons.USER_ASSIGNMENTS;
        expose($scope, {
          addon: getUserAddon(id),
          assignedToUser$: computed($scope, [assignedToUserId$, currentUser$, users$], findAssignedUser),
          AddonSettingsDialog: () => getSettingsDialogForUserAddon(getUserAddon(id)),
        });
      },
    ),
  })
  .component('tavrinUserAssignmentsViewFilter', {
    templateUrl: '/templates/addons/tavrin-user-assignments-view-filter',
    controller: inject(
      [
        '$scope',
        '$attrs',
        'AuthenticationService',
        'NavigationBarParameterService',
        'tavgularComponentBindings',
        'tavrinAssignedToUserId$',
        'tavrinLazyLoad',
      ],
      ($scope, $attrs, { currentUser$ }, { view$ }, tavgularComponentBindings, assignedToUserId$, { makeDialog }) => {
        const { users$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { users$: '$' });
        // isAssignedToMe$ repeats the first condition of findAssignedUser. The two have to change
        // together, or the flag and the user found would disagree.
        expose($scope, {
          isAssignedToMe$: computed($scope, [assignedToUserId$, currentUser$], (id, me) => !id || id === me?.id),
          assignedToUser$: computed($scope, [assignedToUserId$, currentUser$, users$], findAssignedUser),
          // The view is read when the dialog is made, while users$ is passed on as an observable,
          // so an open dialog follows later changes of the users.
          getFilterDialog: () =>
            makeDialog('tavrin.dialogs', 'UserAssignmentsFilterDialog')({ view: view$.getValue(), suggestedUsers$: users$ }),
        });
      },
    ),
  });
