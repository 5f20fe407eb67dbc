import type { NamedObservables, NamedValuesOf, ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { type Injector, inject } from '../../framework/injectables';
import type { ElementData } from '../../shared/records';
import type { FormControl } from '../contracts';

function connect($injector: Injector, scope: angular.IScope, attributes: angular.IAttributes) {
  const { control$ } = $injector.get('tavgularComponentBindings')<{ control$: Observable<FormControl> }>(scope, attributes, {
    control$: '=',
  });
  const update = (changes: Partial<FormControl>) => control$.setValue({ ...control$.getValue(), ...changes });
  expose(scope, { control$, update });

  return {
    scope,
    control$,
    /** The control as it was when the settings were opened. */
    control: control$.getValue(),
    update,
    /** Changes the field. The dialog saves it on submit. */
    updateElementData(changes: ElementData) {
      const { element } = control$.getValue();
      if (element) update({ element: { ...element, elementData: { ...element.elementData, ...changes } } });
    },
    /** Writes all of these settings together when one of them changes. */
    writeTogether<Settings extends NamedObservables>(
      settings: Settings,
      toChanges: (values: NamedValuesOf<Settings>) => Partial<FormControl>,
    ) {
      onScopeEnd(
        scope,
        ObservableValue.onChange(settings, (values) => update(toChanges(values))),
      );
    },
    translate: $injector.get('$translate').instant,
    SelectDialog: $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog'),
  };
}

type SettingsConnection = ReturnType<typeof connect>;

/** Makes the controller of a control type's settings. Adds `control$` and `update` to the scope for its template. */
export const settingsController = (start: (connection: SettingsConnection, $injector: Injector) => void) =>
  inject(['$attrs', '$injector', '$scope'], ($attrs, $injector, $scope) => {
    start(connect($injector, $scope, $attrs), $injector);
  });
