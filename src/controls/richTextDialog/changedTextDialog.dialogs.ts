import { expose } from '../../binding/screen';
import { useOwnFileUrls } from '../../binding/utils/imageUrl';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { textTypes } from '../../shared/constants/texts';
import type { TextValue } from '../contracts';

/** Shows the changes that somebody else has made while the user was editing the same text. */
lazyModule('tavrin.dialogs').factory(
  'ChangedTextDialog',
  inject(
    ['$injector', '$translate', 'TavrinUiDialogService', 'TextfieldControlService', 'utils'],
    ($injector, $translate, TavrinUiDialogService, texts, utils) =>
      ({ own, present }) => {
        const toHtml = ({ text, textType }: TextValue) =>
          useOwnFileUrls(
            $injector.get('TavrinUrlService'),
            utils.sanitizeHTML(
              textType === textTypes.PLAIN
                ? $injector.get('replaceUrlsWithLinksFilter')(text.trim()).replaceAll('\n', '<br>')
                : texts.convertRichText(text, textType, textTypes.HTML),
            ),
          ).trim();
        return TavrinUiDialogService.createDialog<boolean>({
          title: $translate.instant('CHANGED_TEXT.TITLE'),
          dialogClassNames: ['tavrin-changed-text-dialog', 'tavrin-ui-dialog--large'],
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.dialogs/changed-text-dialog',
          resolve: { markdown: inject([], () => texts.loadMarkdown(`${own.text}\n${present.text}`)) },
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            let keepsOwn: boolean | undefined;
            // The close button of a phone submits, but the user has not chosen a version then.
            $dialog.setCloseHandler(({ resolve, reject }) => (keepsOwn === undefined ? reject() : resolve(keepsOwn)));
            expose($scope, {
              versions: [
                { isOwn: true, titleId: 'CHANGED_TEXT.OWN', keepId: 'CHANGED_TEXT.KEEP_OWN', html: toHtml(own) },
                { isOwn: false, titleId: 'CHANGED_TEXT.PRESENT', keepId: 'CHANGED_TEXT.KEEP_PRESENT', html: toHtml(present) },
              ],
              keep(isOwn: boolean) {
                keepsOwn = isOwn;
                $dialog.submit();
              },
            });
          }),
        });
      },
  ),
);
