/*
 * Shows a dialog for choosing a user, split into the current user, recent users and the rest. For
 * the rest, users$ takes out the recent ones, matching$ applies the search and takes out the
 * current user, and shownUsers$ cuts the result to the limit. The steps are recomputed from their
 * observables, so typing, new suggestions or a changed view update the rows. The choice goes to
 * the shared tavrinAssignedToUserId$.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import type { Injectables } from '../../framework/injectables';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { userAddons } from '../../shared/constants/addons';
import type { User } from '../../shared/records';
import { isFoundBy } from '../../shared/utils/foldText';

const PAGE_SIZE = 50;
/**
 * The search appears from 8 users on, not counting recent ones: 10 suggested users of whom 3 are
 * recent leave 7, and so no search.
 */
const MAX_WITHOUT_SEARCH = 7;

const matches = (query: string) => (user: User | null) => Boolean(user && isFoundBy(query, user.fullname));

lazyModule('tavrin.dialogs').factory(
  'UserAssignmentsFilterDialog',
  inject(
    ['$translate', 'AuthenticationService', 'tavrinAssignedToUserId$', 'TavrinUiDialogService'],
    ($translate, { currentUser$ }, assignedToUserId$, TavrinUiDialogService): Injectables['UserAssignmentsFilterDialog'] =>
      ({ view, suggestedUsers$ = ObservableValue<User[]>([]) }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant(userAddons.USER_ASSIGNMENTS.name),
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-user-assignments-view-filter-dialog',
          isForm: false,
          controller: inject(['$scope'], ($scope) => {
            const readRecentIds = () => (view?.settings?.recentUserIds ?? []) as number[];
            const recentIds$ = ObservableValue(readRecentIds());
            if (view)
              onScopeEnd(
                $scope,
                view.onChange(() => recentIds$.setValue(readRecentIds())),
              );

            const query$ = ObservableValue<string>('');
            const visibleLimit$ = ObservableValue<number>(PAGE_SIZE);
            // Recent users have rows of their own and would otherwise appear twice.
            const users$ = computed($scope, [suggestedUsers$, recentIds$], (users, ids) =>
              (users ?? []).filter(({ id }) => !ids.includes(id)),
            );
            // the current user has a separate row
            const matching$ = computed($scope, [users$, query$, currentUser$], (users, query, me) =>
              users.filter(matches(query)).filter(({ id }) => id !== me?.id),
            );

            // Recent users keep the order of their ids, and an id without a suggested user is
            // skipped: ids 4 and 9 with only user 9 suggested give one row. Without a chosen id,
            // selectedId$ falls back to the current user.
            expose($scope, {
              query$,
              currentUser$,
              selectedId$: computed($scope, [assignedToUserId$, currentUser$], (id, me) => id || me?.id),
              hasSearch$: computed($scope, [users$], ({ length }) => length > MAX_WITHOUT_SEARCH),
              currentUserMatchesQuery$: computed($scope, [currentUser$, query$], (me, query) => matches(query)(me)),
              recentUsersThatMatchQuery$: computed($scope, [suggestedUsers$, recentIds$, query$], (users, ids, query) =>
                ids.flatMap((id) => users?.find((user) => user.id === id) ?? []).filter(matches(query)),
              ),
              shownUsers$: computed($scope, [matching$, visibleLimit$], (users, limit) => users.slice(0, limit)),
              thereAreMoreUsersToShow$: computed($scope, [matching$, visibleLimit$], ({ length }, limit) => length > limit),
              // Of 120 matches, 50 are shown at first, then 100, then all of them under a limit of
              // 150. A new query does not reset the limit.
              showMoreUsers: () => visibleLimit$.setValue(visibleLimit$.getValue() + PAGE_SIZE),
              choose: ({ id }: User) => assignedToUserId$.setValue(id),
            });
          }),
        }),
  ),
);
