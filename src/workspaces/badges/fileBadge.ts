import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { followToday } from '../../binding/dates/today';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { FileRecord } from '../../shared/records';

/** Shows a file that a text links to. */
module('kelbro.list').component('tavrinFileBadge', {
  templateUrl: '/templates/lists/tavrin-file-badge',
  controller: inject(
    ['$attrs', '$scope', 'tavgularComponentBindings', 'TavrinFileService'],
    ($attrs, $scope, tavgularComponentBindings, TavrinFileService) => {
      const { file$ } = tavgularComponentBindings<{ file$: ReadOnlyObservableValue<FileRecord> }>($scope, $attrs, { file$: '$' });
      expose($scope, {
        file$,
        icon$: computed($scope, [file$], (file) => file && TavrinFileService.getIconForFile(file)),
        info$: computed($scope, [file$, followToday($scope)], (file) => (file ? TavrinFileService.getFileInfoString(file) : '')),
        openPreview: () => TavrinFileService.openPreview({ file: file$.getValue() }),
      });
    },
  ),
});
