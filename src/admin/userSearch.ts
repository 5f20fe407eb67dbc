import type { ObservableValue as Observable } from '../binding/contracts';
import { ObservableValue } from '../binding/observableValue';
import { computed, expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import type { CurrentUser } from '../shared/records';
import { path } from '../shared/urls';
import type { Question, ToastType } from '../ui/contracts';
import '/templates/admin/admin-user-search.html';

lazyModule('tavrin.admin').controller(
  'AdminControllerUserSearch',
  inject(
    ['$scope', 'TavrinConfirmService', 'TavrinRest', 'TavrinRestInternal', 'ToastService'],
    ($scope, TavrinConfirmService, TavrinRest, TavrinRestInternal, ToastService) => {
      const user$ = ObservableValue<CurrentUser | null>(null);
      const { query$, searchInProgress$, deleteUserInProgress$, disablingTwoFactorInProgress$ } = expose($scope, {
        query$: ObservableValue(''),
        searchInProgress$: ObservableValue(false),
        deleteUserInProgress$: ObservableValue(false),
        disablingTwoFactorInProgress$: ObservableValue(false),
        user$,
        userJson$: computed($scope, [user$], (user) => JSON.stringify(user, null, 2)),
        search,
        deleteUser,
        disableTwoFactor,
      });
      const toast = (type: ToastType, message: string) => ToastService.create({ type, message, timeout: 2000 });

      async function run(inProgress$: Observable<boolean>, failure: string, work: () => Promise<void>, question?: Question) {
        if (inProgress$.getValue()) return;
        if (question && !(await TavrinConfirmService.confirmAsBoolean({ ...question, okButtonClass: 'tavrin-button-danger' }))) return;
        inProgress$.setValue(true);
        try {
          await work();
        } catch (error) {
          console.warn(failure, error);
          toast('error', failure);
        }
        inProgress$.setValue(false);
      }

      async function search() {
        const query = query$.getValue();
        if (!query) return;
        await run(searchInProgress$, 'Search failed.', async () => {
          // otherwise the user of the last search would stay if this one fails
          user$.setValue(null);
          const user = await (/^\d+$/.test(query)
            ? TavrinRest.get<CurrentUser>(path`users/${query}`)
            : TavrinRest.get<CurrentUser | null>('users/find-user-by-email', { email: query }));
          user$.setValue(user || null);
          if (!user) toast('', 'No user found.');
        });
      }

      function deleteUser() {
        const { id, fullname } = user$.getValue()!;
        const work = async () => {
          await TavrinRest.delete(path`users/${id}`);
          user$.setValue(null);
          toast('success', 'User has been deleted successfully.');
        };
        const text = `Are you sure you want to delete ${fullname}?`;
        return run(deleteUserInProgress$, 'Deletion failed.', work, { title: 'Delete User', text, okButtonText: 'Delete' });
      }

      function disableTwoFactor() {
        const { id, fullname } = user$.getValue()!;
        const work = async () => {
          user$.setValue(await TavrinRestInternal.delete(path`users/${id}/twofactor/setup`));
          toast('success', '2FA has been disabled.');
        };
        const text = `Are you sure you want to disable two factor authentication for ${fullname}?`;
        return run(disablingTwoFactorInProgress$, 'Disabling 2FA failed.', work, {
          title: 'Disable 2FA for User',
          text,
          okButtonText: 'Disable',
        });
      }
    },
  ),
);
