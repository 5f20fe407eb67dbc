/*
 * Registers three dialogs: one adds an organization user to a group, one creates an organization
 * user, and one hands a picked user back to its caller. Each factory returns a page built by
 * `settings.createPage`, whose controller exposes state to the template and installs a close
 * handler that decides how the dialog ends. In the two pickers, `select` stores the user in a
 * closure variable and then submits with a reason string that the close handler checks. That order
 * matters, because the handler reads the stored user. The creation form has no such variable: its
 * close handler reads and validates the field observables.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { paginate } from '../../binding/paginate';
import { computed, expose, loadResource } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { OrganizationGroup, OrganizationUser } from '../../shared/records';
import { describeError } from '../../shared/utils/errorOf';
import { isValidEmail } from '../../shared/utils/names';
import { alreadyReported } from '../sharing/memberRows';
import { makeSearch } from './pageHelpers';
import { filterUsers, findOnlyMatch } from './resourceRules';

const PAGE_SIZE = 25;

/**
 * Lets callers pass either a plain group or an observable of one, told apart by the `getValue`
 * key. A plain group gets a new observable on each call, so the controller calls this once and
 * shares the result as `group$`.
 */
const toObservable = (group: OrganizationGroup | ReadOnlyObservableValue<OrganizationGroup>): ReadOnlyObservableValue<OrganizationGroup> =>
  'getValue' in group ? group : ObservableValue(group);

lazyModule('tavrin.organization.settings')
  .factory(
    'AddOrganizationUserDialog',
    inject(
      ['$translate', 'OrganizationSettingsService'],
      ($translate, settings) =>
        ({ organization$, group }) =>
          settings.createPage({
            title: $translate.instant(toObservable(group).getValue().name ? 'ADD_USER_TO_GROUP_NAME' : 'ADD_USER_TO_GROUP', {
              group: toObservable(group).getValue().name,
            }),
            templateUrl: '/lazy-modules/tavrin.organization.settings/add-user-dialog',
            controller: inject(
              ['$dialog', '$scope', 'CreateOrganizationUserDialog', 'TavrinStore'],
              ($dialog, $scope, CreateOrganizationUserDialog, TavrinStore) => {
                // The id is read once, when the controller starts, and is used for loading users
                // as well as for the final action.
                const organizationId = organization$.getValue().id;
                const group$ = toObservable(group);
                // The source passed here has a `subscribe` that does nothing, so it never signals
                // a change that could refresh the users. The template gets `reload` for that.
                // Until `users$` has a value, the code below falls back to an empty list.
                const {
                  value$: users$,
                  hasFailed$,
                  reload,
                } = loadResource<OrganizationUser[]>($scope, { subscribe: () => () => {} }, () =>
                  TavrinStore.getOrganizationUsers({ organizationId }),
                );
                const query$ = ObservableValue('');
                let chosen: OrganizationUser | undefined;
                // Ignores a user who is already in the group: with `userIds` [3, 7], picking 7
                // neither sets `chosen` nor submits, while picking 9 does both. The group is read
                // at the moment of picking, so a change in `group$` is respected.
                function select(user: OrganizationUser) {
                  if (group$.getValue().userIds.includes(user.id)) return;
                  chosen = user;
                  $dialog.submit('add-organization-user');
                }

                expose($scope, {
                  organization$,
                  organizationId,
                  group$,
                  users$,
                  query$,
                  hasFailed$,
                  reload,
                  users: paginate(
                    $scope,
                    computed($scope, [users$, query$], (users, query) => filterUsers(users ?? [], query)),
                    PAGE_SIZE,
                  ),
                  getCreationDialog: () => CreateOrganizationUserDialog({ organization$ }),
                  select,
                  // Goes through `select`, so a sole match who is already a member is ignored here
                  // too. If there is no such match, nothing happens.
                  selectOnlyMatch() {
                    const user = findOnlyMatch(users$.getValue() ?? [], query$.getValue());
                    if (user) select(user);
                  },
                });
                // Any reason other than the one submitted by `select` rejects. The dialog resolves
                // only after the dispatch has succeeded; a failure goes to `alreadyReported` and
                // calls neither `resolve` nor `reject`.
                $dialog.setCloseHandler(({ reasonToClose, resolve, reject }) => {
                  if (reasonToClose !== 'add-organization-user') return reject();
                  if (!chosen) return undefined;
                  const action = TavrinStore.organizationGroup({ organizationId, id: group$.getValue().id }).addUser({ userId: chosen.id });
                  return TavrinStore.dispatch(action, { waitForServerResponse: 'whileOnline' }).then(resolve, alreadyReported);
                });
              },
            ),
          }),
    ),
  )

  .factory(
    'CreateOrganizationUserDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ organization$ }) =>
          settings.createPage({
            titleId: 'CREATE_USER',
            isForm: true,
            isAction: true,
            submitOnEnter: true,
            templateUrl: '/lazy-modules/tavrin.organization.settings/create-user-dialog',
            controller: inject(['$dialog', '$scope', '$translate', 'TavrinStore'], ($dialog, $scope, $translate, TavrinStore) => {
              const { name$, email$, nameError$, emailError$, createUserError$ } = expose($scope, {
                name$: ObservableValue(''),
                email$: ObservableValue(''),
                nameError$: ObservableValue(''),
                emailError$: ObservableValue(''),
                createUserError$: ObservableValue(''),
              });
              // The previous creation error is cleared first, so that it doesn't linger during the
              // next attempt. Cancelling is handled before validation, otherwise an empty form
              // could not be cancelled.
              $dialog.setCloseHandler(({ isCancel, resolve, reject }) => {
                createUserError$.setValue('');
                if (isCancel) return reject();
                const [name, email] = [name$.getValue(), email$.getValue()];
                // Both messages are set before either is checked, so an empty name and an invalid
                // address are reported together. A valid field gets an empty string, which removes
                // its earlier message.
                nameError$.setValue(name ? '' : $translate.instant('ERROR_MESSAGES.NAME_CANNOT_BE_EMPTY'));
                emailError$.setValue(isValidEmail(email) ? '' : $translate.instant('PASSWORD_RESET_INIT.FORM.VALID_EMAIL'));
                if (nameError$.getValue() || emailError$.getValue()) return undefined;
                // A failed request puts its message into `createUserError$` and leaves `reject`
                // uncalled. The name and address stay in their observables. Errors that
                // `describeError` has no text for get the general message.
                return TavrinStore.createOrganizationUser({ organizationId: organization$.getValue().id, name, email }).then(
                  resolve,
                  (error) => createUserError$.setValue(describeError(error) ?? $translate.instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION')),
                );
              });
            }),
          }),
    ),
  )

  .factory(
    'SelectOrganizationUserDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ users$, title }) =>
          settings.createPage({
            title,
            templateUrl: '/lazy-modules/tavrin.organization.settings/select-user-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              // The displayed list follows `settledQuery$`, whereas `selectOnlyMatch` reads
              // `query$`, so the two can work with different text for a moment.
              const { query$, settledQuery$ } = makeSearch($scope);
              let chosen: OrganizationUser | undefined;
              function select(user: OrganizationUser) {
                chosen = user;
                $dialog.submit('selected-user');
              }
              // The values of `users$` are passed on without a fallback to an empty list, unlike
              // in the dialog for adding to a group, so the caller should supply an observable
              // that already holds the users.
              expose($scope, {
                users$,
                query$,
                users: paginate($scope, computed($scope, [users$, settledQuery$], filterUsers), PAGE_SIZE),
                select,
                selectOnlyMatch() {
                  const user = findOnlyMatch(users$.getValue(), query$.getValue());
                  if (user) select(user);
                },
              });
              $dialog.setCloseHandler(({ reasonToClose, resolve, reject }) =>
                reasonToClose === 'selected-user' ? resolve(chosen) : reject(),
              );
            }),
          }),
    ),
  );
