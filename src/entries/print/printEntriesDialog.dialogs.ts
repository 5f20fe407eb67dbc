import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { describeError } from '../../shared/utils/errorOf';
import { unescapeHtml } from '../../shared/utils/html';

/** Renders entries in a hidden frame, and prints that frame. */
lazyModule('tavrin.dialogs').factory(
  'PrintEntriesDialog',
  inject(
    ['$translate', 'AuthenticationService', 'TavrinUiDialogService', 'ToastService', 'exportListEntryToHtml', 'tavrinLazyLoad'],
    ($translate, AuthenticationService, TavrinUiDialogService, ToastService, exportListEntryToHtml, tavrinLazyLoad) =>
      ({ list, listEntries }) =>
        TavrinUiDialogService.createDialog({
          listId: list.id,
          title: $translate.instant('LIST_SETTINGS_DIALOG.ACTIONS.PRINT'),
          isForm: false,
          dialogClassNames: ['tavrin-ui-dialog--small'],
          templateUrl: '/lazy-modules/tavrin.dialogs/tavrin-print-entries-dialog',
          controller: inject(['$scope'], ($scope) => {
            const title = listEntries.length === 1 ? unescapeHtml(listEntries[0].displayString ?? '') : list.name;
            const includeComments$ = ObservableValue(!AuthenticationService.isGuest());
            const generatingExportHTML$ = ObservableValue(false);
            const generatedExportHTML$ = ObservableValue(false);
            const exportIframe$ = ObservableValue<ArrayLike<HTMLIFrameElement> | null>(null);

            async function render(html: string) {
              const doc = exportIframe$.getValue()?.[0].contentDocument;
              if (!doc) return;
              doc.title = title;
              doc.body.innerHTML = html;
              // an image that cannot be loaded is printed as missing
              const images = Promise.allSettled([...doc.images].map((image) => image.decode()));
              await Promise.all([tavrinLazyLoad.loadIntoDocument({ doc, modules: ['tavrin.listEntry.export'] }), images]);
            }

            expose($scope, {
              list,
              currentUser$: AuthenticationService.currentUser$,
              includeComments$,
              generatingExportHTML$,
              generatedExportHTML$,
              exportIframe$,
              async generateExportHTML() {
                if (generatingExportHTML$.getValue()) return;
                generatingExportHTML$.setValue(true);
                try {
                  const options = { includeComments: includeComments$.getValue() };
                  const pieces = await Promise.all(listEntries.map((listEntry) => exportListEntryToHtml({ list, listEntry, options })));
                  await render(pieces.join(''));
                  generatedExportHTML$.setValue(true);
                } catch (error) {
                  console.error(error);
                  ToastService.create({
                    type: 'error',
                    message: describeError(error) ?? $translate.instant('LIST_SETTINGS_DIALOG.ACTIONS.PRINT_FAILED'),
                    showOkayButton: true,
                    timeout: 5000,
                  });
                } finally {
                  generatingExportHTML$.setValue(false);
                  $scope.$applyAsync();
                }
              },
              printExportedHTML() {
                // browsers name the saved file after the page, not the frame
                const pageTitle = document.title;
                document.title = title;
                exportIframe$.getValue()?.[0].contentWindow?.print();
                document.title = pageTitle;
              },
            });
          }),
        }),
  ),
);
