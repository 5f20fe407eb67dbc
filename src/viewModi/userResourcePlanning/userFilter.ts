/*
 * Supplies the modes and the default value of the people filter, and opens the dialog in which it
 * is edited. The dialog keeps its state in one observable filter, from which the current mode and
 * the names of the chosen people and groups are derived. Choices made in the nested dialogs come
 * back through `select` and `switchMode`, which replace the filter's value. The dialog saves
 * nothing itself: its caller gets the filter when it closes.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { OrganizationGroup } from '../../shared/records';
import type { TextId } from '../../shared/textIds';
import type { UserFilter, UserFilterMode } from './contracts';
import type { PlannedUser } from './csvTable';

/**
 * The meaning of the filter's ids depends on the mode: they are the exceptions in a deny list and
 * the chosen ones in an allow list. The first mode is also the fallback for an unknown one, so the
 * order matters.
 */
const modes: readonly UserFilterMode[] = [
  { id: 'denyList', translateId: 'ALL', sectionHeaderTranslateId: 'EXCEPTIONS' },
  { id: 'allowList', translateId: 'SELECTED', sectionHeaderTranslateId: 'INCLUDE_THE_FOLLOWING' },
];
/**
 * Builds a new object on each call, so that no two filters share their id arrays.
 */
export const getDefaultUserFilter = (): UserFilter => ({ mode: 'denyList', userIds: [], groupIds: [] });

/** Returns the items in the order of the ids. Unknown ids are not shown, but stay in the filter. */
const pickByIds = <Item extends { id: number }>(items: readonly Item[], ids: readonly number[]) =>
  ids.flatMap((wanted) => items.find(({ id }) => id === wanted) ?? []);

lazyModule('tavrin.viewModi.userResourcePlanning')
  .factory(
    'UserFilterService',
    inject([], () => ({ getModes: () => modes, getDefaultUserFilter })),
  )
  .factory(
    'UserFilterDialog',
    inject(
      ['$translate', 'TavrinOrganizationService', 'TavrinStore', 'TavrinUiDialogService', 'tavrinLazyLoad'],
      ($translate, { getGroupName, getGroupsForOrganizationOfCurrentUser }, TavrinStore, TavrinUiDialogService, tavrinLazyLoad) =>
        (data) => {
          // Only what the caller did not pass in is loaded. An empty array counts as passed in,
          // because `??` replaces just null and undefined.
          const resolve = {
            users: inject([], async () => data.users ?? (await TavrinStore.users().load())),
            groups: inject([], async () => data.groups ?? (await getGroupsForOrganizationOfCurrentUser())),
          };
          const title = $translate.instant('RESOURCE_PLANNING.CHOOSE_PEOPLE');

          return TavrinUiDialogService.createDialog<UserFilter>({
            title,
            isForm: true,
            dialogClassNames: ['tavrin-ui-dialog--small'],
            templateUrl: '/templates/viewModi/userResourcePlanning/user-filter-dialog',
            resolve,
            controller: inject(
              ['$dialog', '$scope', local(resolve, 'users'), local(resolve, 'groups')],
              ($dialog, $scope, users, groups) => {
                // The defaults come first, so a missing or partial filter still gets a mode and
                // both id lists. The caller's object is copied and not changed while the dialog is
                // open.
                const userFilter$ = ObservableValue<UserFilter>({ ...getDefaultUserFilter(), ...data.userFilter });
                const mode$ = computed($scope, [userFilter$], ({ mode }) => modes.find(({ id }) => id === mode) ?? modes[0]);

                // Ties one id list of the filter to its options and names, so that people and
                // groups share the same code.
                function makeSelection<Item extends PlannedUser | OrganizationGroup>(
                  key: 'userIds' | 'groupIds',
                  titleId: TextId,
                  options: Item[],
                  getName: (item: Item) => string,
                ) {
                  // Evaluated at each call, so the nested dialog opens with the current choice and
                  // not with the one from when this dialog was opened.
                  const getSelected = () => pickByIds(options, userFilter$.getValue()[key]);
                  return {
                    titleId,
                    names$: computed($scope, [userFilter$], () => getSelected().map(getName).join(', ')),
                    // Replaces one id list and keeps the rest. With userIds [1] and groupIds [7],
                    // choosing users 2 and 3 gives userIds [2, 3] and leaves groupIds at [7].
                    select: (chosen: Item[]) => userFilter$.setValue({ ...userFilter$.getValue(), [key]: chosen.map(({ id }) => id) }),
                    getDialog: () =>
                      tavrinLazyLoad.makeDialog(
                        'tavrin.dialogs',
                        'TavrinUiMultiSelectDialog',
                      )({
                        titleTranslateId: titleId,
                        key: 'id',
                        options,
                        initialOptions: getSelected(),
                        allowEmptySelection: true,
                        getTitleForOption: (option) => getName(option as Item),
                      }),
                  };
                }

                expose($scope, {
                  mode$,
                  selections: [
                    makeSelection('userIds', 'USERS', users, ({ fullname }) => fullname ?? ''),
                    makeSelection('groupIds', 'GROUPS', groups, (group) => getGroupName(group)),
                  ],
                  // Starts the new mode with empty lists, since ids kept from a deny list would
                  // turn from exceptions into the only ones included. Null, for no choice, leaves
                  // the filter as it is.
                  switchMode: (mode: UserFilterMode | null) => mode && userFilter$.setValue({ ...getDefaultUserFilter(), mode: mode.id }),
                  getModeDialog: () =>
                    tavrinLazyLoad.makeDialog(
                      'tavrin.dialogs',
                      'TavrinUiSelectDialog',
                    )({
                      title,
                      key: 'id',
                      displayKey: 'translateId',
                      translateOptions: true,
                      options: modes,
                      initialOption: mode$.getValue(),
                    }),
                });

                // A click outside the dialog accepts the changes just like a normal close. Any
                // other way of cancelling rejects, and the changes are dropped.
                $dialog.setCloseHandler(({ isCancel, reasonToClose, resolve, reject }) =>
                  isCancel && reasonToClose !== $dialog.reasonsToClose.clickOutside ? reject() : resolve(userFilter$.getValue()),
                );
              },
            ),
          });
        },
    ),
  );
