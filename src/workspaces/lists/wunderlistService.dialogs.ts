/*
 * Checks the parameters of two kinds of import, hands them to ListModelService and treats both
 * outcomes alike: a success starts a sync of the workspaces with their lists, a failure is passed
 * through errorOf and stays a rejection.
 */
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { errorOf } from '../../shared/utils/errorOf';
import { validateParameters } from '../../shared/utils/validateParameters';

lazyModule('tavrin.dialogs').factory(
  'WunderlistService',
  inject(['$q', 'ListModelService', 'TavrinStore'], ($q, ListModelService, TavrinStore) => {
    /** The page receives the new records through the data store. */
    const finish = <Created>(created: angular.IPromise<Created>) =>
      created.then(
        (result) => {
          // Not awaited, so the caller gets the result of the import without waiting for the sync,
          // and the outcome of the sync does not change that result.
          void TavrinStore.syncWorkspacesWithLists();
          return result;
        },
        (response) => $q.reject(errorOf(response)),
      );

    return {
      importLists(parameters) {
        const { workspaceAllId, wunderlistData } = validateParameters(parameters, {
          workspaceAllId: { type: ['number', 'string'] },
          wunderlistData: { type: 'array' },
        });
        return finish(ListModelService.importWunderlistLists(workspaceAllId, { wunderlistData }));
      },

      importFolders(parameters) {
        const { wunderlistData } = validateParameters(parameters, { wunderlistData: { type: 'array' } });
        return finish(ListModelService.importWunderlistFolders({ wunderlistData }));
      },
    };
  }),
);
