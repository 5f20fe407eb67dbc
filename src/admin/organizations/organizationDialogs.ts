/*
 * Registers two dialogs: one searches organizations by email and loads them page by page, the
 * other shows the details of one organization. `search` fixes the text and empties the list, then
 * `load` appends a page, and `loadMore` calls `load` again until the list is as long as the total.
 * The details dialog keeps its organization in an observable that it hands to the general and the
 * users dialog, so their changes reach its member summary.
 */
import { uniqBy } from 'lodash-es';
import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { AdminOrganization } from '../../shared/records';
import { joinEmails } from './shared';

lazyModule('tavrin.admin')
  .factory(
    'AdminOrganizationsDialog',
    inject(['$injector', 'AdminOrganizationService', 'TavrinUiDialogService'], ($injector, service, { createDialog }) => {
      // shared by all dialogs, so that the last search is still there after returning from an organization
      const email$ = ObservableValue('');
      const organizations$ = ObservableValue<AdminOrganization[]>([]);
      const total$ = ObservableValue(0);
      const loading$ = ObservableValue(false);
      const hasFailed$ = ObservableValue(false);
      /** The search text for loading further pages, even if the user has typed something else since. */
      let searchedEmail = '';

      // Appends the next page. The number of organizations already loaded is the offset, so it is
      // 0 after a search and 50 once 50 are loaded. A call during a running request does nothing.
      // A failure keeps the loaded organizations, and calling `load` again requests the same page.
      async function load() {
        if (loading$.getValue()) return;
        const tellFailure = startAttempt($injector, { title: 'The organizations could not be loaded.' });
        loading$.setValue(true);
        hasFailed$.setValue(false);
        try {
          const { total, organizations } = await service.getOrganizations({ skip: organizations$.getValue().length, email: searchedEmail });
          total$.setValue(total);
          // Pages can overlap if the list on the server changes between requests. `uniqBy` keeps
          // the first of two entries with the same id.
          organizations$.setValue(uniqBy([...organizations$.getValue(), ...organizations], 'id'));
        } catch (error) {
          hasFailed$.setValue(true);
          tellFailure(error);
        }
        loading$.setValue(false);
      }

      function search() {
        // Must come before the list is emptied. Otherwise `load` would return at once, and the
        // running request would fill the emptied list with results for the previous text.
        if (loading$.getValue()) return undefined;
        searchedEmail = email$.getValue().trim();
        organizations$.setValue([]);
        return load();
      }

      return () =>
        createDialog({
          title: 'Organizations',
          templateUrl: '/lazy-modules/tavrin.admin/admin-organizations-dialog',
          controller: inject(['$scope'], ($scope) => {
            expose($scope, {
              email$,
              total$,
              loading$,
              loader: { isLoading$: loading$, hasFailed$, load },
              rows$: computed($scope, [organizations$], (all) =>
                all.map((organization) => ({ ...organization, emails: joinEmails(organization.owner) })),
              ),
              search,
              // Before the first search both numbers are 0, so nothing is requested.
              loadMore: () => total$.getValue() !== organizations$.getValue().length && load(),
            });
          }),
        });
    }),
  )
  .factory(
    'AdminOrganizationDetailsDialog',
    inject(
      ['AdminOrganizationGeneralDialog', 'AdminOrganizationUsersDialog', 'TavrinUiDialogService'],
      (AdminOrganizationGeneralDialog, AdminOrganizationUsersDialog, { createDialog }) =>
        ({ organization }) =>
          createDialog({
            title: organization.name,
            useAsMaster: true,
            templateUrl: '/lazy-modules/tavrin.admin/admin-organization-details-dialog',
            controller: inject(['$scope'], ($scope) => {
              const organization$ = ObservableValue(organization);
              expose($scope, {
                memberSummary$: computed($scope, [organization$], ({ users, externalUsers: { length: guests } }) =>
                  [`${users.length} Members`, ...(guests ? [`${guests} Guests`] : [])].join(' & '),
                ),
                getGeneralDialog: () => AdminOrganizationGeneralDialog({ organization$ }),
                getUsersDialog: () => AdminOrganizationUsersDialog({ organization$ }),
              });
            }),
          }),
    ),
  );
