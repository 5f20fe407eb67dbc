import { upperFirst } from 'lodash-es';
import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject, local } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ListStatistics } from '../../shared/records';

lazyModule('tavrin.dialogs').factory(
  'ListContextMenuDialog',
  inject(
    [
      '$filter',
      '$translate',
      'AccessService',
      'appConfig',
      'ListActionsService',
      'tavrinLazyLoad',
      'TavrinStore',
      'TavrinUiDialogService',
      'utils',
      'WorkspacesAndListsLiveCache',
    ],
    (
      $filter,
      $translate,
      AccessService,
      appConfig,
      ListActionsService,
      { makeDialog },
      TavrinStore,
      TavrinUiDialogService,
      utils,
      liveCache,
    ) => {
      const describe = ({ entriesTotal, userListAccesses, groupListAccesses, lastActivityCreatedAt }: ListStatistics) => ({
        entries: String(entriesTotal),
        members: AccessService.getSummaryForAccessCounts({ users: userListAccesses, groups: groupListAccesses }),
        activity: lastActivityCreatedAt ? $filter<(timestamp: string) => string>('dateLocaleHumanized')(lastActivityCreatedAt) : '',
      });
      const allFacts = (text: string) => ({ entries: text, members: text, activity: text });

      return ({ list, workspace: givenWorkspace }) => {
        const resolve = {
          workspace: async () => givenWorkspace ?? liveCache.getWorkspace({ id: list.workspaceId }, { loadIfNotInCache: false }),
        };
        return TavrinUiDialogService.createDialog({
          title: list.name,
          templateUrl: '/lazy-modules/tavrin.dialogs/list-context-menu-dialog',
          resolve,
          controller: inject(['$dialog', '$scope', local(resolve, 'workspace')], ($dialog, $scope, workspace) => {
            const facts$ = ObservableValue(allFacts($translate.instant('PROFILE.OFFLINE.SIZE_STRING.LOADING')));
            void TavrinStore.list({ id: list.id })
              .loadStatistics()
              .then(describe, () => allFacts(''))
              .then(facts$.setValue);
            const closeAfter = (action: angular.IPromise<unknown>) => ignoreCancel(action.then(() => $dialog.cancel()));

            expose($scope, {
              list,
              facts$,
              entriesTitle: upperFirst(utils.getListEntryNameForList({ list, plural: true })),
              canBeCloned: appConfig.get('canListBeCloned')({ list }),
              canBeDeprecated: appConfig.get('canListBeDeprecated')({ list }),
              getAccessDialog: () => makeDialog('tavrin.dialogs', 'ListAccessDialog')({ list, workspace }),
              getCloneDialog: () => makeDialog('tavrin.dialogs', 'CloneListDialog')({ list }),
              deprecateList: () => closeAfter(ListActionsService.deprecateList(list)),
              deleteList: () => closeAfter(ListActionsService.deleteList(list)),
            });
          }),
        });
      };
    },
  ),
);
