/*
 * Registers the controller with which an admin finds one user by id or email, inspects the record
 * as JSON, and deletes the user or turns off two-factor authentication. The found user sits in one
 * observable that the search fills and both actions read, so a search must have succeeded before
 * either action is called. Searches and actions go through one runner that handles the busy flag
 * and failures. Before a deletion, the user's succession is fetched and summed up in the
 * confirmation text.
 */
import { groupBy, keyBy } from 'lodash-es';
import type { ObservableValue as Observable } from '../binding/contracts';
import { ObservableValue } from '../binding/observableValue';
import { computed, expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { lazyModule } from '../framework/modules';
import type { CurrentUser, Fate, Succession } from '../shared/records';
import { path } from '../shared/urls';
import type { Question, ToastType } from '../ui/contracts';
import '/templates/admin/admin-user-search.html';

/**
 * Applies to each outcome separately, not to the whole text.
 */
const MOST_NAMES = 10;

/** Says what becomes of what somebody owns. The lists of a workspace are named only if something else becomes of them. */
function describe({ organizations, workspaces, lists }: Succession): string[] {
  // An ending resource counts as deleted even if an heir is given. The text doubles as the key for
  // grouping, so resources with the same heir share a line.
  const outcomeOf = ({ heir, ends }: Fate<unknown>) =>
    ends ? 'Deleted with the account' : heir ? `Passes to ${heir}` : 'Stays for its members';
  const around = keyBy(workspaces, ({ resource }) => resource.id);
  const isNamed = (list: Succession['lists'][number]) => {
    // If a workspace passes to Ann, a list in it that also passes to Ann is left out, while one
    // that is deleted is named. A list whose workspace is not part of the succession is named as
    // well.
    const workspace = around[list.resource.workspaceId];
    return !workspace || outcomeOf(workspace) !== outcomeOf(list);
  };
  const name = (kind: string, fates: readonly Fate<{ name: string }>[]) =>
    fates.map((fate) => ({ outcome: outcomeOf(fate), text: `${kind} “${fate.resource.name}”` }));
  // The order matters where names are cut: lists come last and are dropped first.
  const all = [...name('organization', organizations), ...name('workspace', workspaces), ...name('list', lists.filter(isNamed))];
  return Object.entries(groupBy(all, 'outcome')).map(([outcome, named]) => {
    // With 12 names, the first 10 are shown, followed by "2 more"; with 10 or fewer nothing is
    // added.
    const more = named.length - MOST_NAMES;
    const texts = named.slice(0, MOST_NAMES).map(({ text }) => text);
    return `${outcome}: ${[...texts, ...(more > 0 ? [`${more} more`] : [])].join(', ')}`;
  });
}

lazyModule('tavrin.admin').controller(
  'AdminControllerUserSearch',
  inject(
    ['$scope', 'TavrinConfirmService', 'TavrinRest', 'TavrinRestInternal', 'ToastService'],
    ($scope, TavrinConfirmService, TavrinRest, TavrinRestInternal, ToastService) => {
      const user$ = ObservableValue<CurrentUser | null>(null);
      // The functions exposed here are declared further down, which works because function
      // declarations are hoisted.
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

      const confirm = (question: Question) => TavrinConfirmService.confirmAsBoolean({ ...question, okButtonClass: 'tavrin-button-danger' });

      async function run(inProgress$: Observable<boolean>, failure: string, work: () => Promise<void>) {
        // The flag is also a lock. It is tested and set without an await in between, so a second
        // click during the work does nothing.
        if (inProgress$.getValue()) return;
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
          // A query made up of digits alone is taken as an id, and anything else as an email
          // address.
          const user = await (/^\d+$/.test(query)
            ? TavrinRest.get<CurrentUser>(path`users/${query}`)
            : TavrinRest.get<CurrentUser | null>('users/find-user-by-email', { email: query }));
          user$.setValue(user || null);
          if (!user) toast('', 'No user found.');
        });
      }

      function deleteUser() {
        // Taken before anything is awaited, so the question and the deletion concern the same user
        // even if a search replaces the shown one meanwhile.
        const { id, fullname } = user$.getValue()!;
        return run(deleteUserInProgress$, 'Deletion failed.', async () => {
          const succession = await TavrinRest.get<Succession>(path`users/${id}/succession`);
          const text = [`Are you sure you want to delete ${fullname}?`, ...describe(succession)].join('\n');
          // Returning here still passes through the runner, which clears the busy flag; declining
          // shows no toast.
          if (!(await confirm({ title: 'Delete User', text, okButtonText: 'Delete' }))) return;
          await TavrinRest.delete(path`users/${id}`);
          user$.setValue(null);
          toast('success', 'User has been deleted successfully.');
        });
      }

      function disableTwoFactor() {
        const { id, fullname } = user$.getValue()!;
        return run(disablingTwoFactorInProgress$, 'Disabling 2FA failed.', async () => {
          const text = `Are you sure you want to disable two factor authentication for ${fullname}?`;
          if (!(await confirm({ title: 'Disable 2FA for User', text, okButtonText: 'Disable' }))) return;
          // The answer replaces the shown user, so the JSON reflects the state after the change.
          user$.setValue(await TavrinRestInternal.delete(path`users/${id}/twofactor/setup`));
          toast('success', '2FA has been disabled.');
        });
      }
    },
  ),
);
