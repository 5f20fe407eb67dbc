/*
 * Registers the element that shows the actions for selected entries, and leaves their behaviour to
 * the logic object it is given.
 */
import { expose } from '../binding/screen';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { SelectedEntries } from './contracts';

module('tavrin.collection.entry').directive(
  'tavrinSelectedEntriesActionSheet',
  inject(['appConfig', 'tavgularComponentBindings'], (appConfig, tavgularComponentBindings) => ({
    restrict: 'E',
    scope: {},
    replace: true,
    templateUrl: '/templates/entries/tavrin-selected-entries-action-sheet',
    controller: inject(['$scope', '$attrs'], ($scope, $attrs) => {
      // The scope is isolated, so the template sees nothing of the surrounding page except what is
      // exposed here.
      expose($scope, {
        appConfig,
        ...tavgularComponentBindings<{ selectedEntriesLogic: SelectedEntries }>($scope, $attrs, { selectedEntriesLogic: '*' }),
      });
    }),
  })),
);
