import { followRight } from '../../binding/followRight';
import '/templates/workspaces/hub.css';
import type { ListAddon } from '../../addons/contracts';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { startAttempt } from '../../binding/failureToast';
import { makeToggle } from '../../binding/makeToggle';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, loadResource, onScopeEnd } from '../../binding/screen';
import { editRecordText } from '../../binding/texts/recordText';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Access, List } from '../../shared/records';
import { describedError } from '../../shared/utils/errorOf';
import { validateParameters } from '../../shared/utils/validateParameters';
import { getEffectiveAccesses } from './listAccesses';

function followSubscription(scope: angular.IScope, $injector: Injector, listId: number) {
  const subscriptions = $injector.get('SubscriptionService');
  const { value$ } = loadResource(scope, { subscribe: subscriptions.onChange }, () => subscriptions.isUserSubscribedToList(listId));
  const following = makeToggle(scope, value$, (isOn) =>
    isOn ? subscriptions.subscribeMeToList(listId) : subscriptions.unsubscribeMeFromList(listId),
  );

  function toggleSubscription() {
    if (!$injector.get('AuthenticationService').isGuest()) return following.toggle();
    return $injector.get('TavrinUrlService').openInNewTab($injector.get('$state').href('register')!);
  }
  return { userIsSubscribedToList$: following.isOn$, toggleSubscription };
}

function followOfflineUse(scope: angular.IScope, $injector: Injector, listId: number) {
  const TavrinStore = $injector.get('TavrinStore');
  /** Undefined until the SDK has responded. */
  const listSyncExists$ = ObservableValue<boolean | undefined>(undefined);
  onScopeEnd(
    scope,
    TavrinStore.onListSynchronizationChanged((change) => {
      if (change.listId === listId) listSyncExists$.setValue(Boolean(change.synchronization));
    }),
  );
  const isKnown = TavrinStore.getListSynchronization({ listId })
    // Without an offline store, there is no synchronization either.
    .catch(() => null)
    .then((synchronization) => {
      if (listSyncExists$.getValue() === undefined) listSyncExists$.setValue(Boolean(synchronization));
    });

  async function toggleListSync() {
    await isKnown;
    const tellFailure = startAttempt($injector, { action: `list synchronization ${listId}` });
    if (listSyncExists$.getValue()) return TavrinStore.deactivateListSyncForList({ listId });
    try {
      await TavrinStore.activateListSyncForList({ listId });
    } catch (error) {
      console.warn('The list could not be made available offline.', error);
      const isSupported = await TavrinStore.isIndexedDBSupported();
      const textId = isSupported ? 'LISTS.ERRORS.SYNC_FAILED' : 'INDEXED_DB_NOT_SUPPORTED';
      tellFailure(describedError($injector.get('$translate').instant(textId)));
    }
  }
  return { listSyncExists$, toggleListSync };
}

/** Returns a summary of the members. It is empty until they are loaded, and for users who may not see them. */
function followAccessSummary(scope: angular.IScope, $injector: Injector, list$: ReadOnlyObservableValue<List>) {
  const TavrinStore = $injector.get('TavrinStore');
  const { id: listId, workspaceId } = list$.getValue();
  const ofList = TavrinStore.listAccesses({ listId });
  const listAccesses$ = loadResource(scope, ofList, () => ofList.load()).value$;
  const workspaceAccesses$ = ObservableValue<readonly Access[]>([]);

  const mayReadWorkspace$ = followRight(scope, TavrinStore, { workspaceId }, 'getWorkspaceAccesses');
  onScopeEnd(
    scope,
    ObservableValue.when(mayReadWorkspace$, () => {
      const ofWorkspace = TavrinStore.workspaceAccesses({ workspaceId });
      loadResource(scope, ofWorkspace, () => ofWorkspace.load()).value$.onChange((accesses) => workspaceAccesses$.setValue(accesses ?? []));
    }),
  );

  return computed(scope, [list$, listAccesses$, workspaceAccesses$], (list, listAccesses, workspaceAccesses) =>
    listAccesses ? $injector.get('AccessService').getSummaryForAccesses(getEffectiveAccesses(list, listAccesses, workspaceAccesses)) : '',
  );
}

lazyModule('tavrin.dialogs').factory(
  'ListDialog',
  inject(
    [
      '$injector',
      '$translate',
      'appConfig',
      'ListDialogTabs',
      'TavrinAddonService',
      'tavrinLazyLoad',
      'TavrinStore',
      'TavrinUiDialogService',
      'WorkspacesAndListsLiveCache',
    ],
    ($injector, $translate, appConfig, tabs, TavrinAddonService, { makeDialog }, TavrinStore, TavrinUiDialogService, liveCache) =>
      appConfig.getInContext('ListDialog') ??
      ((parameters) => {
        validateParameters({ list$: parameters.list$ }, { list$: { type: 'object' } });
        const { initialTab = TavrinUiDialogService.isThereEnoughSpaceForMasterAndDetails() ? tabs.settings.id : null } = parameters;
        const initialList = parameters.list$.getValue();
        const listId = initialList.id;

        return TavrinUiDialogService.createDialog({
          listId,
          // Not visible, since the header shows the name field instead. Screen readers read it as the name of the dialog.
          title: initialList.name,
          isForm: false,
          useAsMaster: true,
          dialogClassNames: ['tavrin-hub'],
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-list-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            // Some callers pass a fixed record, which would not show changes made here.
            const list$ = computed(
              $scope,
              [liveCache.allListsById$, parameters.list$],
              (cached, given) => cached[listId] ?? (given?.id === listId ? given : initialList),
            );
            const workspace$ = computed(
              $scope,
              [list$, liveCache.allWorkspacesById$, parameters.workspace$],
              (list, cached, given) => cached[list.workspaceId] ?? given,
            );
            const where = { listId, workspaceId: initialList.workspaceId };
            const ofList = () => ({ list: list$.getValue() });

            function rename(name: string) {
              if (name.trim()) return TavrinStore.dispatch(TavrinStore.list({ id: listId }).update({ name }));
              const message = $translate.instant('LISTS.ERRORS.NAME_IS_REQUIRED');
              $injector.get('ToastService').create({ type: 'warning', message, showOkayButton: true });
              return null;
            }

            const enabledAddons$ = computed($scope, [list$], (list) =>
              TavrinAddonService.getListAddons(list).filter(({ enabled }) => enabled),
            );
            onScopeEnd($scope, enabledAddons$.onChange($dialog.updateScrollbar));

            const { userIsSubscribedToList$, toggleSubscription } = followSubscription($scope, $injector, listId);
            const { listSyncExists$, toggleListSync } = followOfflineUse($scope, $injector, listId);
            const canUpdate$ = followRight($scope, TavrinStore, where, 'updateList');

            expose($scope, {
              list$,
              listId,
              workspaceId: where.workspaceId,
              name: editRecordText($scope, $injector, list$, 'name', rename),
              canRename$: computed(
                $scope,
                [canUpdate$, list$],
                (canUpdate, list) => canUpdate && appConfig.get('canListBeRenamed')({ list }),
              ),
              accessSubtitle$: followAccessSummary($scope, $injector, list$),
              userIsSubscribedToList$,
              toggleSubscription,
              listSyncExists$,
              toggleListSync,
              enabledAddons$,
              offers: {
                elements: appConfig.get('supportsEditingElements'),
                apps: appConfig.get('offerSwitchingApps'),
                automations: appConfig.get('supportsAutomations'),
                addons: TavrinAddonService.getListAddons(initialList).length > 0,
                webhooks: appConfig.get('supportsWebhooks'),
                activities: appConfig.get('showActivitiesInListDialog'),
                following: appConfig.get('supportsListSubscriptions'),
              },

              organizationId: workspace$.getValue()?.organizationId,
              isSettingsDialogOpen$: ObservableValue(initialTab === tabs.settings.id),
              isAccessesDialogOpen$: ObservableValue(initialTab === tabs.accesses.id),
              isListElementsDialogOpen$: ObservableValue(initialTab === tabs.listElements.id),
              isAppsDialogOpen$: ObservableValue(initialTab === tabs.apps.id),
              isAutomationsDialogOpen$: ObservableValue(initialTab === tabs.automations.id),

              getSettingsDialog: () => makeDialog('tavrin.dialogs', 'ListSettingsDialog')({ listId }),
              getAccessDialog: () => makeDialog('tavrin.dialogs', 'ListAccessDialog')({ ...ofList(), workspace: workspace$.getValue() }),
              getElementsDialog: () => makeDialog('tavrin.dialogs', 'ListElementsDialog')({ list$ }),
              getAppsDialog: () => makeDialog('tavrin.dialogs', 'ListAppsDialog')({ list$ }),
              getAutomationsDialog: () => makeDialog('tavrin.automations', 'ListAutomationsDialog')({ listId }),
              getAddonsDialog: () => makeDialog('tavrin.dialogs', 'TavrinListAddonsDialog')(ofList()),
              getAddonDialog: (addon: ListAddon) => TavrinAddonService.getSettingsDialogForListAddon(list$.getValue(), addon) ?? null,
              getWebhooksDialog: () => makeDialog('tavrin.dialogs', 'ListWebhooksDialog')(ofList()),
              getActivitiesDialog: () => makeDialog('tavrin.dialogs', 'ListActivitiesDialog')(ofList()),
              getArchiveDialog: () => makeDialog('tavrin.dialogs', 'ListArchiveDialog')(ofList()),
            });
          }),
        });
      }),
  ),
);
