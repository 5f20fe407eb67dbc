import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { isSafeLink } from '../../shared/urls';
import type { RichTextLink } from '../contracts';

interface Form {
  title: string;
  templateUrl: string;
  selectedText?: string;
  getResult: (link: RichTextLink) => RichTextLink;
}

/** Creates a dialog for the URL and the text of a link. */
const makeLinkDialog = ($injector: Injector, { title, templateUrl, selectedText, getResult }: Form) =>
  $injector.get('TavrinUiDialogService').createDialog<RichTextLink>({
    title: $injector.get('$translate').instant(title),
    submitOnEnter: true,
    templateUrl,
    controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
      const linkName$ = ObservableValue(selectedText ?? '');
      const linkUrl$ = ObservableValue('');
      const isRefused$ = ObservableValue(false);
      const endFollowing = linkUrl$.onChange(() => isRefused$.setValue(false));
      onScopeEnd($scope, endFollowing);
      expose($scope, { linkName$, linkUrl$, isRefused$ });

      $dialog.setCloseHandler(({ isSubmit, reasonToClose, resolve, reject }) => {
        const linkUrl = linkUrl$.getValue();
        if (!isSubmit) reject(reasonToClose);
        else if (!isSafeLink(linkUrl)) isRefused$.setValue(true);
        else if (linkUrl) resolve(getResult({ linkName: linkName$.getValue(), linkUrl }));
      });
    }),
  });

lazyModule('tavrin.dialogs')
  .factory(
    'RichTextAddLinkDialog',
    inject(
      ['$injector'],
      ($injector) =>
        ({ selectedText } = {}) =>
          makeLinkDialog($injector, {
            title: 'RICH_TEXT_EDITOR.ADD_LINK.HEADING',
            templateUrl: '/lazy-modules/tavrin.dialogs/rich-text-add-link-dialog',
            selectedText,
            getResult: ({ linkName, linkUrl }) => ({ linkName: linkName || linkUrl, linkUrl }),
          }),
    ),
  )
  .factory(
    'RichTextAddImageDialog',
    inject(
      ['$injector'],
      ($injector) =>
        ({ selectedText } = {}) =>
          makeLinkDialog($injector, {
            title: 'RICH_TEXT_EDITOR.ADD_IMAGE.HEADING',
            templateUrl: '/lazy-modules/tavrin.dialogs/rich-text-add-image-dialog',
            selectedText,
            getResult: (link) => link,
          }),
    ),
  )
  .factory(
    'RichTextEmbedExternalLinkDialog',
    inject(
      ['$injector'],
      ($injector) => () =>
        makeLinkDialog($injector, {
          title: 'RICH_TEXT_EDITOR.EMBED_EXTERNAL_LINK.HEADING',
          templateUrl: '/lazy-modules/tavrin.dialogs/rich-text-embed-external-link-dialog',
          getResult: ({ linkUrl }) => ({ linkName: '', linkUrl }),
        }),
    ),
  );
