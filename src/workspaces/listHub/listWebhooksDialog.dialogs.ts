import { findKey, keyBy, uniq } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { startAttempt } from '../../binding/failureToast';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { triggerTypes } from '../../shared/constants/integrations';
import type { List, User, Webhook } from '../../shared/records';
import { groupWebhooks, unknownProviderId, type WebhookGroup } from './webhookGroups';

type Creator = Pick<User, 'id'> & Partial<User>;
type Remaining = Pick<WebhookGroup, 'id' | 'webhooks'>;

/** Shows the webhooks of one provider. If any were deleted, resolves with the remaining ones. */
function makeProviderDialog(
  $injector: Injector,
  list: List,
  group: WebhookGroup,
  groups$: ReadOnlyObservableValue<readonly WebhookGroup[] | undefined>,
) {
  const $translate = $injector.get('$translate');
  const titleOf = (provider: string) => $translate.instant('LIST_SETTINGS_DIALOG.WEBHOOKS.TITLE_PROVIDER', { provider });

  return $injector.get('TavrinUiDialogService').createDialog<Remaining>({
    title: group.id === unknownProviderId ? group.name : titleOf(group.name),
    isForm: false,
    templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-list-webhooks-provider-dialog',
    controller: inject(
      ['$dialog', '$q', '$scope', 'AuthenticationService', 'TavrinConfirmService', 'TavrinStore'],
      ($dialog, $q, $scope, AuthenticationService, TavrinConfirmService, TavrinStore) => {
        const deleted$ = ObservableValue<readonly Webhook[]>([]);
        const webhooks$ = computed($scope, [groups$, deleted$], (groups, deleted) => {
          const { webhooks = [] } = groups?.find(({ id }) => id === group.id) ?? {};
          return webhooks.filter(({ id }) => !deleted.some((webhook) => webhook.id === id));
        });

        const mayManage$ = ObservableValue<boolean>(false);
        const { id: listId, workspaceId } = list;
        TavrinStore.currentUser()
          .checkPermissions({ listId, workspaceId, permissions: ['createWebhooksForList'] })
          .then(
            () => mayManage$.setValue(true),
            () => {},
          );

        const loadCreator = (id: number): angular.IPromise<Creator> =>
          TavrinStore.user({ id })
            .load()
            .catch(() => ({ id }));
        const creatorsById$ = ObservableValue<Record<number, Creator>>({});
        const loadCreators = async (webhooks: readonly Webhook[]) => {
          const creators = await $q.all(uniq(webhooks.map(({ created_by }) => created_by)).map(loadCreator));
          creatorsById$.setValue(keyBy(creators, 'id'));
        };
        onScopeEnd(
          $scope,
          webhooks$.stream((webhooks) => void loadCreators(webhooks)),
        );

        async function deleteWebhook(webhook: Webhook) {
          const question = TavrinConfirmService.confirmDelete({
            title: $translate.instant('LIST_SETTINGS_DIALOG.WEBHOOKS.DELETE_TITLE'),
            text: $translate.instant('LIST_SETTINGS_DIALOG.WEBHOOKS.DELETE_TEXT'),
          });
          if (!(await ignoreCancel(question))) return;
          const tellFailure = startAttempt($injector, { textId: 'LIST_SETTINGS_DIALOG.WEBHOOKS.DELETE_FAILED' });
          deleted$.setValue([...deleted$.getValue(), webhook]);
          try {
            await TavrinStore.deleteThirdPartyWebhook(webhook.id);
          } catch (error) {
            tellFailure(error);
            deleted$.setValue(deleted$.getValue().filter((other) => other !== webhook));
          }
        }

        expose($scope, {
          webhooks$,
          webhooksUsersMap$: creatorsById$,
          getWebhookTitle({ triggerType }: Webhook) {
            const trigger = findKey(triggerTypes, (type) => type === triggerType);
            return trigger ? titleOf($translate.instant(`TRIGGER_TYPES.${trigger}`)) : group.name;
          },
          getWebhookCreatedBy: (creator?: Creator) =>
            creator?.displayname
              ? $translate.instant('LIST_SETTINGS_DIALOG.WEBHOOKS.CREATED_BY', { user: creator.displayname })
              : $translate.instant('LIST_SETTINGS_DIALOG.WEBHOOKS.CREATED_BY_UNKNWON'),
          mayManage$,
          // nobody else could remove a webhook whose creator has left
          canDeleteWebhook: ({ created_by, hasEnded }: Webhook, mayManage: boolean) =>
            !AuthenticationService.isGuest() &&
            (AuthenticationService.getCurrentUserId() === created_by || (hasEnded === true && mayManage)),
          deleteWebhook,
        });
        $dialog.setCloseHandler(({ resolve, reject }) =>
          deleted$.getValue().length > 0 ? resolve({ id: group.id, webhooks: webhooks$.getValue() }) : reject(),
        );
      },
    ),
  });
}

lazyModule('tavrin.dialogs').factory(
  'ListWebhooksDialog',
  inject(
    ['$injector', '$translate', 'TavrinStore', 'TavrinUiDialogService'],
    ($injector, $translate, TavrinStore, TavrinUiDialogService) =>
      ({ list }) =>
        TavrinUiDialogService.createDialog({
          title: $translate.instant('LIST_SETTINGS_DIALOG.WEBHOOKS.TITLE'),
          isForm: false,
          templateUrl: '/templates/lists/tavrin-list-webhooks-dialog',
          controller: inject(['$rootScope', '$scope'], ($rootScope, $scope) => {
            /** Undefined until they have loaded. */
            const providers$ = ObservableValue<WebhookGroup[] | undefined>(undefined);
            const hasFailed$ = ObservableValue<boolean>(false);

            async function load() {
              hasFailed$.setValue(false);
              try {
                const webhooks: Webhook[] = await TavrinStore.getWebhooksForList(list.id);
                providers$.setValue(groupWebhooks(webhooks, $translate.instant('LIST_SETTINGS_DIALOG.WEBHOOKS.OTHER_PROVIDERS')));
              } catch {
                hasFailed$.setValue(true);
              }
            }

            expose($scope, {
              providers$,
              hasFailed$,
              load,
              ProviderDetailsDialog: (group: WebhookGroup) => makeProviderDialog($injector, list, group, providers$),
              updateProvider(result?: Remaining) {
                providers$.setValue(providers$.getValue()?.map((group) => (group.id === result?.id ? { ...group, ...result } : group)));
              },
            });
            onScopeEnd(
              $scope,
              $rootScope.$on('tavrin-webhooks-might-be-outdated', (_event, { listId }) => {
                if (listId === list.id) void load();
              }),
            );
            void load();
          }),
        }),
  ),
);
