import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { DialogHandle } from '../../ui/contracts';

interface Bindings {
  getPanel(): DialogHandle;
  count$: ReadOnlyObservableValue<number>;
  /** The panel can be docked if it has a key. */
  dockKey?: string;
}

/** Opens the panel of unconnected entries, and shows how many there are. */
lazyModule('tavrin.viewModi.entriesPanel').component('tavrinUnconnectedEntriesToggle', {
  templateUrl: '/templates/viewModi/unconnected-entries-toggle',
  controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
    const { getPanel, count$, dockKey } = tavgularComponentBindings<Bindings>($scope, $attrs, {
      getPanel: '&',
      count$: '<',
      dockKey: '?@',
    });
    expose($scope, { getPanel, count$, dockKey });
  }),
});
