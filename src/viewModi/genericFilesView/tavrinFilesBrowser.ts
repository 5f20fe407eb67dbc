/*
 * Turns the stored settings of a view into the current group, order and direction, and turns
 * choices in the dialogs back into settings. The handlers don't set these values directly: they
 * save to the view, settings$ follows the view, and the computed values follow settings$. The tile
 * width differs, because it is read from the settings once, then kept in fileWidth$ and saved
 * after a delay. The search text isn't saved. The values exposed to the template carry the names
 * of the bindings that tavrinGenericFilesView expects.
 */
import { debounce } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, followChanges, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { List } from '../../shared/records';
import type { SelectDialogParams } from '../../ui/contracts';
import type { ViewModel } from '../../workspaces/contracts';
import type { FilesGroupOption, FilesOrderOption } from './contracts';
import { makeFilesOption } from './filesTools';

const DEFAULT_TILE_SIZE = 150;
const SAVE_DELAY_MS = 500;

type Direction = FilesOrderOption['direction'];

interface FilesViewSettings {
  filesPreviewSize?: number;
  filesGroupBy?: string | null;
  /** Only the first item is used. */
  filesOrderBy?: { key: string; direction: Direction }[];
}

interface Bindings {
  view: ViewModel;
  lists$: ReadOnlyObservableValue<List[]>;
  /** Additional options, shown before the default ones. */
  moreGroupOptions?: FilesGroupOption[];
  /** True if selecting the current order again reverses it. */
  reversesOrder: boolean;
  mayUpload$: ReadOnlyObservableValue<boolean | undefined>;
  /**
   * An expression binding, so the template of the parent receives the chosen files under the name
   * "files".
   */
  onUpload(locals: { files: readonly File[] }): unknown;
}

/** Shows the files of some lists, with tools to search, group, sort, resize and upload them. Stores the selected options in the view. */
lazyModule('tavrin.viewModi.genericFilesView').component('tavrinFilesBrowser', {
  templateUrl: '/lazy-modules/tavrin.viewModi.genericFilesView/files-browser',
  controller: inject(
    ['$attrs', '$injector', '$scope', '$translate', 'tavgularComponentBindings'],
    ($attrs, $injector, $scope, $translate, tavgularComponentBindings) => {
      const {
        view,
        lists$,
        moreGroupOptions = [],
        reversesOrder,
        mayUpload$,
        onUpload,
      } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        view: '*',
        lists$: '<',
        moreGroupOptions: '?*',
        reversesOrder: '!',
        mayUpload$: '<',
        onUpload: '&',
      });

      const option = (key: string, label: string, iconClassNames: string) => makeFilesOption($injector, key, label, iconClassNames);
      const uploadDate = option('created_at', 'UPLOAD_DATE', 'tvi tvi-created');
      const groupOptions = [
        ...moreGroupOptions,
        option('userDisplayName', 'OWNER', 'tvi tvi-members-o'),
        option('type', 'ELEMENT_SETTINGS.TYPE', 'tvi tvi-files'),
        uploadDate,
      ];
      // The first option is the default order, so without a usable setting the newest uploads come
      // first.
      const orderOptions: FilesOrderOption[] = [
        { ...uploadDate, direction: 'desc' },
        { ...option('fileName', 'NAME', 'tvi tvi-text'), direction: 'asc' },
        { ...option('size', 'PROFILE.OFFLINE.SIZE', 'fa fa-file-archive-o'), direction: 'asc' },
      ];
      // direction$ picks from this array by index, so ascending must stay at 0 and descending at
      // 1.
      const directionOptions = [
        option('asc', 'TABLE_VIEW.SORT_DIRECTIONS.ASC', 'fa fa-sort-amount-asc'),
        option('desc', 'TABLE_VIEW.SORT_DIRECTIONS.DESC', 'fa fa-sort-amount-desc'),
      ];

      const settings$ = followChanges<FilesViewSettings>($scope, view, () => view.getSettings());
      // settings$ carries all settings of the view, including the tile width, so the group and the
      // order can be recomputed although neither has changed. This asks for unchanged results not
      // to be announced.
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
          // The stored direction replaces the default one of the option, so a stored size with
          // "desc" sorts descending although the option says "asc". If the stored key is unknown,
          // its direction is ignored too.
          return found && stored ? { ...found, direction: stored.direction } : orderOptions[0];
        },
        distinct,
      );
      const direction$ = computed($scope, [orderBy$], ({ direction }) => directionOptions[direction === 'desc' ? 1 : 0]);

      function save(settings: FilesViewSettings) {
        view.extendSettings<FilesViewSettings>(settings);
        void view.save();
      }
      const fileWidth$ = ObservableValue(settings$.getValue().filesPreviewSize ?? DEFAULT_TILE_SIZE);
      // Reads the width when the delay has passed, so dragging through many sizes leads to one
      // save with the last size.
      const saveWidth = debounce(() => save({ filesPreviewSize: fileWidth$.getValue() }), SAVE_DELAY_MS);
      // Flushing runs a pending save at once. Without it, a size chosen less than 500 ms before
      // leaving would be lost.
      onScopeEnd($scope, fileWidth$.onChange(saveWidth), saveWidth.flush);

      function makeSelectDialog(parameters: SelectDialogParams<FilesGroupOption>) {
        return $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog')({
          key: 'key',
          displayKey: 'name',
          getIconClassNamesForOption: ({ iconClassNames }: FilesGroupOption) => iconClassNames,
          ...parameters,
        });
      }

      expose($scope, {
        lists$,
        defaultFileDimensions: { width: DEFAULT_TILE_SIZE, height: DEFAULT_TILE_SIZE },
        searchQuery$: ObservableValue<string | null>(null),
        fileWidth$,
        groupBy$,
        orderBy$,
        direction$,
        mayUpload$,
        uploadFiles: (files: readonly File[]) => onUpload({ files }),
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
          // Choosing the active group again saves nothing. Choosing no group stores null
          // explicitly.
          if (!chosen || chosen.key !== groupBy$.getValue()?.key) save({ filesGroupBy: chosen?.key ?? null });
        },
        onOrderByOptionSelected({ key, direction }: FilesOrderOption) {
          const current = orderBy$.getValue();
          const reversed = current.direction === 'asc' ? 'desc' : 'asc';
          // If the files are sorted by size ascending, selecting size again stores "desc" when
          // reversesOrder is set. A different option is stored with the direction it brings along.
          save({ filesOrderBy: [{ key, direction: reversesOrder && key === current.key ? reversed : direction }] });
        },
        // Stores the current key as well, even if it is the default that was never saved, because
        // the setting holds key and direction together.
        onOrderDirectionSelected: (direction: Direction) => save({ filesOrderBy: [{ key: orderBy$.getValue().key, direction }] }),
      });
    },
  ),
});
