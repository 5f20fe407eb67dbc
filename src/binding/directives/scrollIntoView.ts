import { debounce } from 'lodash-es';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import { runBlock } from '../../framework/runBlocks';
import type { ListElement } from '../../shared/records';
import type { ReadOnlyObservableValue } from '../contracts';
import { expose } from '../screen';

module('kelbro.utils')
  .directive(
    'tavrinScrollIntoViewInitially',
    inject(['utils'], (utils) => ({
      restrict: 'A',
      link: (_scope, element) => utils.scrollIntoView({ element }),
    })),
  )

  /** Notifies the parent scopes when the last item of an `ng-repeat` was rendered. */
  .directive(
    'tavrinEmitOnLastRepeatElementRendered',
    inject([], () => ({
      restrict: 'A',
      link(scope: angular.IScope & { $last?: boolean }, element, attributes) {
        if (!scope.$last) return;
        const name = attributes.tavrinEmitOnLastRepeatElementRendered || 'tavrin-repeat-rendered';
        scope.$evalAsync(() => void scope.$emit(name, scope, element, attributes));
      },
    })),
  )

  .directive(
    'tavrinListElementIcon',
    inject(['CollectionService', 'tavgularComponentBindings'], (CollectionService, tavgularComponentBindings) => ({
      restrict: 'E',
      scope: {},
      template: '<i tav-class="getIconClassNames(listElement$)"></i>',
      link: {
        pre(scope, _element, attributes) {
          expose(scope, {
            ...tavgularComponentBindings<{ listElement$: ReadOnlyObservableValue<ListElement | undefined> }>(scope, attributes, {
              listElement$: '<',
            }),
            getIconClassNames: (listElement?: ListElement) => listElement && CollectionService.getIconClassNamesForListElement(listElement),
          });
        },
      },
    })),
  );

/** In pixels. */
const spaceAroundCaret = 50;

/** On phones, the on-screen keyboard would cover the field. */
runBlock(
  'kelbro.utils',
  'scrollFocusedIntoView',
  inject(['$rootScope', 'utils'], ($rootScope, utils) => {
    const scrollFocusedIntoView = debounce(() => {
      const element = jQuery(':focus').first();
      const pane = element.parent().closest('[tavrin-ui-scrollpane]')[0];
      if (!pane) return;
      // The end of a long text may be far from the line that the user is typing. Before the first key, the caret can be behind all lines.
      const isInLine = element[0].isContentEditable && document.getSelection()?.focusNode !== element[0];
      if (isInLine && element[0].offsetHeight + 2 * spaceAroundCaret > pane.clientHeight) {
        const caret = utils.getCaretPositionOnScreen().top;
        const { top, bottom } = pane.getBoundingClientRect();
        pane.scrollTop += Math.min(caret - spaceAroundCaret - top, 0) || Math.max(caret + spaceAroundCaret - bottom, 0);
      } else utils.scrollIntoView({ element });
    }, 100);
    $rootScope.$on('tavrin-resize', (_event, browserEvent) => {
      // Screens also emit this after changing their layout, for example when a docked dialog closes. The page must not scroll then.
      if (browserEvent) scrollFocusedIntoView();
    });
  }),
);
