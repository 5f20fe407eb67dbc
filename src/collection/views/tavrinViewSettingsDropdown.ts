/*
 * Lets a template open ViewSettingsDialog for a given list and view, and passes on whether the
 * dialog shows the name and offers deletion.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { List } from '../../shared/records';
import type { ViewModel } from '../../workspaces/contracts';

interface Bindings {
  list$: ReadOnlyObservableValue<List>;
  view$: ReadOnlyObservableValue<ViewModel>;
  showName$?: ReadOnlyObservableValue<boolean>;
  offerDelete$?: ReadOnlyObservableValue<boolean>;
}

/** A button that opens the settings of a view. */
module('tavrin.viewModi').component('tavrinViewSettingsDropdown', {
  templateUrl: '/templates/viewModi/tavrin-view-settings-dropdown',
  controller: inject(
    ['$attrs', '$scope', 'tavgularComponentBindings', 'tavrinLazyLoad'],
    ($attrs, $scope, tavgularComponentBindings, tavrinLazyLoad) => {
      const { list$, view$, showName$, offerDelete$ } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        list$: '<',
        view$: '<',
        showName$: '?$',
        offerDelete$: '?$',
      });
      expose($scope, {
        // The bindings are read when the dialog is requested, so it gets the list and view of that
        // moment. Both flags default to true if the attribute is absent or has no value yet, while
        // an explicit false is kept.
        getViewSettingsDialog: () =>
          tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'ViewSettingsDialog',
          )({
            list: list$.getValue(),
            view: view$.getValue(),
            showName: showName$?.getValue() ?? true,
            offerDelete: offerDelete$?.getValue() ?? true,
          }),
      });
    },
  ),
});
