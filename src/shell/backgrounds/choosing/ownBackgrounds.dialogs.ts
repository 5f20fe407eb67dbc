/*
 * Carries out uploads, changes and deletions of a user's own images and keeps the displayed list
 * in step with them. The caller supplies that list and decides through create and select where an
 * image is stored and what choosing it means. In each operation the server comes first and the
 * list is updated only after success, so a failure leaves the list as it was before the failed
 * request. Failed uploads and deletions are shown to the user, failed changes only logged.
 */
import type { ObservableValue } from '../../../binding/contracts';
import { startAttempt } from '../../../binding/failureToast';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { Background } from '../../../shared/records';

interface Options {
  /** The displayed backgrounds, which the returned functions update. */
  backgrounds$: ObservableValue<Background[]>;
  create(background: Partial<Background>): angular.IPromise<Background>;
  /**
   * The result is awaited during an upload, so a rejected promise is reported as a failed upload.
   */
  select(background: Background): unknown;
}

/** Uploads, changes and deletes custom background images, for a list or for the user's own page. */
export type OwnBackgroundsLogic = (options: Options) => {
  change(changes: Pick<Background, 'id'> & Partial<Background>): angular.IPromise<unknown>;
  uploadBackgroundImage(file?: File | null): Promise<void>;
  deleteCustomBackground(background: Background): Promise<void>;
};

declare module '../../../framework/injectables' {
  interface Injectables {
    OwnBackgroundsLogic: OwnBackgroundsLogic;
  }
}

/** The message about a failure goes with the next attempt, whichever it is. */
const action = 'change own backgrounds';

lazyModule('tavrin.dialogs').factory(
  'OwnBackgroundsLogic',
  inject(
    ['$injector', '$translate', 'BackgroundsService', 'TavrinConfirmService', 'TavrinFileUploadService'],
    ($injector, $translate, BackgroundsService, TavrinConfirmService, TavrinFileUploadService): OwnBackgroundsLogic =>
      ({ backgrounds$, create, select }) => ({
        // The changed record replaces the old one at the same position. Errors are handled here,
        // so callers can ignore the returned promise.
        change: (changes) =>
          BackgroundsService.updateBackground(changes).then(
            (changed) =>
              backgrounds$.setValue(backgrounds$.getValue().map((background) => (background.id === changed.id ? changed : background))),
            // no message is needed, because the user can see that the image has not changed
            (error) => console.error(error),
          ),

        async uploadBackgroundImage(file) {
          // Comes before startAttempt, so a call without a file does not remove an earlier
          // message.
          if (!file) return;
          const tellFailure = startAttempt($injector, { action, textId: 'BACKGROUNDS.ERRORS.UPLOAD_FAILED' });
          try {
            const { shortId } = await TavrinFileUploadService.uploadUserFile({ file });
            const background = await create({ fileId: shortId });
            // The list is read after the upload, which keeps changes made in the meantime. The
            // image is added before it is selected, so its tile can show the selection.
            backgrounds$.setValue([...backgrounds$.getValue(), background]);
            await select(background);
          } catch (error) {
            tellFailure(error);
          }
        },

        async deleteCustomBackground(background) {
          // A rejected confirmation counts as a no, and the attempt starts only after a yes.
          const isConfirmed = await TavrinConfirmService.confirmDelete({
            title: $translate.instant('BACKGROUNDS.CONFIRM_DELETE.TITLE'),
            text: $translate.instant('BACKGROUNDS.CONFIRM_DELETE.TEXT'),
          }).catch(() => false);
          if (!isConfirmed) return;
          const tellFailure = startAttempt($injector, { action, textId: 'BACKGROUNDS.ERRORS.DELETE_FAILED' });
          try {
            await BackgroundsService.deleteBackground(background);
            backgrounds$.setValue(backgrounds$.getValue().filter(({ id }) => id !== background.id));
          } catch (error) {
            tellFailure(error);
          }
        },
      }),
  ),
);
