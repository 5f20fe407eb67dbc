/*
 * Provides the parts around the controls of a form page: progress, a floating header, formatted
 * text and a footer with a way to report abuse. The first three take observables from the page and
 * derive what they show from them, without writing back. The page top also passes the progress on
 * to its own template.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { textTypes } from '../../shared/constants/texts';
import { apps } from '../../shared/editions';
import type { FormProgress } from '../contracts';

/** The scroll offset at which the title of the page has left the screen, without and with a cover image. */
const floatingHeaderOffsets = { plain: 75, withCover: 325 };

/**
 * Null stands for a form without progress to show.
 */
interface ProgressBindings {
  progress$: ReadOnlyObservableValue<FormProgress | null>;
}

lazyModule('tavrin.forms')
  .component('tavrinFormProgress', {
    templateUrl: '/lazy-modules/tavrin.forms/progress',
    controller: inject(
      ['$attrs', '$scope', '$translate', 'tavgularComponentBindings'],
      ($attrs, $scope, $translate, tavgularComponentBindings) => {
        const { progress$ } = tavgularComponentBindings<ProgressBindings>($scope, $attrs, { progress$: '<' });
        expose($scope, {
          bar$: computed($scope, [progress$], (progress) => {
            // The defaults cover a missing progress, which then looks like a form without required
            // controls.
            const { done = 0, total = 0 } = progress?.requiredControls ?? {};
            // Without required controls there is no bar, and the division below never sees a zero.
            if (total === 0) return null;
            const left = done < total ? $translate.instant('FORMS.REQUIRED_FIELDS_LEFT', { count: total - done }) : '';
            // Rounded up, so the first answer always shows: 1 of 3 gives 34 percent with 2 left.
            // Multiplying before dividing keeps whole results exact; 7 / 100 * 100 is slightly
            // above 7 and would round up to 8.
            return { percent: Math.ceil((done * 100) / total), left };
          }),
        });
      },
    ),
  })

  /** Shows the top of a page: its cover image, and the title and progress, which stay visible while scrolling. */
  .component('tavrinFormPageTop', {
    templateUrl: '/lazy-modules/tavrin.forms/page-top',
    controller: inject(
      ['$attrs', '$element', '$scope', 'tavgularComponentBindings'],
      ($attrs, $element, $scope, tavgularComponentBindings) => {
        const { pageTitle$, progress$, coverImageSrc$ } = tavgularComponentBindings<
          ProgressBindings & { pageTitle$: ReadOnlyObservableValue<string>; coverImageSrc$: ReadOnlyObservableValue<string | null> }
        >($scope, $attrs, { pageTitle$: '$', progress$: '<', coverImageSrc$: '<' });
        // The header starts in its place, and is first checked when something scrolls.
        const isFloating$ = ObservableValue(false);

        // Handles scrolling anywhere in the document, since the component does not know which
        // ancestor scrolls.
        function onScroll({ target }: Event) {
          // Skips scrolling beside the page or inside one of its controls. The document itself is
          // not an Element, so its own scrolling is skipped too.
          if (!(target instanceof Element) || !target.contains($element[0])) return;
          // The offset is looked up on each event because the cover image can change. With a
          // cover, the header floats from just above 325 pixels, otherwise from just above 75.
          isFloating$.setValue(target.scrollTop > floatingHeaderOffsets[coverImageSrc$.getValue() ? 'withCover' : 'plain']);
        }
        // Scroll events of elements do not bubble, so the document only sees them while capturing.
        document.addEventListener('scroll', onScroll, { capture: true, passive: true });
        // The listener outlives the element unless it is removed, and removal only works with the
        // same capture flag.
        onScopeEnd($scope, () => document.removeEventListener('scroll', onScroll, { capture: true }));
        expose($scope, { pageTitle$, progress$, coverImageSrc$, isFloating$ });
      },
    ),
  })

  /** Shows sanitized markdown by the author of the form. */
  .component('tavrinFormMarkdown', {
    template: '<div class="tavrin-rich-text" tavrin-embed-renderer source-html="html$"></div>',
    controller: inject(
      ['$attrs', '$scope', 'tavgularComponentBindings', 'TextfieldControlService'],
      ($attrs, $scope, tavgularComponentBindings, TextfieldControlService) => {
        const { text$ } = tavgularComponentBindings<{ text$: ReadOnlyObservableValue<string | undefined> }>($scope, $attrs, { text$: '$' });
        const { convertRichText, isMarkdownReady$, loadMarkdown } = TextfieldControlService;
        // show the source text until the parser has loaded
        onScopeEnd(
          $scope,
          text$.stream((text) => void loadMarkdown(text).catch(() => {})),
        );
        // The callback does not use isMarkdownReady$, but must depend on it. Otherwise the source
        // text would remain after the parser has loaded, until the text changes.
        expose($scope, {
          html$: computed($scope, [text$, isMarkdownReady$], (text) => convertRichText(text, textTypes.MARKDOWN, textTypes.HTML)),
        });
      },
    ),
  })

  .component('tavrinPoweredByQuessa', {
    templateUrl: '/lazy-modules/tavrin.forms/powered-by',
    controller: inject(
      ['$scope', '$translate', 'operatorSettings', 'TavrinUrlService'],
      ($scope, $translate, operatorSettings, TavrinUrlService) => {
        const { name, type, marketingPageIds } = apps.quessa;
        expose($scope, {
          appName: name,
          iconPath: TavrinUrlService.getAppIconPath(type),
          homeUrl: TavrinUrlService.getAbsoluteMarketingPath(marketingPageIds.home),
          // The address is read at the click, so it names the form that is open then. Blank lines
          // separate the parts, and the line breaks at the end leave room for the description.
          reportAbuse: () =>
            TavrinUrlService.openMail({
              email: operatorSettings.contactEmail,
              subject: $translate.instant('FORMS.ABUSE_MAIL.SUBJECT'),
              body: [
                $translate.instant('FORMS.ABUSE_MAIL.INTRODUCTION'),
                location.href,
                `${$translate.instant('FORMS.ABUSE_MAIL.DESCRIBE')}\n\n\n`,
              ].join('\n\n'),
            }),
        });
      },
    ),
  });
