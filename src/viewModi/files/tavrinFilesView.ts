/*
 * Sets up the scope of a files view for a single list, which is passed on as an observable array
 * of one. Uploads go through `uploadIntoList`, and a broadcast then tells the scopes below to load
 * the files again.
 */
import { followRight } from '../../binding/followRight';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';
import type { ViewModel } from '../../workspaces/contracts';
import { uploadIntoList } from '../genericFilesView/filesTools';

/** Shows all files of a list. */
lazyModule('tavrin.viewModi.files').component('tavrinFilesView', {
  templateUrl: '/lazy-modules/tavrin.viewModi.files/files-view',
  controller: inject(
    ['$attrs', '$injector', '$scope', 'tavgularComponentBindings'],
    ($attrs, $injector, $scope, tavgularComponentBindings) => {
      const { list, view } = tavgularComponentBindings<{ list: List; view: ViewModel }>($scope, $attrs, { list: '*', view: '*' });
      // This controller loads no entries itself, so it ends the loading state at once.
      $injector.get('CollectionService').setCollectionLoadingTo(false);
      expose($scope, {
        view,
        lists$: ObservableValue([list]),
        mayUpload$: followRight($scope, $injector.get('TavrinStore'), list, 'createListFiles'),
        async uploadFiles(files: readonly File[]) {
          const results = await uploadIntoList($injector, list.id, files);
          // One stored file is enough to reload, so a partly failed upload still shows what has
          // arrived. If all fail, nothing has changed and the broadcast is left out.
          if (results.some(({ status }) => status === 'fulfilled')) $scope.$broadcast('tavrin-files-view:reload-files');
        },
      });
    },
  ),
});
