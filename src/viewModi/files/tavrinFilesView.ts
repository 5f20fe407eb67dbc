import { debounce } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';
import type { SelectDialogParams } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import type { FilesGroupOption, FilesOrderOption } from '../genericFilesView/contracts';

const DEFAULT_TILE_SIZE = 150;
const SAVE_DELAY_MS = 500;

type Direction = FilesOrderOption['direction'];

interface FilesViewSettings {
  filesPreviewSize?: number;
  filesGroupBy?: string | null;
  /** Only the first counts. */
  filesOrderBy?: { key: string; direction: Direction }[];
}

/** All files of a list, with the tools to search, group, sort, resize and upload them. */
lazyModule('tavrin.viewModi.files').component('tavrinFilesView', {
  templateUrl: '/lazy-modules/tavrin.viewModi.files/files-view',
  controller: inject(
    ['$attrs', '$injector', '$q', '$scope', '$translate', 'TavrinStore', 'tavgularComponentBindings'],
    ($attrs, $injector, $q, $scope, $translate, TavrinStore, tavgularComponentBindings) => {
      const { list, view } = tavgularComponentBindings<{ list: List; view: ViewModel }>($scope, $attrs, { list: '*', view: '*' });
      $injector.get('CollectionService').setCollectionLoadingTo(false);

      const option = (key: string, label: string, iconClassNames: string): FilesGroupOption => ({
        key,
        column: key,
        name: $translate.instant(label),
        iconClassNames,
      });
      const uploadDate = option('created_at', 'UPLOAD_DATE', 'tvi tvi-created');
      const groupOptions = [
        option('userDisplayName', 'OWNER', 'tvi tvi-members-o'),
        option('type', 'ELEMENT_SETTINGS.TYPE', 'tvi tvi-files'),
        uploadDate,
      ];
      const orderOptions: FilesOrderOption[] = [
        { ...uploadDate, direction: 'desc' },
        { ...option('fileName', 'NAME', 'tvi tvi-text'), direction: 'asc' },
        { ...option('size', 'PROFILE.OFFLINE.SIZE', 'fa fa-file-archive-o'), direction: 'asc' },
      ];
      const directionOptions = [
        option('asc', 'TABLE_VIEW.SORT_DIRECTIONS.ASC', 'fa fa-sort-amount-asc'),
        option('desc', 'TABLE_VIEW.SORT_DIRECTIONS.DESC', 'fa fa-sort-amount-desc'),
      ];

      const settings$ = ObservableValue<FilesViewSettings>(view.getSettings());
      const distinct = { distinctUntilChanged: true };
      const groupBy$ = computed(
        $scope,
        [settings$],
        ({ filesGroupBy }) => groupOptions.find(({ key }) => key === filesGroupBy) ?? null,
        distinct,
      );
      const orderBy$ = computed(
        $scope,
        [settings$],
        ({ filesOrderBy }) => {
          const stored = filesOrderBy?.[0];
          const found = orderOptions.find(({ key }) => key === stored?.key);
          return found && stored ? { ...found, direction: stored.direction } : orderOptions[0];
        },
        distinct,
      );
      const direction$ = computed($scope, [orderBy$], ({ direction }) => directionOptions[direction === 'desc' ? 1 : 0]);

      function save(settings: FilesViewSettings) {
        view.extendSettings(settings);
        void view.save();
      }
      const fileWidth$ = ObservableValue(settings$.getValue().filesPreviewSize ?? DEFAULT_TILE_SIZE);
      const saveWidth = debounce(() => save({ filesPreviewSize: fileWidth$.getValue() }), SAVE_DELAY_MS);
      onScopeEnd(
        $scope,
        view.onChange(() => settings$.setValue(view.getSettings())),
        fileWidth$.onChange(saveWidth),
        saveWidth.flush,
      );

      async function uploadFiles(files: readonly File[]) {
        const uploads = files.map((file) =>
          TavrinStore.dispatch(TavrinStore.listFiles({ listId: list.id }).upload({ uuid: $injector.get('utils').createUUID(), file })),
        );
        // The store reports each failed upload.
        const results = await $injector.get('ToastService').createSpinner($q.when(Promise.allSettled(uploads)), {
          title: $translate.instant('FILES.UPLOAD.UPLOADING_FILES'),
          onClick() {},
        });
        if (results.some(({ status }) => status === 'fulfilled')) $scope.$broadcast('tavrin-files-view:reload-files');
      }

      function makeSelectDialog(parameters: SelectDialogParams<FilesGroupOption>) {
        return $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog')({
          key: 'key',
          displayKey: 'name',
          getIconClassNamesForOption: ({ iconClassNames }: FilesGroupOption) => iconClassNames,
          ...parameters,
        });
      }

      expose($scope, {
        lists$: ObservableValue([list]),
        defaultFileDimensions: { width: DEFAULT_TILE_SIZE, height: DEFAULT_TILE_SIZE },
        searchQuery$: ObservableValue<string | null>(null),
        fileWidth$,
        groupBy$,
        orderBy$,
        direction$,
        uploadFiles,
        getGroupDialog: () =>
          makeSelectDialog({
            options: groupOptions,
            initialOption: groupBy$.getValue(),
            titleTranslateId: 'FILES_VIEW.GROUP',
            nullable: true,
            nullOptionTitle: $translate.instant('FILES_VIEW.NO_GROUPS'),
          }),
        getOrderDialog: () =>
          makeSelectDialog({ options: orderOptions, initialOption: orderBy$.getValue(), titleTranslateId: 'FILES_VIEW.SORT' }),
        getDirectionDialog: () =>
          makeSelectDialog({ options: directionOptions, initialOption: direction$.getValue(), titleTranslateId: 'FILES_VIEW.SORT' }),
        onGroupByOptionSelected(chosen: FilesGroupOption | null) {
          if (!chosen || chosen.key !== groupBy$.getValue()?.key) save({ filesGroupBy: chosen?.key ?? null });
        },
        onOrderByOptionSelected: ({ key, direction }: FilesOrderOption) => save({ filesOrderBy: [{ key, direction }] }),
        onOrderDirectionSelected: (direction: Direction) => save({ filesOrderBy: [{ key: orderBy$.getValue().key, direction }] }),
      });
    },
  ),
});
