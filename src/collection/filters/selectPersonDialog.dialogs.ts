import { debounce } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, User } from '../../shared/records';

/** Selects a person that can be assigned in the list. People without access can be added to the list here. */
lazyModule('tavrin.dialogs').factory(
  'SelectPersonDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, TavrinUiDialogService) =>
      ({ personsElement, excludedUserIds = [], showAddMember }) =>
        TavrinUiDialogService.createDialog<User>({
          title: $translate.instant('CONTROLS.PERSONS.ASSIGN_MEMBER'),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/select-person-dialog',
          controller: inject(
            ['$dialog', '$scope', 'appConfig', 'ShareDialogService', 'TavrinStore', 'WorkspacesAndListsLiveCache'],
            ($dialog, $scope, appConfig, ShareDialogService, TavrinStore, WorkspacesAndListsLiveCache) => {
              const listId = personsElement?.listId;
              const list: List | undefined = WorkspacesAndListsLiveCache.lists$.getValue().find(({ id }) => id === listId);
              const query$ = ObservableValue<string>('');
              const users$ = ObservableValue<User[]>([]);
              const isLoading$ = ObservableValue<boolean>(true);
              const hasSearchFailed$ = ObservableValue<boolean>(false);

              let latest = 0;
              async function search() {
                latest += 1;
                const current = latest;
                const query = query$.getValue().trim();
                isLoading$.setValue(true);
                try {
                  const found = listId
                    ? (await TavrinStore.listUsers({ listId }).search({ query, limit: 50 })).users
                    : await TavrinStore.users().search({ query, includeSelf: true });
                  if (current !== latest) return;
                  hasSearchFailed$.setValue(false);
                  users$.setValue(found.filter(({ id }) => !excludedUserIds.includes(id)));
                } catch (error) {
                  // keep the previous results
                  console.info(error);
                  if (current === latest) hasSearchFailed$.setValue(true);
                } finally {
                  if (current === latest) isLoading$.setValue(false);
                }
              }
              void search();
              const searchSoon = debounce(search, 100);
              const stop = query$.onChange(searchSoon);
              onScopeEnd($scope, () => {
                stop();
                searchSoon.cancel();
              });

              let chosen: User | undefined;
              function choose(user: User) {
                chosen = user;
                $dialog.submit();
              }
              $dialog.setCloseHandler(({ isSubmit, resolve, reject }) => {
                if (isSubmit && chosen) resolve(chosen);
                else reject();
              });

              expose($scope, {
                query$,
                users$,
                isLoading$,
                hasSearchFailed$,
                offersToAddMember: Boolean(list && showAddMember !== false && appConfig.getInContext('canListBeShared', { list })),
                choose,
                addMember: () =>
                  ignoreCancel(
                    ShareDialogService.openListAddMemberModal({
                      list: list as List,
                      initialSearch: query$.getValue().trim(),
                      containerKey: $dialog.containerKey,
                    }).then(choose),
                  ),
              });
            },
          ),
        }),
  ),
);
