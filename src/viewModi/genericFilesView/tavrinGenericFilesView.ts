/*
 * Loads the files of the given lists page by page and arranges them in rows, of which the visible
 * part and a margin are turned into tiles. Lists, group, order and search text decide what paged
 * requests. Its files$ then pass through tiles$ and grouping$ into rows$, and the scroller derives
 * from the rows which of them to render. Scrolling closes the circle: the last rendered row
 * determines how many files are needed, and loadUpTo fetches more if they are missing. Uploads,
 * removals and other announced changes start again from the first page.
 */
import { debounce } from 'lodash-es';
import moment from 'moment';
import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { makeLoadFailure } from '../../binding/failedLoad';
import { startAttempt } from '../../binding/failureToast';
import { findOwner } from '../../binding/fileOwner';
import { isCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FileRecord, List } from '../../shared/records';
import type { FilesGroupOption, FilesOrderOption } from './contracts';
import { buildRows, type Dimensions, estimateRowCount, type Grouping, layOutTiles, toOrderTerms } from './layout';
import { makePagedFiles } from './pagedFiles';

const SEARCH_DELAY_MS = 200;
/**
 * The same for all tile sizes, so resizing the tiles doesn't change the image URLs.
 */
const THUMBNAIL_WIDTH = 120;
/**
 * Translation ids by the part of the MIME type before the slash.
 */
const typeTitles: Record<string, string> = { image: 'IMAGES', audio: 'AUDIO', video: 'VIDEOS' };

interface Bindings {
  defaultFileDimensions: Dimensions;
  fileWidth$: Observable<number | null | undefined>;
  /** Null or undefined while the lists are loading. */
  lists$: Observable<readonly Pick<List, 'id' | 'name'>[] | null | undefined>;
  groupBy$: Observable<FilesGroupOption | null>;
  orderBy$: Observable<FilesOrderOption>;
  searchQuery$: Observable<string | null>;
}

/** Shows the files of some lists as a virtually scrolled grid of tiles. Broadcast "tavrin-files-view:reload-files" after adding files. */
lazyModule('tavrin.viewModi.genericFilesView').component('tavrinGenericFilesView', {
  templateUrl: '/lazy-modules/tavrin.viewModi.genericFilesView/tavrin-generic-files-view',
  controller: inject(
    ['$attrs', '$element', '$injector', '$rootScope', '$scope', '$translate', 'TavrinFileService', 'TavrinStore'],
    ($attrs, $element, $injector, $rootScope, $scope, $translate, TavrinFileService, TavrinStore) => {
      const { defaultFileDimensions, fileWidth$, lists$, groupBy$, orderBy$, searchQuery$ } = $injector.get(
        'tavgularComponentBindings',
      )<Bindings>($scope, $attrs, {
        defaultFileDimensions: '*',
        fileWidth$: '<',
        lists$: '<',
        groupBy$: '<',
        orderBy$: '<',
        searchQuery$: '<',
      });
      const { getFormat } = $injector.get('DateControlService');
      const [dayFormat, timeFormat] = [getFormat('date'), getFormat('full')];

      /* --------------------------------------------------------------------- loading */

      const failure = makeLoadFailure($scope, $injector, reload);
      const paged = makePagedFiles({
        async load(page) {
          failure.clear();
          const listIds = lists$.getValue()?.map(({ id }) => id) ?? [];
          // Without lists there is nothing to ask the server. The empty result still ends in the
          // state "loaded", so the view counts as empty and not as loading.
          if (listIds.length === 0) return { files: [], total: 0 };
          // Read when the request starts, so a reload that had to wait for a running request uses
          // the latest group, order and search text.
          const [searchQuery, orderBy] = [searchQuery$.getValue(), toOrderTerms(groupBy$.getValue(), orderBy$.getValue())];
          return await TavrinStore.globalFiles().load({ ...page, listIds, orderBy, ...(searchQuery ? { searchQuery } : {}) });
        },
        onFailure(error) {
          console.warn('The files could not be loaded.', error);
          failure.show({ message: $translate.instant('FILES_VIEW.LOAD_FAILED') });
        },
      });
      const { files$, total$, state$ } = paged;
      // A function declaration, because makeLoadFailure above takes it before paged exists. While
      // the lists are null or undefined nothing is requested, and the state stays "loading" at
      // first.
      function reload() {
        if (lists$.getValue()) paged.reload();
      }
      // One upload or removal can be announced several times.
      const reloadSoon = debounce(() => inDigest($scope, reload), SEARCH_DELAY_MS);
      // Lists, group and order reload immediately, while typing waits for a pause of 200 ms. The
      // listener on $rootScope would outlive this component if it weren't removed here, and
      // cancelling drops a reload that is still pending.
      onScopeEnd(
        $scope,
        ObservableValue.stream([lists$, groupBy$, orderBy$], reload),
        searchQuery$.onChange(reloadSoon),
        $rootScope.$on('tavrin-files-might-be-outdated', (_event, { listId }) => {
          if (lists$.getValue()?.some(({ id }) => id === listId)) reloadSoon();
        }),
        reloadSoon.cancel,
      );
      // AngularJS removes listeners on the component's own scope together with the scope, so this
      // one needs no cleanup.
      $scope.$on('tavrin-files-view:reload-files', reloadSoon);

      // Uploads that an earlier page has started. This page reloads when they are done, because the earlier page no longer can.
      let leftUploads = TavrinStore.getQueue().filter(({ action }) => action === 'UPLOAD_LIST_FILE');
      onScopeEnd(
        $scope,
        TavrinStore.onQueueChange((queue) => {
          const remaining = leftUploads.filter(({ uuid }) => queue.some((waiting) => waiting.uuid === uuid));
          // The remembered uploads can only become fewer, as new ones are never added. If 3 were
          // left and the queue still holds 2 of them, one has ended and the files are reloaded.
          // With none left, 0 < 0 never triggers a reload.
          const hasEnded = remaining.length < leftUploads.length;
          leftUploads = remaining;
          if (hasEnded) reloadSoon();
        }),
      );

      /* ------------------------------------------------------------------------ rows */

      const { workspaces$ } = $injector.get('WorkspacesAndListsLiveCache');
      const grouping$ = computed($scope, [groupBy$, workspaces$], (groupBy, workspaces): Grouping | null => {
        if (!groupBy) return null;
        const { column } = groupBy;
        const other = $translate.instant('OTHER');
        const listsById = new Map(workspaces?.flatMap(({ lists }) => lists).map((list) => [list.id, list]));
        return {
          keyOf(file) {
            // The key is the formatted day, so files uploaded at different times of one day share
            // a group. Text keys aren't sorted by buildRows, so the days keep the order in which
            // the files arrive.
            if (column === 'created_at') return moment(file.created_at).format(dayFormat);
            // "image/png" becomes "image" and gets the title for images. "application/pdf" has no
            // entry, so it joins all other types in a single group.
            if (column === 'type') return $translate.instant(typeTitles[file.mimetype?.replace(/\/[^/]*$/, '')] ?? 'OTHER');
            // A file in a list belongs to the workspace of that list, and a file without one names
            // its workspace itself. If the list is unknown, for example before the workspaces are
            // there, the key is null and the group comes after those with ids.
            if (column === 'workspaceId') return (file.listId ? listsById.get(file.listId) : file)?.workspaceId ?? null;
            // Missing and empty values both become null, so they form one group instead of several
            // with the same meaning.
            return (file[column as keyof FileRecord] as string | number | null) || null;
          },
          titleOf(key) {
            if (column === 'workspaceId') return workspaces?.find(({ id }) => id === key)?.name ?? other;
            if (column === 'listId') return listsById.get(Number(key))?.name ?? other;
            return String(key ?? other);
          },
        };
      });

      // Both stay 0 until the container has been measured. The inner width is then negative, and
      // layOutTiles answers with zero columns.
      const [width$, height$] = [ObservableValue(0), ObservableValue(0)];
      const rowInset = $injector.get('tavrinIsOnMobilePhone') ? 15 : 30;
      // A container of 1000 px leaves 940 px between the insets of 30 px, which is enough for 6
      // tiles of 150 px.
      const tiles$ = computed($scope, [fileWidth$, width$], (chosen, width) =>
        layOutTiles(defaultFileDimensions, chosen, width - 2 * rowInset),
      );
      // The sources must stay in the order of the parameters of buildRows.
      const rows$ = computed($scope, [files$, tiles$, grouping$], buildRows);
      // Loaded rows report their own heights, because title rows differ from rows of tiles. The
      // row count also includes files that aren't loaded yet, so the user can scroll towards them.
      // The column width is at least 1, even while the tiles have no width.
      const scroller = $injector.get('VirtualScrollerLogic')({
        viewportWidth$: width$,
        viewportHeight$: height$,
        rowHeight$: computed($scope, [tiles$], ({ height }) => height),
        rowHeights$: computed($scope, [rows$], (rows) => rows.map(({ height }) => height)),
        columnWidth$: computed($scope, [tiles$], ({ width }) => Math.max(1, width)),
        columnCount$: computed($scope, [tiles$], ({ columnCount }) => columnCount),
        rowCount$: computed($scope, [rows$, total$], (rows, total) => estimateRowCount(rows, total, tiles$.getValue().columnCount)),
        // Browsers scroll before the script runs, and Tab needs a next tile to move to.
        preRenderRows: 1,
      });
      const { firstRenderedRowIndex$, lastRenderedRowIndex$ } = scroller;
      function onScroll({ target }: Event) {
        scroller.scrollTop$.setValue((target as Element).scrollTop);
        // The listener is native, so AngularJS wouldn't notice the new position without this.
        $scope.$evalAsync();
      }
      // Scroll events don't bubble. Capturing lets the component's element receive them from the
      // scrolling element inside it.
      $element[0].addEventListener('scroll', onScroll, { capture: true, passive: true });
      // If row 4 is the last rendered one and there are 6 columns, 30 files are needed. The state
      // is a source too, because loadUpTo ignores calls during a request, and the need has to be
      // checked again when it ends.
      onScopeEnd(
        $scope,
        ObservableValue.onChange([lastRenderedRowIndex$, state$], (last) => paged.loadUpTo((last + 1) * tiles$.getValue().columnCount)),
        () => scroller.destroy(),
      );

      /* --------------------------------------------------------------------- preview */

      async function openFilePreview(file: FileRecord) {
        const tellFailure = startAttempt($injector, { textId: 'FILES_VIEW.PREVIEW_FAILED' });
        try {
          const reason = await TavrinFileService.openPreview({ file, files: files$.getValue(), ...(await findOwner($injector, file)) });
          // The user can switch to other files in the preview, so the deleted file may be a different one.
          if (reason === 'file-deleted') reloadSoon();
        } catch (error) {
          // Closing or cancelling counts as an answer of the user, so no failure is shown.
          if (isCancel(error)) return;
          console.warn('The preview could not be opened.', error);
          tellFailure();
        }
      }

      const filesize = $injector.get('$filter')<(bytes: number) => string>('filesize');
      const highlight = $injector.get('highlightMultipleFilter');
      // Runs when the rendered rows are computed, and reads the search text and the lists at that
      // moment. They aren't sources of renderedRows$, so a new search text is highlighted once the
      // rows are computed again.
      function toTile(file: FileRecord) {
        const { isMinimal, height } = tiles$.getValue();
        const { fileName, userDisplayName, listId } = file;
        const query = searchQuery$.getValue();
        const size = file.size === null ? '' : filesize(file.size);
        const listName = lists$.getValue()?.find(({ id }) => id === listId)?.name;
        // Shorten long names before their extension, unless the search text contains a dot and may match there.
        const cut = (!query?.includes('.') && /\.\w{1,5}$/.exec(fileName)?.index) || fileName.length;
        const isImage = !isMinimal && TavrinFileService.canBeShownAsImage(file);
        // "report.final.pdf" is cut at 12, into "report.final" and ".pdf". For ".env" the match is
        // at 0, which counts as no match, so the whole name stays in the stem. Minimal tiles have
        // no room for the name, so it moves into the description.
        return {
          file,
          size,
          stem: highlight(fileName.slice(0, cut), query),
          extension: highlight(fileName.slice(cut), query),
          uploader: height > 200 && userDisplayName,
          imageUrl: isImage && TavrinFileService.imageUrl({ fileId: file.shortId, listId, width: THUMBNAIL_WIDTH }),
          iconClassNames: TavrinFileService.getIconForFile(file),
          description: [isMinimal && fileName, size, userDisplayName, listName, moment(file.created_at).format(timeFormat)]
            .filter(Boolean)
            .join(' · '),
        };
      }

      // The view counts as empty only after a successful load, not while loading or after a
      // failure. The first row index is limited to 0, because slice would count a negative one
      // from the end, and the last index is inclusive, hence the + 1.
      expose($scope, {
        width$,
        height$,
        tiles$,
        groupBy$,
        state$,
        canvasHeight$: scroller.canvasHeight$,
        canvasOffsetTop$: scroller.canvasOffsetTop$,
        isEmpty$: computed($scope, [state$, files$], (state, { length }) => state === 'loaded' && length === 0),
        renderedRows$: computed($scope, [rows$, firstRenderedRowIndex$, lastRenderedRowIndex$], (rows, first, last) =>
          rows.slice(Math.max(0, first), last + 1).map((row) => ({ ...row, tiles: row.files.map(toTile) })),
        ),
        openFilePreview,
      });
    },
  ),
});
