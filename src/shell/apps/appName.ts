/*
 * Shows an edition's name in one of two forms. The binding helper supplies the edition type as an
 * observable, the type is looked up in `apps`, and the template chooses the form from the record
 * that is found. With a short name, the brand is bold and the short name follows in normal weight;
 * otherwise the full name is bold.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { AppType } from '../../shared/records';

/** Displays the name of the given edition, or else of the current one. */
module('tavrin.apps').component('tavrinAppName', {
  template: `<b class="tavrin-bold-text" tav-bind="app$.shortName ? 'Tavrin' : app$.name"></b
    ><span tav-if="app$.shortName" tav-bind="' ' + app$.shortName"></span>`,
  controller: inject(
    ['$attrs', '$scope', 'TavrinControlsShared', 'globals', 'tavgularComponentBindings'],
    ($attrs, $scope, { apps }, globals, tavgularComponentBindings) => {
      // The default applies only if the helper returns no `appType$`. It wraps the current
      // edition's type in an observable, so the line below can treat both cases alike.
      const { appType$ = ObservableValue(globals.appType) } = tavgularComponentBindings<{ appType$?: ReadOnlyObservableValue<AppType> }>(
        $scope,
        $attrs,
        { appType$: '?$' },
      );
      expose($scope, { app$: computed($scope, [appType$], (appType: AppType) => apps[appType]) });
    },
  ),
});
