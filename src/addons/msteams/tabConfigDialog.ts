import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';

const controller = inject(
  ['$q', '$scope', '$translate', 'appConfig', 'MSTeamsService', 'tavrinLazyLoad', 'TavrinStore'],
  ($q, $scope, $translate, appConfig, MSTeamsService, { makeDialog }, TavrinStore) => {
    const initialized$ = ObservableValue<boolean>(false);
    const isHostMissing$ = ObservableValue<boolean>(false);
    const selectedList$ = ObservableValue<List | null>(null);
    let channelName: string | undefined;

    async function readList() {
      const entityId = (await MSTeamsService.getSettings())?.entityId;
      if (entityId) selectedList$.setValue(await TavrinStore.list({ id: Number(entityId) }).load());
    }
    async function readChannelName() {
      ({ channelName } = await MSTeamsService.getContext());
    }
    // if reading fails, the page starts empty
    void $q.when(Promise.allSettled([readList(), readChannelName()])).then(() => initialized$.setValue(true));

    MSTeamsService.registerSettingsProvider(() => {
      const list = selectedList$.getValue();
      if (!list) throw new Error('Invalid tab settings.');
      return {
        entityId: list.id,
        suggestedDisplayName: list.name,
        contentUrl: MSTeamsService.getListTabContentUrl({ listShortId: list.shortId }),
      };
    }).then(undefined, () => isHostMissing$.setValue(true));
    onScopeEnd(
      $scope,
      selectedList$.stream((list) => void MSTeamsService.updateReadyState(Boolean(list)).then(undefined, console.warn)),
    );

    expose($scope, {
      initialized$,
      isHostMissing$,
      selectedList$,
      SelectListDialog: () => appConfig.getInContext('SelectListDialog')?.({ selectedList: selectedList$.getValue() }),
      CreateListDialog: () =>
        makeDialog(
          'tavrin.dialogs',
          'CreateListDialog',
        )({
          showWorkspaces: true,
          initialListName: channelName || $translate.instant('INTEGRATIONS.MSTEAMS.TAB_CONFIG.DEFAULT_LIST_NAME'),
        }),
    });
  },
);

lazyModule('tavrin.integrations.msteams').factory(
  'MSTeamsTabConfigDialog',
  inject(
    ['$translate', 'TavrinUiDialogService'],
    ($translate, { createDialog }) =>
      () =>
        createDialog({
          title: $translate.instant('BUTTONS.SETTINGS'),
          templateUrl: '/lazy-modules/tavrin.integrations.msteams/tab-config-dialog',
          controller,
        }),
  ),
);
