/*
 * Imports lists from a Wunderlist export file that the user selects. `selectFile` reads and parses
 * the file in the browser and fills `lists$`; from there the lists are grouped by folder and
 * offered through the shared selection. On submit the selected lists are sent, with or without
 * their completed tasks, to a workspace if one was given and otherwise as folders.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { apps } from '../../shared/editions';
import { describedError } from '../../shared/utils/errorOf';
import { getReadableFileSize } from '../../shared/utils/numbers';
import { importSettings } from '../services/settings';
import { makeSelection } from './selection';
import { type ExportedList, groupByFolder, parseExport, withoutCompletedTasks } from './wunderlistExport';

lazyModule('tavrin.dialogs').factory(
  'WunderlistImportDialog',
  inject(
    ['$translate', 'globals', 'ImportLogic', 'PitchPemmoAppDialog', 'TavrinFileService', 'WunderlistService'],
    ($translate, { appType }, logic, PitchPemmoAppDialog, TavrinFileService, WunderlistService) =>
      ({ workspace } = {}) =>
        logic.createDialog('WUNDERLIST', () => ({
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-wunderlist-import-dialog',
          resolve: { invitation: () => (appType === apps.fendra.type ? PitchPemmoAppDialog().open() : null) },
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const fileInfo$ = ObservableValue<string | null>(null);
            const isProcessing$ = ObservableValue<boolean>(false);
            const lists$ = ObservableValue<ExportedList[]>([]);
            // Translated once for each dialog. `groupByFolder` uses them for lists without a
            // folder and for the inbox.
            const names = {
              defaultFolder: $translate.instant('WUNDERLIST_IMPORT.DEFAULT_FOLDER'),
              inbox: appType === apps.pemmo.type ? $translate.instant('INBOX') : 'Inbox',
            };
            const groups$ = computed($scope, [lists$], (lists) => groupByFolder(lists, names));
            const selection = makeSelection($scope, groups$);

            async function selectFile([file]: File[]) {
              // A second file is ignored while the first is being read, so two results cannot
              // overwrite each other.
              if (isProcessing$.getValue()) return;
              fileInfo$.setValue(file ? `${file.name} (${getReadableFileSize(file.size)})` : null);
              isProcessing$.setValue(true);
              logic.clearError();
              try {
                // Without a file there are no lists, which also clears those of the file before.
                const parsed = file ? parseExport(await TavrinFileService.readFileAsText(file)) : [];
                // `parseExport` returns a string, the translation id of the problem, instead of
                // throwing. Throwing here sends it the same way as a failure to read the file.
                if (typeof parsed === 'string') throw describedError($translate.instant(parsed));
                // Ids chosen from the previous file must not carry over, since the new file may
                // use the same ids for its own lists.
                selection.ids$.setValue([]);
                lists$.setValue(parsed);
              } catch (error) {
                logic.showError(error);
              }
              // Placed after the `catch`, so it runs on success and failure alike. If it were
              // skipped, no further file could be selected.
              isProcessing$.setValue(false);
            }

            expose($scope, { fileInfo$, isProcessing$, groups$, selection, selectFile, link: importSettings.wunderlistExportUrl });

            logic.importOnSubmit($dialog, () => {
              // Uses the complete parsed lists, not the reduced ones in `groups$`, because the
              // server receives each list with all its properties.
              const selected = lists$.getValue().filter(({ id }) => selection.ids$.getValue().includes(id));
              // Submitting while a file is being read does nothing, as the lists may be about to
              // change.
              if (!selected.length || isProcessing$.getValue()) return null;
              // The filter keeps tasks whose `completed` is exactly false, so a task without that
              // property is left out too.
              const wunderlistData = selection.excludeCompletedTasks$.getValue() ? selected.map(withoutCompletedTasks) : selected;
              return workspace
                ? WunderlistService.importLists({ workspaceAllId: workspace.id, wunderlistData })
                : WunderlistService.importFolders({ wunderlistData });
            });
          }),
        })),
  ),
);
