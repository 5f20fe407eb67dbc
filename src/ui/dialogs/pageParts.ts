/*
 * Provides the building blocks of a dialog page's template: header controls, a content area that
 * scrolls by default, and a footer. Header controls are transcluded into portals, whose keys name
 * their place. The pre-link function supplies the scope values that decide which portals exist and
 * when they show. Content and footer only wrap what they are given.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { isAttributeTruthy } from '../../binding/utils/attributes';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { DialogPage } from '../contracts';

/**
 * Must match the keys of `transclude` in the header directive. A name absent here would make
 * `hasSlot` return false, and its portal would not be rendered.
 */
const slots = ['cancelButton', 'backButton', 'title', 'submitButton'] as const;

/**
 * The one-time condition settles on its first defined value, `false` included. That is enough,
 * because the filled slots are determined once, at linking.
 */
const portal = (slot: string, key: string) =>
  `<tav-portal ng-if="::hasSlot('${slot}')" key="tavrin-ui-dialog:${key}"><div class="tavrin-ui-dialog__header__portal" ng-transclude="${slot}"></div></tav-portal>`;

/** The default submit button with a custom text, for pages without other controls in this place. */
const submitButton = ({ submitTitle, submitDisabled }: angular.IAttributes) =>
  `<tav-portal key="tavrin-ui-dialog:submit-button"><div class="tavrin-ui-dialog__header__portal"><button type="button"
    class="tavrin-button-primary tavrin-button-small" ${submitDisabled ? `tav-disabled="${submitDisabled}"` : ''} translate="${submitTitle}"
    ng-click="$dialog.submit($dialog.reasonsToClose.submitButtonClicked)"></button></div></tav-portal>`;

/**
 * Adds a dialog page's own controls to the header of its container. Only the current page and the master page show theirs. An empty
 * slot removes the container's default control. `submit-title` and `submit-disabled` create the usual submit button.
 */
module('tavrin.ui').directive(
  'tavrinUiDialogHeader',
  inject([], () => ({
    restrict: 'E',
    replace: true,
    scope: true,
    transclude: {
      cancelButton: '?tavrinUiDialogCancelButton',
      backButton: '?tavrinUiDialogBackButton',
      title: '?tavrinUiDialogTitle',
      submitButton: '?tavrinUiDialogSubmitButton',
    },
    // Attributes are read while the template is built. With `submit-title`, the generated button
    // takes the place of the slot's portal, so a `submitButton` slot is then not shown even if it
    // is filled.
    template: (_element: JQLite, attributes: angular.IAttributes) => `<div class="tavrin-ui-dialog__header__portal-container">
      <div tav-if="isInHeader$">
        ${portal('cancelButton', 'cancel-button')}
        ${portal('backButton', 'back-button')}
        ${portal('title', '{{ ::titleKey }}')}
        ${attributes.submitTitle ? submitButton(attributes) : portal('submitButton', 'submit-button')}
      </div>
    </div>`,
    link: {
      // Pre-link runs before the template's children are linked, so the portals find these values
      // on the scope.
      pre(
        scope: angular.IScope & { $dialog: DialogPage; last$: ReadOnlyObservableValue<boolean> },
        _element: JQLite,
        _attributes: angular.IAttributes,
        _controller: unknown,
        transclude?: angular.ITranscludeFunction,
      ) {
        const { isMaster } = scope.$dialog;
        // All slots are optional, so only those whose element is present count. An empty element
        // is present too, and still gets its portal.
        const filled = new Set<string>(slots.filter((slot) => transclude!.isSlotFilled(slot)));
        // A master page's title thus gets the key `tavrin-ui-dialog:title--master`, and its
        // controls stay in the header. Those of a details page follow `last$`, and so disappear
        // while another page lies above it.
        expose(scope, {
          titleKey: isMaster ? 'title--master' : 'title--details',
          isInHeader$: isMaster ? ObservableValue(true) : scope.last$,
          hasSlot: (slot: string) => filled.has(slot),
        });
      },
    },
  })),
);

module('tavrin.ui')
  .directive(
    'tavrinUiDialogContent',
    inject([], () => ({
      restrict: 'E',
      replace: true,
      transclude: true,
      // The variant is chosen when the template is built, so changing the attribute later does not
      // add or remove the scrollpane.
      template: (_element: JQLite, attributes: angular.IAttributes) =>
        isAttributeTruthy(attributes, 'withoutScrollbar')
          ? '<div class="tavrin-ui-dialog__content" ng-transclude></div>'
          : `<div class="tavrin-ui-dialog__content" ng-transclude tavrin-ui-scrollpane
              scroll-options="{ suppressScrollX: true, useKeyboard: false }"
              tavrin-ui-drag-and-drop-scroll="y"></div>`,
    })),
  )
  .directive(
    'tavrinUiDialogFooter',
    inject([], () => ({
      restrict: 'EA',
      replace: true,
      transclude: true,
      template: '<div class="tavrin-ui-dialog__footer" ng-transclude></div>',
    })),
  );
