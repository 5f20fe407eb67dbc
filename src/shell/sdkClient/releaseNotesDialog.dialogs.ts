/*
 * Registers a dialog factory that translates the text of a release, turns it into HTML for the
 * template and reports how long the dialog was open. The text is translated first, because both
 * the loading of the Markdown code and the rendering work with the translated copy.
 */
import { expose } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { TavrinControlsShared } from '../../shared/constants';
import type { Release } from '../contracts';

const { HTML, MARKDOWN, PLAIN } = TavrinControlsShared.textTypes;

/** Converts the release notes to sanitized HTML. */
function renderText($injector: Injector, { text, textType }: Release): string {
  const $filter = $injector.get('$filter');
  const utils = $injector.get('utils');
  // Sanitizing comes last in both branches, so the markup that the conversion or the link filter
  // adds passes through it too. A text that is neither Markdown nor plain goes to the sanitizer
  // unchanged.
  if (textType === MARKDOWN) {
    return utils.sanitizeHTML($injector.get('TextfieldControlService').convertRichText(text, MARKDOWN, HTML));
  }
  return utils.sanitizeHTML(textType === PLAIN ? ($filter('replaceUrlsWithLinks') as (text: string) => string)(text) : text);
}

/** Shows the release notes, once for each version. */
lazyModule('tavrin.dialogs').factory(
  'ReleaseNotesDialog',
  inject(
    ['$injector', '$translate', 'TavrinRest', 'TavrinUiDialogService'],
    ($injector, $translate, TavrinRest, TavrinUiDialogService) =>
      ({ release: { text, ...rest } }: { release: Release }) => {
        // the welcome is stored as the id of a text
        const release = { ...rest, text: $translate.instant(text) };
        return TavrinUiDialogService.createDialog({
          title: '',
          isForm: false,
          dialogClassNames: ['tavrin-ui-dialog--large'],
          shouldCloseOnStateChange: () => false,
          templateUrl: '/templates/shell/release-notes-dialog',
          resolve: {
            markdown: inject(['TextfieldControlService'], (TextfieldControlService) => TextfieldControlService.loadMarkdown(release.text)),
          },
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const openedAt = Date.now();
            expose($scope, { html: renderText($injector, release) });
            // The dialog closes without waiting for the request, and a failed request is ignored.
            // The duration is in milliseconds: opened at 1000 and closed at 4500, it is 3500.
            $dialog.setCloseHandler(({ resolve }) => {
              TavrinRest.post('release-notes/events', { event: { id: release.id, duration: Date.now() - openedAt } }).catch(() => {});
              resolve();
            });
          }),
        });
      },
  ),
);
