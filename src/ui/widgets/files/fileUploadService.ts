/*
 * Uploads files either to the current user or to an entry of a list. For an entry, the chosen
 * files are split: each real file is dispatched to the store as its own upload, while links are
 * first registered through the REST API and then added in one further change. The promises of
 * these changes are combined, and the result is the entry from the last response, or the file
 * records read from it. Both ways can show a spinner toast while they run.
 */
import { v4 as createUuid } from 'uuid';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { FileRecord, ListEntry } from '../../../shared/records';
import type { ChosenFile, EntryUploadOptions, FileLink, TavrinFileUploadService } from '../../contracts';

const isLink = (file: ChosenFile): file is FileLink => 'fileUrl' in file && Boolean(file.fileUrl);

module('tavrin.ui').factory(
  'TavrinFileUploadService',
  inject(
    ['$q', '$translate', 'TavrinRest', 'TavrinStore', 'ToastService'],
    ($q, $translate, TavrinRest, TavrinStore, ToastService): TavrinFileUploadService => {
      function withToast<Result>(isShown: boolean, work: angular.IPromise<Result>) {
        if (!isShown) return work;
        const toast = ToastService.create({
          title: $translate.instant('FILES.UPLOAD.UPLOADING_FILE'),
          showSpinner: true,
          showOkayButton: false,
          onClick: null,
        });
        const dismiss = () => toast.dismiss();
        // Dismisses on success and on failure. The original promise is returned, not this derived
        // one, so the caller still receives the result or the rejection.
        work.then(dismiss, dismiss);
        return work;
      }

      function uploadFilesForEntry(options: EntryUploadOptions & { returnUploadedFiles: true }): angular.IPromise<FileRecord[]>;
      function uploadFilesForEntry(options: EntryUploadOptions): angular.IPromise<ListEntry | undefined>;
      function uploadFilesForEntry({
        listId,
        elementUUID,
        entryUUID,
        files,
        manualErrorHandling = true,
        dependentOnTransactionId,
        waitForServerResponse,
        addToUndoStack,
        returnUploadedFiles = false,
        showToast = false,
      }: EntryUploadOptions & { returnUploadedFiles?: boolean }): angular.IPromise<FileRecord[] | ListEntry | undefined> {
        const entry = TavrinStore.entry({ listId, uuid: entryUUID });
        const options = { dependentOnTransactionId, waitForServerResponse, addToUndoStack };
        const links = files.filter(isLink);

        const uploads = files
          .filter((file): file is File => !isLink(file))
          .map((file) =>
            TavrinStore.dispatch<ListEntry>(entry.uploadFile({ uuid: createUuid(), file, elementUUID }), {
              priority: -1,
              manualErrorHandling,
              ...options,
            }),
          );
        // A copy, because the promise of addLinks is pushed onto it below. If addLinks waited for
        // that same array, it would wait for itself and never finish.
        const changes = [...uploads];
        if (links.length > 0) {
          const addLinks = async () => {
            const records: FileRecord[] = await TavrinRest.post(`lists/${listId}/elements/${elementUUID}/fileLinks`, { files: links });
            // dispatch this last, so that the response contains all new files
            await Promise.allSettled(uploads);
            // Also reached if an upload has failed, since allSettled does not reject. The failure
            // still rejects the combined promise below.
            return TavrinStore.dispatch<ListEntry>(entry.addFiles({ files: records, elementUuid: elementUUID }), options);
          };
          changes.push($q.when(addLinks()));
        }

        // keep the newest version of the entry, because responses may arrive in a different order than the files
        let newest: ListEntry | undefined;
        const follow = (change: angular.IPromise<ListEntry>) =>
          change.then((result) => {
            newest = result;
          });
        // Rejects as soon as one change fails. Without files there are no changes, and the result
        // is undefined.
        const updated = $q.all(changes.map(follow)).then(() => newest);
        // New records are expected at the end of the list: with 2 chosen files and 5 records,
        // slice(-2) returns the last two. The check for zero files is needed because slice(-0)
        // would return the whole list.
        return withToast(
          showToast,
          returnUploadedFiles
            ? updated.then((result) =>
                files.length > 0 ? ((result?.[`${elementUUID}_filesData`] ?? []) as FileRecord[]).slice(-files.length) : [],
              )
            : updated,
        );
      }

      // The toast is on by default for user files, but off by default for entries.
      return {
        uploadUserFile: ({ file, showToast, dependentOnTransactionId, waitForServerResponse }) =>
          withToast(
            showToast !== false,
            TavrinStore.dispatch(TavrinStore.currentUser().uploadFile({ file }), {
              failSilently: true,
              dependentOnTransactionId,
              waitForServerResponse,
            }),
          ),

        uploadFilesForEntry,
      };
    },
  ),
);
