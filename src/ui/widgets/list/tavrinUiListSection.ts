/*
 * Provides the sections of a list, with an optional header and footer, and lets them open and
 * close. The controller turns the reports of header, footer and rows into classes of the section.
 * The link function inserts the header once, but creates the rows and the footer when the section
 * opens and destroys them after it has closed. Both the link function and the header depend on
 * `isOpen$`, which the controller therefore creates before either of them runs.
 */
import { uniqueId } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { onScopeEnd } from '../../../binding/screen';
import { isAttributeTruthy } from '../../../binding/utils/attributes';
import { inject } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import { module } from '../../../framework/modules';
import { markEnds, oncePerFrame } from './ends';
import { followRowRole } from './rowRole';
import type { ListController } from './tavrinUiList';

export interface SectionController {
  /** Undefined if the section has no `is-open` attribute, so that it is always open. */
  isOpen$?: ReadOnlyObservableValue<unknown>;
  onHeaderAdded(): void;
  onHeaderRemoved(): void;
  onFooterAdded(): void;
  onFooterRemoved(): void;
  onRowAdded(): void;
  onRowRemoved(): void;
  onRowIndicesChanged(): void;
}

/** The duration in ms of the animation that opens or closes a section. */
const DURATION = 100;

module('tavrin.ui').directive(
  'tavrinUiListSection',
  inject(['ObservableValueFromTavgularExpression', 'tavgularUtils'], (ObservableValueFromTavgularExpression, tavgularUtils) => ({
    restrict: 'E',
    replace: true,
    scope: true,
    transclude: { header: '?tavrinUiListSectionHeader', footer: '?tavrinUiListSectionFooter' },
    require: ['tavrinUiListSection', '?^^tavrinUiList'],
    template: (_element: JQLite, attributes: angular.IAttributes) => {
      const variants = ['grid', 'onboarding'].filter((name) => isAttributeTruthy(attributes, name));
      return `<section role="group" class="${['', ...variants.map((name) => `--${name}`)]
        .map((variant) => `tavrin-ui-list__section${variant}`)
        .join(' ')}"></section>`;
    },
    controllerAs: 'sectionController',
    controller: inject(['$scope', '$element', '$attrs'], function (this: angular.IController, $scope, $element, $attrs) {
      let hasEnded = false;
      onScopeEnd($scope, () => {
        hasEnded = true;
      });
      // Makes a callback for a later report. It does nothing once the scope of the section has
      // ended, when header and footer still report their removal.
      const toggle = (name: string, isThere: boolean) => () => {
        if (!hasEnded) $element.toggleClass(`tavrin-ui-list__section--${name}`, isThere);
      };
      const update = oncePerFrame($scope, () => {
        $element.toggleClass('tavrin-ui-list__section--empty', markEnds($element, 'tavrin-ui-list__row') === 0);
      });

      Object.assign(this, {
        onHeaderAdded: toggle('with-header', true),
        onHeaderRemoved: toggle('with-header', false),
        onFooterAdded: toggle('with-footer', true),
        onFooterRemoved: toggle('with-footer', false),
        onRowAdded() {
          // a dialog focuses its field before the next frame, and a hidden one cannot take the focus
          $element.removeClass('tavrin-ui-list__section--empty');
          update();
        },
        onRowRemoved: update,
        onRowIndicesChanged: update,
        isOpen$:
          $attrs.isOpen === undefined ? undefined : ObservableValueFromTavgularExpression({ scope: $scope, expression: $attrs.isOpen }),
      } satisfies SectionController);
      // A section that starts without rows gets no report from any row, so this first update is
      // what can mark it as empty.
      update();
    }),

    link(
      scope: angular.IScope,
      element: JQLite,
      _attributes: angular.IAttributes,
      [section, list]: [SectionController, ListController | null],
      transclude?: angular.ITranscludeFunction,
    ) {
      let rows: JQLite | undefined;
      let footer: JQLite | undefined;
      let contentScopes: angular.IScope[] = [];
      let animation: Animation | undefined;

      const put = (slot: string | undefined, attach: (content: JQLite) => void) =>
        transclude!(
          (content, contentScope) => {
            attach(content!);
            // Removing elements does not end their scopes, so `hide` needs this list to stop the
            // watchers of rows and footer. The header stays while the section is closed, so its
            // scope is left out.
            if (slot !== 'header') contentScopes.push(contentScope!);
          },
          undefined,
          slot,
        );

      function show() {
        // The rows are still there if the section opens again before its closing animation has
        // finished, because `hide` has not run yet. They are then kept as they are.
        if (rows) return;
        rows = jQuery('<div class="tavrin-ui-list__rows"></div>').appendTo(element);
        put(undefined, (content) => rows!.append(content));
        if (transclude!.isSlotFilled('footer')) put('footer', (content) => element.append((footer = content)));
      }

      function hide() {
        for (const contentScope of contentScopes) contentScope.$destroy();
        contentScopes = [];
        rows?.remove();
        footer?.remove();
        // Resetting both lets the next `show` build new rows and a new footer.
        rows = footer = undefined;
      }

      const heightOf = (part: JQLite | undefined) => part?.outerHeight() ?? 0;

      function slide(from: number, to: number, done = () => {}) {
        const isStill = matchMedia('(prefers-reduced-motion: reduce)').matches;
        element.css('overflow', 'hidden');
        animation = element[0].animate([{ maxHeight: `${from}px` }, { maxHeight: `${to}px` }], {
          duration: isStill ? 0 : DURATION,
          easing: 'ease',
        });
        // A cancelled animation does not get here, so `hide` is skipped if the section opens again
        // while it closes. With reduced motion the duration is 0, but this still runs and cleans
        // up.
        animation.onfinish = () => {
          done();
          element.css('overflow', '');
          scope.$emit('tavrin-ui-scrollpane-update');
        };
      }

      /** The height of the section is only known after the rows were rendered. */
      function slideOpen(from: number) {
        // Holds the section at its current height while the new rows render, so that it does not
        // jump to its full height before the animation.
        element.css({ overflow: 'hidden', maxHeight: from });
        show();
        const afterRendering = (then: () => void) => tavgularUtils.apply(scope, then);
        afterRendering(() =>
          afterRendering(() => {
            // The limit has to go before the next line measures the section, or the animation
            // would end at the limited height.
            element.css({ overflow: '', maxHeight: '' });
            // Checked again after the wait, since the section may have closed in the meantime and
            // must not slide open then.
            if (rows && section.isOpen$!.getValue()) slide(from, heightOf(element));
          }),
        );
      }

      if (transclude!.isSlotFilled('header')) put('header', (content) => element.prepend(content));

      const { isOpen$ } = section;
      if (!isOpen$) {
        show();
      } else {
        element.addClass('tavrin-ui-list__section--collapsible');
        element.toggleClass('tavrin-ui-list__section--collapsed', !isOpen$.getValue());
        if (isOpen$.getValue()) show();
        let wasOpen = Boolean(isOpen$.getValue());
        const unsubscribe = isOpen$.onChange((value) => {
          const isOpen = Boolean(value);
          // The expression can change without opening or closing anything, for example from 1 to
          // 2, which are both truthy.
          if (isOpen === wasOpen) return;
          wasOpen = isOpen;
          element.toggleClass('tavrin-ui-list__section--collapsed', !isOpen);
          // Measured before `cancel`, while the running animation still limits the height. A
          // section that is reversed at 60 px continues from 60 px instead of jumping.
          const from = heightOf(element);
          animation?.cancel();
          // Closing ends at the height that remains without rows and footer: with 240 px in total,
          // 180 px of rows and a footer of 20 px, it slides to 40 px. The rows stay until the
          // animation is over, as `hide` is passed on as its last step.
          if (isOpen) slideOpen(from);
          else slide(from, heightOf(element) - heightOf(rows) - heightOf(footer), hide);
        });
        onScopeEnd(scope, unsubscribe);
      }

      // The list is optional, and `list` is null for a section outside of one.
      list?.onSectionAdded();
      onScopeEnd(scope, () => list?.onSectionRemoved());
    },
  })),
);

module('tavrin.ui').directive(
  'tavrinUiListSectionHeader',
  inject([], () => ({
    restrict: 'E',
    require: '^^tavrinUiListSection',
    link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes, section: SectionController) {
      element.addClass('tavrin-ui-list__section__header');
      if (attributes.sticky !== undefined) element.addClass('tavrin-ui-list__section__header--sticky');

      // the header is the accessible name of the rows
      if (!element.attr('id')) element.attr('id', uniqueId('tavrin-ui-list-section-'));
      // The section attaches the header before it is linked, so the parent is already the section
      // element.
      element.parent().attr('aria-labelledby', element.attr('id')!);

      // a header that opens and closes its section can also be used by keyboard
      if (section.isOpen$ && attributes.ngClick) {
        element.attr('tabindex', 0);
        // The call of `setState` triggers the first update, which sets the role right away. Enter
        // and Space work through the listener on the body that also covers the rows.
        followRowRole(element[0]).setState(undefined);
        onScopeEnd(
          scope,
          section.isOpen$.stream((isOpen) => element.attr('aria-expanded', String(Boolean(isOpen)))),
        );
      }

      section.onHeaderAdded();
      onScopeEnd(scope, section.onHeaderRemoved);
    },
  })),
);

module('tavrin.ui').directive(
  'tavrinUiListSectionFooter',
  inject([], () => ({
    restrict: 'E',
    require: '^^tavrinUiListSection',
    link(scope: angular.IScope, element: JQLite, _attributes: angular.IAttributes, section: SectionController) {
      element.addClass('tavrin-ui-list__section__footer');
      // In a collapsible section the footer is created and destroyed along with the rows, so these
      // reports repeat whenever it opens and closes.
      section.onFooterAdded();
      onScopeEnd(scope, section.onFooterRemoved);
    },
  })),
);

module('tavrin.ui').directive(
  'tavrinUiListSectionIsOpenIndicator',
  inject([], () => ({
    restrict: 'E',
    template:
      '<span class="tavrin-default-hover-effect"><i class="tvi tvi-arrow-open tavrin-ui-list__section__is-open-indicator"></i></span>',
  })),
);
