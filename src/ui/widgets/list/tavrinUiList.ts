import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import { markEnds, oncePerFrame } from './ends';

export interface ListController {
  onSectionAdded(): void;
  onSectionRemoved(): void;
}

/** A list contains sections, sections contain rows, and rows have slots. Most screens of the client consist of these elements. */
module('tavrin.ui').directive(
  'tavrinUiList',
  inject([], () => ({
    restrict: 'E',
    replace: true,
    transclude: true,
    template: '<div class="tavrin-ui-list" ng-transclude></div>',
    controllerAs: 'listController',
    controller: inject(['$scope', '$element'], function (this: angular.IController, $scope, $element) {
      const update = oncePerFrame($scope, () => markEnds($element, 'tavrin-ui-list__section'));
      Object.assign(this, { onSectionAdded: update, onSectionRemoved: update } satisfies ListController);
    }),
  })),
);
