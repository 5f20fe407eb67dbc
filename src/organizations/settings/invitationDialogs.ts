import { sortBy, uniqBy } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List, Workspace } from '../../shared/records';
import { guessFullnameFromEmail, isValidEmail } from '../../shared/utils/names';
import { belongsToEdition, isOpenToWorkspace, noResources } from './resourceRules';

lazyModule('tavrin.organization.settings')
  .factory(
    'TavrinResourceSelectionDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ title, resources, selectedResources = [], getResourceTitle, getResourceSubTitle, isResourceSelectedIndirectly }) =>
          settings.createPage({
            title,
            isForm: true,
            showHeader: true,
            templateUrl: '/lazy-modules/tavrin.organization.settings/resource-selection-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              type Resource = (typeof resources)[number];
              const selected$ = ObservableValue(selectedResources);
              expose($scope, {
                rows$: computed($scope, [selected$], (selected) =>
                  resources.map((resource) => {
                    const isIndirect = isResourceSelectedIndirectly?.(resource) ?? false;
                    return {
                      resource,
                      title: getResourceTitle?.(resource) ?? resource.name,
                      subTitle: getResourceSubTitle?.(resource),
                      isIndirect,
                      isSelected: isIndirect || selected.some(({ id }) => id === resource.id),
                    };
                  }),
                ),
                toggle(resource: Resource) {
                  if (isResourceSelectedIndirectly?.(resource)) return;
                  if (resources.length === 1) {
                    selected$.setValue([resource]);
                    $dialog.submit();
                    return;
                  }
                  const others = selected$.getValue().filter(({ id }) => id !== resource.id);
                  selected$.setValue(others.length < selected$.getValue().length ? others : [...others, resource]);
                },
              });
              $dialog.setCloseHandler(({ isCancel, reasonToClose, resolve, reject }) =>
                isCancel && reasonToClose !== $dialog.reasonsToClose.clickOutside ? reject() : resolve(sortBy(selected$.getValue(), 'id')),
              );
            }),
          }),
    ),
  )

  .factory(
    'InviteToOrganizationResourceDialog',
    inject(
      ['OrganizationSettingsService'],
      (settings) =>
        ({ appType, ...state }) =>
          settings.createPage({
            titleId: 'SHARE_DIALOG.ACTIONS.INVITE',
            isAction: true,
            templateUrl: '/lazy-modules/tavrin.organization.settings/invitation-dialog',
            controller: inject(
              [
                '$dialog',
                '$q',
                '$scope',
                '$translate',
                'appConfig',
                'globals',
                'SharedAppLogic',
                'TavrinResourceSelectionDialog',
                'TavrinStore',
                'TavrinOrganizationService',
              ],
              (
                $dialog,
                $q,
                $scope,
                $translate,
                appConfig,
                globals,
                SharedAppLogic,
                TavrinResourceSelectionDialog,
                TavrinStore,
                organizations,
              ) => {
                const { getListName, getWorkspaceName } = SharedAppLogic;
                const addresses$ = ObservableValue(['', '', '']);
                const focusedIndex$ = ObservableValue<number | null>(null);
                const workspaces$ = ObservableValue<Workspace[]>([]);
                const lists$ = ObservableValue<List[]>([]);
                const isPending$ = ObservableValue(false);
                const showsError$ = ObservableValue(false);

                const isInvalid = (text: string) => text.trim() !== '' && !isValidEmail(text.trim());
                const recipients$ = computed($scope, [addresses$], (texts) =>
                  uniqBy(texts.map((text) => text.trim()).filter(isValidEmail), (email) => email.toLowerCase()),
                );
                const canSend$ = computed(
                  $scope,
                  [recipients$, isPending$],
                  (recipients, isPending) => !isPending && recipients.length > 0 && !addresses$.getValue().some(isInvalid),
                );
                const getResources = () => state.resources$.getValue() ?? noResources;
                const isOfEdition = (resource: Workspace | List) => belongsToEdition(resource, appType ?? globals.appType);
                const isReachedThroughWorkspace = (list: List) =>
                  isOpenToWorkspace(list) && workspaces$.getValue().some(({ id }) => id === list.workspaceId);
                const summarize = (names: string[]) => names.join(' · ') || $translate.instant('NO_SELECTION');
                const workspacesTitle = $translate.instant('WORKSPACES.WORKSPACES', { workspaceType: 'workspace' });

                async function invite(email: string, workspaces: Workspace[], lists: List[]) {
                  const organizationId = state.organization$.getValue().id;
                  const { user } = await organizations.inviteUserToOrganization({
                    organizationId,
                    email,
                    name: guessFullnameFromEmail(email) || email,
                  });
                  const models = [
                    ...lists.map(({ id }) => TavrinStore.listAccesses({ listId: id })),
                    ...workspaces.map(({ id }) => TavrinStore.workspaceAccesses({ workspaceId: id })),
                  ];
                  await $q.all(
                    models.map((model) =>
                      TavrinStore.dispatch(model.create({ uuid: createUuid(), userUUID: user.uuid }), {
                        waitForServerResponse: 'whileOnline',
                      }),
                    ),
                  );
                }

                expose($scope, {
                  addresses$,
                  focusedIndex$,
                  workspaces$,
                  lists$,
                  isPending$,
                  showsError$,
                  canSend$,
                  isInvalid,
                  workspacesTitle,
                  offersLists: appConfig.get('InviteToOrganizationResourceDialog.offerListAccesses'),
                  workspaceNames$: computed($scope, [workspaces$], (all) => summarize(all.map((each) => getWorkspaceName(each)))),
                  listNames$: computed($scope, [lists$], (all) => summarize(all.map((each) => getListName(each)))),
                  setAddress: (index: number, { target }: Event) =>
                    addresses$.setValue(
                      addresses$.getValue().map((text, at) => (at === index ? (target as HTMLInputElement).value : text)),
                    ),
                  addRow: () => addresses$.setValue([...addresses$.getValue(), '']),
                  leaveRow: (index: number) => focusedIndex$.getValue() === index && focusedIndex$.setValue(null),
                  getWorkspaceChoice: () =>
                    TavrinResourceSelectionDialog({
                      title: workspacesTitle,
                      resources: getResources().workspaces.filter(isOfEdition),
                      selectedResources: workspaces$.getValue(),
                      getResourceTitle: getWorkspaceName,
                    }),
                  getListChoice: () =>
                    TavrinResourceSelectionDialog<List>({
                      title: $translate.instant('QUOTAS.LISTS'),
                      resources: getResources().lists.filter(isOfEdition),
                      selectedResources: lists$.getValue(),
                      getResourceTitle: getListName,
                      getResourceSubTitle: ({ workspaceId }) =>
                        getWorkspaceName(getResources().workspaces.find(({ id }) => id === workspaceId)),
                      isResourceSelectedIndirectly: isReachedThroughWorkspace,
                    }),
                });

                $dialog.setCloseHandler(async ({ isCancel, resolve, reject }) => {
                  if (isCancel) return reject();
                  if (!canSend$.getValue()) return;
                  const workspaces = workspaces$.getValue();
                  const lists = lists$.getValue().filter((list) => !isReachedThroughWorkspace(list));
                  showsError$.setValue(!workspaces.length && !lists.length);
                  if (showsError$.getValue()) return;
                  isPending$.setValue(true);
                  try {
                    await $q.all(recipients$.getValue().map((email) => invite(email, workspaces, lists)));
                    await settings.reloadResources(state);
                    resolve();
                  } catch {
                    // the organization service or the SDK has reported the failure; keep what was entered
                  }
                  isPending$.setValue(false);
                });
              },
            ),
          }),
    ),
  );
