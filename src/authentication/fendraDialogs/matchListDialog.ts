/*
 * Registers a dialog that connects an existing list to the 'fendra' app, and the service that does
 * the connecting. Confirming the dialog passes its list to integrateList, which adds a plain list
 * tag and, for a task list of the owning app, the tags that keep it a task list. The dialog
 * resolves only after those tags have been added.
 */
import { startAttempt } from '../../binding/failureToast';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { TavrinControlsShared } from '../../shared/constants';
import type { List } from '../../shared/records';
import { isTaskList } from '../../shared/utils/entries/taskLists';
import { getTaskData } from '../../shared/utils/entries/tasks';
import { makeTaskTags } from './taskTags';

const makeController = (list: List, app: string) =>
  inject(
    ['$dialog', '$injector', '$scope', '$translate', 'FendraListIntegrationService'],
    ($dialog, $injector, $scope, $translate, { integrateList }) => {
      $dialog.setCloseHandler(async ({ reasonToClose, isCancel, resolve, reject }) => {
        // A click outside settles nothing: the caller's promise is neither resolved nor rejected.
        if (reasonToClose === $dialog.reasonsToClose.clickOutside) return;
        if (isCancel) return reject();
        const tellFailure = startAttempt($injector, { textId: 'MATCH_LIST_DIALOG.FAILED' });
        try {
          await integrateList(list);
          resolve();
        } catch (error) {
          // After a failure the promise stays unsettled too, so a later confirmation can run
          // integrateList again.
          tellFailure(error);
        }
      });
      expose($scope, { text: $translate.instant('MATCH_LIST_DIALOG.TEXT', { list: list.name, app }) });
    },
  );

lazyModule('tavrin.fendra.dialogs')
  .factory(
    'FendraListIntegrationService',
    inject(['TavrinStore'], (TavrinStore) => {
      /** Finds the tags with which a task list of another edition stays a task list in this one. */
      async function findTaskTags(list: List) {
        // The owner's app type decides how the list is read. Without an owner tag there is nothing
        // to interpret, and only the plain list tag is added.
        const appType = list.resourceTags?.find(({ isOwner }) => isOwner)?.appType;
        if (!appType || !isTaskList({ list, appType })) return [];
        const listElements = await TavrinStore.elements({ listId: list.id }).load();
        const task = getTaskData({ list, listElements, elementcategories: Object.values(TavrinStore.getEcMap()), appType });
        // Both categories are required, because makeTaskTags reads the id of each.
        if (task?.todo && task.done) return makeTaskTags(list.id, task.listElement.id, task.todo, task.done);
        console.warn(`List ${list.id} is a task list in app ${appType} but no task data was found.`);
        return [];
      }
      return {
        async integrateList(list) {
          const listTag = { resourceType: TavrinControlsShared.resourceTypes.LIST, tag: 'list', listId: list.id };
          // The task tags are found first, so if loading the elements fails, no tag is added at
          // all. The single call carries one tag for a plain list and five for a task list.
          return TavrinStore.addResourceTags([listTag, ...(await findTaskTags(list))]);
        },
      };
    }),
  )
  .factory(
    'FendraMatchListDialog',
    inject(['$translate', 'SharedAppLogic', 'TavrinUiDialogService'], ($translate, SharedAppLogic, { createDialog }) => ({ list }) => {
      const app = SharedAppLogic.getAppName('fendra');
      return createDialog({
        title: $translate.instant('VELMORA.CONNECT_RESOURCE', { app }),
        isForm: true,
        templateUrl: '/lazy-modules/tavrin.fendra.dialogs/match-list-dialog',
        controller: makeController(list, app),
      });
    }),
  );
