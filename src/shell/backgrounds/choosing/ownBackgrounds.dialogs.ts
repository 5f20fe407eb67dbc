import type { ObservableValue } from '../../../binding/contracts';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { Background } from '../../../shared/records';
import { describeError } from '../../../shared/utils/errorOf';

interface Options {
  /** The displayed backgrounds, which the returned functions update. */
  backgrounds$: ObservableValue<Background[]>;
  create(background: Partial<Background>): angular.IPromise<Background>;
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

lazyModule('tavrin.dialogs').factory(
  'OwnBackgroundsLogic',
  inject(
    ['$translate', 'BackgroundsService', 'TavrinConfirmService', 'TavrinFileUploadService', 'ToastService'],
    ($translate, BackgroundsService, TavrinConfirmService, TavrinFileUploadService, ToastService): OwnBackgroundsLogic =>
      ({ backgrounds$, create, select }) => {
        // toasts stay until they are clicked, so the next attempt removes the message of the former one
        let removeFormerError = () => {};
        const showError = (message: string) => {
          removeFormerError = ToastService.create({ type: ToastService.ERROR, message, showOkayButton: true }).dismiss;
        };

        return {
          change: (changes) =>
            BackgroundsService.updateBackground(changes).then(
              (changed) =>
                backgrounds$.setValue(backgrounds$.getValue().map((background) => (background.id === changed.id ? changed : background))),
              // no message is needed, because the user can see that the image has not changed
              (error) => console.error(error),
            ),

          async uploadBackgroundImage(file) {
            if (!file) return;
            removeFormerError();
            try {
              const { shortId } = await TavrinFileUploadService.uploadUserFile({ file });
              const background = await create({ fileId: shortId });
              backgrounds$.setValue([...backgrounds$.getValue(), background]);
              await select(background);
            } catch (error) {
              console.error(error);
              showError($translate.instant('BACKGROUNDS.ERRORS.UPLOAD_FAILED'));
            }
          },

          async deleteCustomBackground(background) {
            const isConfirmed = await TavrinConfirmService.confirmDelete({
              title: $translate.instant('BACKGROUNDS.CONFIRM_DELETE.TITLE'),
              text: $translate.instant('BACKGROUNDS.CONFIRM_DELETE.TEXT'),
            }).catch(() => false);
            if (!isConfirmed) return;
            removeFormerError();
            try {
              await BackgroundsService.deleteBackground(background);
              backgrounds$.setValue(backgrounds$.getValue().filter(({ id }) => id !== background.id));
            } catch (error) {
              showError(describeError(error) ?? $translate.instant('BACKGROUNDS.ERRORS.DELETE_FAILED'));
            }
          },
        };
      },
  ),
);
