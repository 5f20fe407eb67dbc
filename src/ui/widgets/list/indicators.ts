/*
 * Draws the icons that tell what a list row does or which state it has. The check mark and the
 * checkbox also pass this state on to the row around them for screen readers, the first as an
 * attribute on the row element, the second through the row's controller.
 */
import type { ObservableValue } from '../../../binding/contracts';
import { expose, onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { ListRowController } from './tavrinUiListRow';

interface Bindings {
  selected$: ObservableValue<boolean>;
}

/** Shows that clicking a row opens something, either below the row or elsewhere. */
module('tavrin.ui').component('tavrinUiDisclosureIndicator', {
  require: { toggle: '?^^tavrinUiDialogToggle' },
  template: '<i class="tvi fa-fw" aria-hidden="true"></i>',
  controller: inject(['$element', 'TavrinUiDialogService'], function (this: angular.IController, $element, TavrinUiDialogService) {
    this.$onInit = () => {
      // Without a toggle around it, this is null, and the icon is the one for opening elsewhere.
      const opensBelow = this.toggle && this.toggle.getMode() === TavrinUiDialogService.modes.dropdown;
      $element.children('i').addClass(opensBelow ? 'tvi-arrow-open space-left space-right' : 'tvi-scroll-right');
    };
  }),
});

/** Marks the row of the selected option. */
module('tavrin.ui').directive(
  'tavrinUiSelectionIndicator',
  inject([], () => ({
    restrict: 'E',
    template: '<i class="tvi fa-fw tvi-check-ios tavrin-color-primary" aria-hidden="true"></i>',
    link(scope: angular.IScope, element: JQLite) {
      const row = element.closest('.tavrin-ui-list__row').attr('aria-current', 'true');
      // The row can outlive the indicator, so the attribute has to go when the indicator does.
      onScopeEnd(scope, () => row.removeAttr('aria-current'));
    },
  })),
);

module('tavrin.ui').component('tavrinUiMultiSelectIndicator', {
  require: { row: '?^^tavrinUiListRow' },
  template: `<i class="tvi fa-fw" aria-hidden="true" tav-class="selected$
    ? 'tvi-box-sub-checked tavrin-color-primary'
    : 'tvi-box-sub tavrin-color-muted'"></i>`,
  controller: inject(
    ['$scope', '$attrs', 'tavgularComponentBindings'],
    function (this: angular.IController, $scope, $attrs, tavgularComponentBindings) {
      const { selected$ } = expose($scope, tavgularComponentBindings<Bindings>($scope, $attrs, { selected$: '$' }));
      // Waits for `$onInit`, because the required controller is not set earlier. Outside of a row
      // it is null, and only the icon shows the state.
      this.$onInit = () => (this.row as ListRowController | null)?.takeState('checkbox', selected$, $scope);
    },
  ),
});
