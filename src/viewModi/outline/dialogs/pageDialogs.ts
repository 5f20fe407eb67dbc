/*
 * Registers the dialogs for tasks, comments and favorites in the lazy module. Each factory returns
 * a function that opens a dialog, whose controller exposes data and actions to a template. The
 * tasks and favorites are computed from observables within the dialog's scope, so they stay
 * current while it is open.
 */
import { sortBy, uniq } from 'lodash-es';
import { computed, expose } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import { CODES, type ListEntry } from '../../../shared/records';

type Parameters = { entry?: ListEntry | null };

lazyModule('tavrin.quillory.dialogs')
  .factory(
    'QuilloryTasksDialog',
    inject(
      ['$translate', 'QuilloryEntriesService', 'QuilloryPageService', 'TavrinUiDialogService'],
      ($translate, entries, { openTask }, TavrinUiDialogService) =>
        ({ entry }: Parameters) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('TASKS'),
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.quillory.dialogs/tasks-dialog',
            controller: inject(['$scope'], ($scope) => {
              const { taskList$, taskData$, taskListEntriesByUuid$, connectedListEntries$ } = entries;
              // The connected entries are a source although the callback doesn't take them as a
              // parameter: the descendants and task uuids read below depend on them, and the list
              // would go stale without it.
              const tasks$ = computed($scope, [taskListEntriesByUuid$, connectedListEntries$], (tasks) => {
                // Covers the entry itself as well as everything below it. Without an entry,
                // `blocks` is falsy and all tasks of the task list are shown.
                const blocks = entry && entries.findAll([entry.uuid, ...entries.getDescendentUuids(entry)]);
                // Several blocks can refer to the same task, hence `uniq`. A uuid without a loaded
                // task is dropped: from t1, t2, t1 with t2 unknown, only t1 remains.
                const found = blocks
                  ? uniq(blocks.flatMap(entries.getTaskUuids)).flatMap((uuid) => tasks.get(uuid) ?? [])
                  : [...tasks.values()];
                // False sorts before true, so open tasks come first. The sort is stable and keeps
                // the former order within both groups.
                return sortBy(found, entries.isTaskDone);
              });
              // `getTaskTitle` is handed over detached from its service, like `getTaskUuids` and
              // `isTaskDone` above, so none of them may rely on `this`.
              expose($scope, { tasks$, taskList$, taskData$, openTask, getTaskTitle: entries.getTaskTitle });
            }),
          }),
    ),
  )
  .factory(
    'QuilloryCommentsDialog',
    inject(
      ['$translate', 'QuilloryCurrentNotebookService', 'TavrinUiDialogService'],
      ($translate, { list$ }, TavrinUiDialogService) =>
        ({ entry }: { entry: ListEntry }) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('ACTIVITIES.COMMENTS'),
            isForm: false,
            dialogClassNames: ['tavrin-outline-comments'],
            templateUrl: '/lazy-modules/tavrin.quillory.dialogs/comments-dialog',
            controller: inject(['$scope'], ($scope) => void expose($scope, { list$, entry, onlyComments: CODES.activityFilters.COMMENTS })),
          }),
    ),
  )
  .factory(
    'QuilloryFavoritesDialog',
    inject(
      [
        '$translate',
        'OutlineRenderService',
        'QuilloryEntriesService',
        'QuilloryPageService',
        'TavrinUiDialogService',
        'TavrinUserTagsService',
      ],
      ($translate, { getName }, entries, { openPage }, TavrinUiDialogService, tags) =>
        ({ entry }: Parameters) =>
          TavrinUiDialogService.createDialog({
            title: $translate.instant('OUTLINE.FAVORITES.TITLE'),
            isForm: false,
            templateUrl: '/lazy-modules/tavrin.quillory.dialogs/favorites-dialog',
            controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
              // An entry counts as a favorite if it has at least one tag. The tag assignments are
              // listed as a source just to recompute when a tag is added or removed. Filtering
              // keeps the outline order, and blocks can appear as well as pages.
              expose($scope, {
                entry,
                getName,
                favorites$: computed($scope, [entries.connectedListEntries$, tags.tagAssignments$], (connected) =>
                  connected.filter((candidate) => tags.getTagsForListEntry(candidate).length > 0),
                ),
                // Closes the dialog before navigating, so that it doesn't remain on top of the
                // opened page. It cancels rather than submits because there is no result to hand
                // back.
                open(favorite: ListEntry) {
                  $dialog.cancel();
                  openPage(favorite);
                },
              });
            }),
          }),
    ),
  );
