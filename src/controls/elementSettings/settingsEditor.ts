import { mapValues } from 'lodash-es';
import type { ObservableValue as Observable } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ElementCategory, List, ListElement } from '../../shared/records';

/** The format in which a conversion reads texts as dates. */
export interface MigrationParameters {
  dateFormat?: string;
  timeFormat?: string;
}

interface Bindings {
  element: ListElement;
  elementcategory: ElementCategory;
  list: List;
  elements: readonly ListElement[];
  /** Whether the field is converted from another type, so that its values will be converted too. */
  needsMigration: boolean;
  migrationParameters?: MigrationParameters;
  /** "add" for a new field. */
  modus?: string;
}

type Flag = 'multiple' | 'allowInlineCreation' | 'allowSearch' | 'allowCreation' | 'showPath' | 'hasMirror' | 'highlightOverdue';

/** The scope of a settings editor, which changes the given field in place. The host saves the changes. */
interface SettingsEditor extends angular.IScope, Bindings {
  /** Adds switches for settings of the field, with the same names on the scope. */
  addSwitches<Name extends Flag>(defaults: Record<Name, boolean>): Record<Name, Switch>;
}

export interface Switch {
  isOn$: Observable<boolean>;
  toggle(): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    connectSettingsEditor: (scope: angular.IScope, attributes: angular.IAttributes) => SettingsEditor;
  }
}

lazyModule('tavrin.controls.settings').factory(
  'connectSettingsEditor',
  inject(['tavgularComponentBindings'], (tavgularComponentBindings) => (scope, attributes) => {
    const editor = scope as SettingsEditor;
    expose(
      editor,
      tavgularComponentBindings<Bindings>(scope, attributes, {
        element: '*',
        elementcategory: '*',
        list: '*',
        elements: '*',
        needsMigration: '*',
        migrationParameters: '*',
        modus: '@',
      }),
    );
    editor.element.elementData ??= {};
    editor.element.businessData ??= {};

    editor.addSwitches = (defaults) => {
      const { elementData } = editor.element;
      const switches = mapValues(defaults, (byDefault, key): Switch => {
        const name = key as Flag;
        const isOn$ = ObservableValue<boolean>(elementData[name] ?? byDefault);
        return {
          isOn$,
          toggle() {
            isOn$.setValue(!isOn$.getValue());
            elementData[name] = isOn$.getValue();
          },
        };
      });
      Object.assign(editor, switches);
      return switches;
    };
    return editor;
  }),
);

/** Creates the directive of an editor with the given template. Null means that the type has no settings. */
export const settingsDirective = (
  templateUrl: string | null,
  connect: (scope: angular.IScope, attributes: angular.IAttributes) => void,
): angular.IDirective => ({
  restrict: 'E',
  scope: {},
  ...(templateUrl ? { templateUrl } : { template: '' }),
  controller: inject(['$scope', '$attrs'], (scope, attributes) => {
    connect(scope, attributes);
  }),
});
