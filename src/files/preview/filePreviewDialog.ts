/*
 * Registers the factory of a full-screen dialog that previews one file at a time. The current file
 * lives in `file$`; title, info line, list, content, permissions and buttons derive from it or
 * read it when used, so stepping to another file only has to set `file$`. Arrow keys and the
 * exposed previous and next functions share the same `step`. Deleting asks first, then removes the
 * file through its entry or directly, and submits the dialog once the file is gone. Listeners and
 * streams end with the dialog's scope.
 */
import { followToday } from '../../binding/dates/today';
import { startAttempt } from '../../binding/failureToast';
import { findOwner } from '../../binding/fileOwner';
import { ignoreCancel, isCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FileRecord, List, ListEntry } from '../../shared/records';
import type { Permission } from '../../shared/roles';
import type { DialogPage } from '../../ui/contracts';
import type { DownloadHandle } from '../contracts';
import { followFileContent } from './fileContent';
import { previewWindowOptions, setDarkWindow } from './previewWindow';

/**
 * Maps each handled key to the offset that `step` adds to the index of the current file.
 */
const steps: Readonly<Record<string, number>> = { ArrowLeft: -1, ArrowRight: 1 };

/**
 * A file opened with its entry needs one permission. Without an entry, the image of the list
 * counts as a change of the list, so a file whose id equals `list.imageId` needs `updateList`, and
 * another file needs both permissions of the last array.
 */
function getPermissionsToDelete(file: FileRecord, list: List, hasEntry: boolean): Permission[] {
  if (hasEntry) return ['deprecateListFiles'];
  return list.imageId === file.id ? ['updateList'] : ['deprecateListActivities', 'deprecateListFiles'];
}

/** Lets the user browse the files with the arrow keys, unless a dialog above the preview handles them. */
function followArrowKeys(scope: angular.IScope, $injector: Injector, dialogId: string, step: (by: number) => void) {
  const events = $injector.get('TavrinGlobalEventService');
  const namespace = `tavrin-ui-file-preview-dialog-${dialogId}`;
  const isArrow = ({ key }: KeyboardEvent) => key in steps;
  function onKeyDown(event: KeyboardEvent) {
    // In players, the arrow keys seek.
    const isInPlayer = event.target instanceof Element && event.target.closest('video, input, [role="slider"]');
    // Access is checked on each key press, since a dialog may open above the preview at any time.
    // Ignored keys return before `preventDefault` and so keep their normal effect.
    if (!isArrow(event) || isInPlayer || !events.hasKeyListenerAccess(namespace, event)) return;
    event.preventDefault();
    // The listener is a plain DOM one and runs outside of Angular's digest, so the step is
    // scheduled on the scope to get the view updated.
    scope.$applyAsync(() => step(steps[event.key]));
  }
  document.addEventListener('keydown', onKeyDown);
  // The listener sits on the document and would outlive the dialog's elements, so it has to be
  // removed when the scope ends.
  onScopeEnd(scope, events.requestExclusiveKeyListenerAccess(namespace, isArrow), () => document.removeEventListener('keydown', onKeyDown));
}

/**
 * Deletes a file, and returns whether it is gone. One in a field is removed as the field does it, so that the activity of the entry tells of it,
 * and the user can undo it.
 */
async function removeFile($injector: Injector, file: FileRecord, given: ListEntry | null): Promise<boolean> {
  // The owner is the entry and the element that hold the file. Without one there is no field to
  // remove it from, and the file is deprecated directly.
  const owner = await findOwner($injector, file, given);
  if (!owner) {
    // A rejection here is passed on to `deleteFile`, which tells the user.
    await $injector.get('TavrinFileService').deprecateFile({ fileId: file.id });
    return true;
  }
  const TavrinStore = $injector.get('TavrinStore');
  const { listId, uuid } = owner.entry;
  const removal = TavrinStore.entry({ listId, uuid }).deprecateFile({ fileId: file.id, elementUuid: owner.element.uuid });
  // Unlike the direct way above, a failed dispatch becomes `false` instead of an error. The
  // preview then stays open, and `deleteFile` shows no second message.
  return TavrinStore.dispatch(removal, { waitForServerResponse: 'whileOnline' }).then(
    () => true,
    () => false, // the store reports a failure
  );
}

async function deleteFile($injector: Injector, $dialog: DialogPage, file: FileRecord, entry: ListEntry | null) {
  const $translate = $injector.get('$translate');
  const question = $injector.get('TavrinConfirmService').confirm({
    title: $translate.instant('FILES.PREVIEW.DELETE_FILE_TITLE', { fileName: file.fileName }),
    text: $translate.instant('FILES.PREVIEW.DELTE_FILE_MESSAGE'),
    okButtonText: $translate.instant('BUTTONS.DELETE'),
    okButtonClass: 'tavrin-button-danger',
  });
  // A cancelled question ends here without an error, before anything is deleted.
  if (!(await ignoreCancel(question))) return;
  const tellFailure = startAttempt($injector, { textId: 'FILES.PREVIEW.DELETE_FAILED' });
  try {
    // The dialog closes with this result only if the file is gone, so callers can tell a deletion
    // from other ways of closing.
    if (await removeFile($injector, file, entry)) $dialog.submit('file-deleted');
  } catch (error) {
    console.error('File could not be deleted:', file, error);
    tellFailure(error);
  }
}

lazyModule('tavrin.filePreviewDialog').factory(
  'TavrinUiFilePreviewDialog',
  inject(
    [
      '$injector',
      'appConfig',
      'SharedAppLogic',
      'TavrinDesktopService',
      'TavrinFileService',
      'TavrinMobileService',
      'TavrinStore',
      'TavrinUiDialogService',
      'TavrinUrlService',
      'WorkspacesAndListsLiveCache',
    ],
    ($injector, appConfig, SharedAppLogic, desktop, fileService, phone, TavrinStore, TavrinUiDialogService, TavrinUrlService, liveCache) =>
      ({ filename, entry, handleAnnotations, ...given }) => {
        const files = given.files ?? [];
        // An explicit file wins over the first of the list. The caller has to give one or the
        // other, because the fields of `firstFile` are read without a check.
        const firstFile = given.file ?? files[0];

        return TavrinUiDialogService.createDialog<string | undefined>({
          ...previewWindowOptions(),
          title: filename ?? firstFile.fileName,
          templateUrl: '/lazy-modules/tavrin.filePreviewDialog/tavrin-ui-file-preview-dialog',
          controller: inject(['$dialog', '$element', '$scope'], ($dialog, $element, $scope) => {
            const file$ = ObservableValue<FileRecord>(firstFile);
            // A file without a list looks up the id -1, which ends as `null`. The live cache is a
            // source too, so a list that arrives or changes later updates the info line and the
            // permissions.
            const list$ = computed($scope, [file$, liveCache.listsById$], ({ listId }, lists) => lists[listId ?? -1] ?? null);
            const isImage$ = computed($scope, [file$], ({ mimetype }) => fileService.mimetypeIs.image(mimetype));
            // `load` is exposed as `loadPreview`. It has no size limit, so it is the way to load a
            // file whose state is `large`.
            const { content$, load } = followFileContent($scope, file$, fileService);
            const download$ = ObservableValue<DownloadHandle | null>(null);
            const mobileShareDownloadInProgress$ = ObservableValue<boolean>(false);
            // Reads the file at the time of the call, so the address stays right after stepping.
            const getUrl = () => TavrinUrlService.getAbsolutePath(fileService.fileUrl(file$.getValue()));
            const phoneFiles = () => $injector.get('TavrinMobileFileService');

            // Compares ids, because the current record need not be the same object as the one in
            // `files`.
            const indexOf = (file: FileRecord) => files.findIndex(({ id }) => id === file.id);
            // The first file must be in the list, as `step` counts from the position of the
            // current one.
            const canNavigateFiles = files.length > 1 && indexOf(firstFile) !== -1;
            // Wraps around at both ends. Adding the length keeps the remainder from getting
            // negative: with 3 files, going back from index 0 gives (0 - 1 + 3) % 3 = 2, and going
            // on from index 2 gives (2 + 1 + 3) % 3 = 0.
            const step = (by: number) => file$.setValue(files[(indexOf(file$.getValue()) + by + files.length) % files.length]);
            if (canNavigateFiles) followArrowKeys($scope, $injector, $dialog.id, step);
            onScopeEnd(
              $scope,
              isImage$.stream((isImage) => setDarkWindow($scope, $injector, $element, isImage)),
            );

            expose($scope, {
              file$,
              list$,
              content$,
              blob$: computed($scope, [content$], ({ blob }) => blob ?? null),
              loadPreview: load,
              entry,
              entry$: computed($scope, [file$], ({ id }) => (id === firstFile.id ? entry : null)),
              renderEntryAsBadge: appConfig.get('TavrinUiFilePreviewDialog.renderEntryAsBadge'),
              title$: computed($scope, [file$], ({ fileName }) => filename ?? fileName),
              info$: computed($scope, [file$, list$, followToday($scope)], (file, list) =>
                [fileService.getFileInfoString(file), list && SharedAppLogic.getListName(list)].filter(Boolean).join(' · '),
              ),
              getIconForFile: fileService.getIconForFile,
              canNavigateFiles,
              goToPreviousFile: () => step(-1),
              goToNextFile: () => step(1),

              download$,
              canFileBeDownloaded$: computed($scope, [file$], ({ provider }) => !provider && fileService.canDownloadFiles()),
              // The handle in `download$` doubles as a lock: while it is set, further calls do
              // nothing. It is cleared after a failure as well, so the user can try again.
              startDownload() {
                if (download$.getValue()) return;
                const download = fileService.downloadFile(file$.getValue());
                download$.setValue(download);
                return download.promise.finally(() => download$.setValue(null));
              },
              // Files with a provider are opened at their own `fileUrl`. Others use the app's
              // address, in a popup on the desktop and in a new tab elsewhere.
              openFileInFullscreen() {
                const { provider, fileUrl } = file$.getValue();
                if (provider) TavrinUrlService.openInNewTab(fileUrl);
                else if (desktop.isDesktopApp()) void desktop.openPopup(getUrl(), { frameless: false });
                else TavrinUrlService.openInNewTab(getUrl());
              },
              copyFileUrlToClipboard() {
                const { provider, fileUrl } = file$.getValue();
                return $injector.get('utils').copyToClipboardWithToast(provider ? fileUrl : getUrl());
              },

              canDeleteFiles$: $scope.AsyncComputedObservableValue(
                [file$, list$],
                (file, list) =>
                  list !== null &&
                  TavrinStore.currentUser().hasPermissions({
                    listId: list.id,
                    workspaceId: list.workspaceId,
                    permissions: getPermissionsToDelete(file, list, Boolean(entry)),
                  }),
                false,
              ),
              deleteFile: () => deleteFile($injector, $dialog, file$.getValue(), entry ?? null),

              showAnnotationButton$: computed($scope, [file$], (file) => Boolean(handleAnnotations) && fileService.canBeShownAsImage(file)),
              getDrawDialog: () =>
                $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiDrawDialog')({ backgroundImageUrl: getUrl() }),
              // The preview does not close itself after a drawing. The callback gets the dialog
              // along with the drawn file and can decide that.
              useDrawing: ({ file }: { file: File }) => handleAnnotations?.({ file, filePreviewDialog: $dialog }),

              isMobileApp: phone.isMobileApp(),
              openNativePreviewOnMobile: () => ignoreCancel(phoneFiles().openFilePreview(file$.getValue())),
              showMobileShareButton: phone.isShareAvailable(),
              mobileShareDownloadInProgress$,
              // Sharing takes two steps: the file is downloaded to the device, then its local
              // address is handed to the share function. The record is read once at the start, so
              // stepping to another file meanwhile does not change what is shared.
              async mobileShareFile() {
                const file = file$.getValue();
                const tellFailure = startAttempt($injector, { textId: 'FILES.PREVIEW.SHARING_FAILED' });
                mobileShareDownloadInProgress$.setValue(true);
                const download = phoneFiles().downloadFile(file, { openFile: false });
                // The flag is reset inside `ignoreCancel`, and thus after success, failure and
                // cancellation alike. A cancelled download yields no file and ends the sharing
                // quietly.
                const cached = await ignoreCancel(download.promise.finally(() => mobileShareDownloadInProgress$.setValue(false)));
                if (!cached) return;
                try {
                  await phone.share({ subject: file.fileName, files: [cached.uri] });
                } catch (error) {
                  // Dismissing the system's share sheet is reported as an `AbortError`, which is a
                  // choice of the user and no failure.
                  if (isCancel(error) || (error as Error).name === 'AbortError') return;
                  console.error('File could not be shared:', file, error);
                  tellFailure();
                }
              },

              // Call this only while both the list and the entry exist, as neither is checked
              // here. The result is `null` if no entry dialog is configured for the list.
              getEntryDialog: () =>
                appConfig.getInContext('EntryDetailsDialog', { list: list$.getValue()! })?.({
                  list: list$.getValue()!,
                  listEntry: entry!,
                  closeOnStateChange: false,
                }) ?? null,
            });
            // Closing resolves the dialog's promise with the reason.
            $dialog.setCloseHandler(({ reasonToClose, resolve }) => resolve(reasonToClose));
          }),
        });
      },
  ),
);
