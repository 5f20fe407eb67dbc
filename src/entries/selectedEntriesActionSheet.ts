import { inject } from '../framework/injectables';
import { module } from '../framework/modules';

module('tavrin.collection.entry').directive(
  'tavrinSelectedEntriesActionSheet',
  inject(['tavgularComponentBindings'], (tavgularComponentBindings) => ({
    restrict: 'E',
    scope: {},
    replace: true,
    templateUrl: '/templates/entries/tavrin-selected-entries-action-sheet',
    controller: inject(['$scope', '$attrs'], ($scope, $attrs) => {
      Object.assign($scope, tavgularComponentBindings($scope, $attrs, { selectedEntriesLogic: '*' }));
    }),
  })),
);
