/*
 * Lets the user search for a person to add to a list or workspace, or switch to inviting somebody
 * new. The first search and the people who cannot be chosen are loaded through `resolve` and
 * handed to the controller. From then on, changes of `search$` lead, after a delay, to a new
 * search that fills `users$`. Selecting a person or completing an invitation stores the result in
 * `chosen` and submits, and the close handler resolves the dialog with it.
 */
import { ObservableValue } from '../../binding/observableValue';
import { paginate } from '../../binding/paginate';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Access, User } from '../../shared/records';
import { isValidEmail } from '../../shared/utils/names';
import type { Invite } from '../../workspaces/contracts';
import type { AddMemberResult } from '../contracts';

const usersShownAtOnce = 25;
const searchDelay = 500;
/**
 * The close handler recognizes a choice by these reasons. Closing for any other reason rejects.
 */
const reasons = { member: 'submit-select-member', invite: 'submit-invite-member' };

interface Disabled {
  accesses: readonly Access[];
  users: readonly User[];
}

lazyModule('tavrin.dialogs').factory(
  'AddMemberDialog',
  inject(
    ['$q', '$translate', 'SharedAppLogic', 'TavrinStore', 'TavrinUiDialogService', 'WorkspacesAndListsLiveCache'],
    ($q, $translate, SharedAppLogic, TavrinStore, TavrinUiDialogService, WorkspacesAndListsLiveCache) =>
      ({ listId, workspaceId, initialSearch, disabledUsers, title, showInviteMember }) => {
        // This only warns. The dialog is still created, and nobody is disabled unless the caller
        // passed `disabledUsers`.
        if (!listId && !workspaceId) console.warn('Either a workspace or list id needs to be provided');
        const search = (query: string): angular.IPromise<User[]> => TavrinStore.users().search({ query, includeSelf: true });

        function getTitle() {
          if (title) return title;
          if (listId) return $translate.instant('SHARE_DIALOG.ACTIONS.ADD_MEMBER_TO_LIST_TITLE');
          const workspace = WorkspacesAndListsLiveCache.workspacesById$.getValue()[workspaceId!];
          return $translate.instant(
            'SHARE_DIALOG.ACTIONS.ADD_MEMBER_TO_WORKSPACE_TITLE',
            SharedAppLogic.getWorkspaceInterpolateParams(workspace),
          );
        }

        async function loadDisabled(): Promise<Disabled> {
          // An array from the caller takes the place of the stored accesses, even an empty one,
          // which disables nobody.
          if (Array.isArray(disabledUsers)) return { accesses: [], users: disabledUsers };
          if (listId) return { accesses: await TavrinStore.listAccesses({ listId }).load(), users: [] };
          if (workspaceId) return { accesses: await TavrinStore.workspaceAccesses({ workspaceId }).load(), users: [] };
          return { accesses: [], users: [] };
        }

        const firstQuery = (initialSearch ?? '').trim();
        // Both requests start before the dialog is created. `$q.when` wraps the native promise, so
        // that its result arrives within an AngularJS digest.
        const resolve = { initialUsers: search(firstQuery), disabled: $q.when(loadDisabled()) };
        return TavrinUiDialogService.createDialog<AddMemberResult>({
          listId,
          about: { listId, workspaceId, permission: listId ? 'createListAccesses' : 'createWorkspaceAccesses' },
          title: getTitle(),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/add-member-dialog',
          dialogClassNames: ['tavrin-ui-dialog--medium'],
          resolve,
          controller: inject(
            ['$dialog', '$scope', '$timeout', 'appConfig', 'tavrinLazyLoad', local(resolve, 'initialUsers'), local(resolve, 'disabled')],
            ($dialog, $scope, $timeout, appConfig, tavrinLazyLoad, initialUsers, disabled) => {
              const { accesses, users: withheld } = disabled;
              // Accesses without a `userId`, such as those of groups, add undefined to the set,
              // which matches no user's id.
              const disabledIds = new Set([...accesses.map(({ userId }) => userId), ...withheld.map(({ id }) => id)]);
              const search$ = ObservableValue<string>(firstQuery);
              const users$ = ObservableValue<User[]>(initialUsers);
              /** The search text that `users$` belongs to. */
              const answeredQuery$ = ObservableValue<string>(firstQuery);
              /** Without a connection, only people who are known on this device can be found. */
              const isUnknown = (query: string, { length }: User[]) => query !== '' && length === 0 && !TavrinStore.isOnline();
              // The first search gets the same check as later ones: a non-empty text without hits
              // while offline counts as failed, not as "nobody found".
              const hasFailed$ = ObservableValue<boolean>(isUnknown(firstQuery, initialUsers));
              const makeInviteDialog = tavrinLazyLoad.makeDialog('tavrin.dialogs', 'InviteMemberDialog');
              let chosen: AddMemberResult | undefined;

              /** Shows who matches the search text. Returns whether that is still the text, and could be answered. */
              async function showHits(): Promise<boolean> {
                // Remembers the text that was sent, since the user can go on typing while the
                // request runs.
                const query = search$.getValue();
                let users: User[] = [];
                let hasFailed = false;
                try {
                  users = await search(query);
                  hasFailed = isUnknown(query, users);
                } catch (error) {
                  console.error(error);
                  // A failed search still goes on to the lines below, so the old hits are cleared
                  // and `isSearching$` ends.
                  hasFailed = true;
                }
                // a slow response must not replace that of a later query
                if (query !== search$.getValue()) return false;
                users$.setValue(users);
                hasFailed$.setValue(hasFailed);
                // Set after the users and the failure flag, because this ends `isSearching$`, and
                // the hits should be in place by then.
                answeredQuery$.setValue(query);
                return !hasFailed;
              }
              // `showHits` catches the errors of the search itself, so its promise can be dropped
              // here. The subscription ends with the scope.
              onScopeEnd(
                $scope,
                ObservableValue.debounce(search$, searchDelay).onChange(() => void showHits()),
              );

              const isAddress$ = computed($scope, [search$], (text) => isValidEmail(text.trim()));
              // Only an explicit false turns invitations off. A missing setting or parameter
              // leaves them on.
              const offersInvitation = appConfig.get('supportsInvitingNewUsers') !== false && showInviteMember !== false;
              const isInviting$ = ObservableValue(false);

              function select(user: User) {
                // Needed here as well as in the template, because `selectOnlyHit` calls this
                // without a click on a row.
                if (disabledIds.has(user.id)) return;
                // Must be set before submitting, since the close handler reads it.
                chosen = { user };
                $dialog.submit(reasons.member);
              }

              expose($scope, {
                search$,
                users$,
                isSearching$: computed($scope, [search$, answeredQuery$], (query, answered) => query !== answered),
                hasFailed$,
                ...paginate($scope, users$, usersShownAtOnce),
                isDisabled: ({ id }: User) => disabledIds.has(id),
                select,
                /** Enter in the search selects the only person that it finds, or invites an address that it does not find. */
                async selectOnlyHit() {
                  // Searches at once instead of waiting for the delay, so that Enter never acts on
                  // hits of an earlier text. It stops if the text changed meanwhile or the search
                  // failed, so being offline does not lead to an invitation.
                  if (!search$.getValue().trim() || !(await showHits())) return;
                  const users = users$.getValue();
                  if (users.length === 1) select(users[0]);
                  // the row that opens it is enabled in the digest that follows
                  if (users.length === 0 && isAddress$.getValue() && offersInvitation) $timeout(() => isInviting$.setValue(true));
                },

                isAddress$,
                isInviting$,
                offersInvitation,
                inviteText$: computed($scope, [search$], (name) =>
                  name
                    ? $translate.instant('ADD_MEMBER_DIALOG.INVITE_MEMBER_WITH_NAME', { name })
                    : $translate.instant('ADD_MEMBER_DIALOG.INVITE_MEMBER'),
                ),
                // somebody with this email address already has an account
                isInvitationDisabled$: computed($scope, [isAddress$, users$], (isAddress, { length }) => isAddress && length > 0),
                getInviteDialog() {
                  // Passes the search text on as the field it fits: "Ana Lind" becomes `{ name:
                  // 'Ana Lind' }`, while a valid email address becomes the `email`.
                  const text = search$.getValue().trim();
                  return makeInviteDialog({ user: isAddress$.getValue() ? { email: text } : { name: text } });
                },
                invite(invite: Invite | null | undefined) {
                  if (!invite) return;
                  chosen = { invite };
                  $dialog.submit(reasons.invite);
                },
              });

              $dialog.setCloseHandler(({ reasonToClose, resolve, reject }) => {
                // A missing reason becomes an empty string, which is none of the two, and rejects
                // too. `select` and `invite` both fill `chosen` before they submit, so it is set
                // whenever one of their reasons arrives.
                if (!Object.values(reasons).includes(reasonToClose ?? '')) reject();
                else if (chosen) resolve(chosen);
              });
            },
          ),
        });
      },
  ),
);
