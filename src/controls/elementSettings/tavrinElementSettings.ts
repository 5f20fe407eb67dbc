/*
 * Chooses the settings editor that fits the type of the current field, and compiles it into the
 * component. Whenever the field or the editor name changes, the previous editor is destroyed and a
 * new one gets its own child scope. The values are put on that scope, and the attributes of the
 * new tag refer to them by name.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { lazyModule } from '../../framework/modules';
import type { ElementCategoryName, List, ListElement } from '../../shared/records';
import type { MigrationParameters } from './settingsEditor';

/**
 * The tags must match the directives registered in this module, in kebab case. A type without an
 * entry shows no editor.
 */
const editors: Partial<Record<ElementCategoryName, string>> = {
  Textfield: 'kelbro-ui-textfield-settings',
  Date: 'kelbro-ui-date-settings',
  Checkbox: 'kelbro-ui-checkbox-settings',
  Link: 'kelbro-ui-link-settings',
  Categories: 'kelbro-ui-categories-settings',
  Number: 'kelbro-ui-numbertextfield-settings',
  Formula: 'kelbro-ui-formula-settings',
  Persons: 'kelbro-ui-persons-settings',
  Files: 'kelbro-ui-files-settings',
  References: 'kelbro-ui-references-settings',
  Subentries: 'kelbro-ui-subentries-settings',
};

interface Bindings {
  element$: ReadOnlyObservableValue<ListElement | null | undefined>;
  list: List;
  elements: readonly ListElement[];
  needsMigration$?: ReadOnlyObservableValue<boolean>;
  migrationParameters?: MigrationParameters;
  /** Replaces the default editor of the field's type. */
  editorName$?: ReadOnlyObservableValue<string | null | undefined>;
  /** "add" for a new field. */
  modus?: string;
}

/** Shows the settings editor for the field's type. It is created again for every field. */
lazyModule('tavrin.controls.settings').component('tavrinElementSettings', {
  controller: inject(
    ['$attrs', '$compile', '$element', '$scope', 'tavgularComponentBindings', 'TavrinStore'],
    ($attrs, $compile, $element, $scope, tavgularComponentBindings, TavrinStore) => {
      const bindings = tavgularComponentBindings<Bindings>($scope, $attrs, {
        element$: '$',
        list: '*',
        elements: '*',
        needsMigration$: '?$',
        migrationParameters: '*',
        editorName$: '?$',
        modus: '@',
      });
      let current: angular.IScope | undefined;

      function draw(element: ListElement | null | undefined) {
        // Ends the listeners of the previous editor before its markup goes. Otherwise they would
        // live on until the whole component ends.
        current?.$destroy();
        $element.empty();
        const elementcategory = element && TavrinStore.getEcMap()[element.elementcategory];
        // A given editor name wins over the type. Null and undefined fall back to it.
        const tag = bindings.editorName$?.getValue() ?? (elementcategory && editors[elementcategory.name]);
        if (!tag) return;
        // The flag for conversions is read only here. It is not part of the stream below, so a
        // change of it alone does not draw again.
        current = Object.assign($scope.$new(), {
          ...bindings,
          element,
          elementcategory,
          needsMigration: Boolean(bindings.needsMigration$?.getValue()),
          elementcategories: Object.values(TavrinStore.getEcMap()),
        });
        const editor = jQuery(document.createElement(tag));
        // Each attribute holds an expression for the child scope, for example
        // needs-migration="needsMigration". The editors have isolated scopes and would not see
        // these values otherwise.
        const names = ['element', 'elementcategory', 'list', 'elements', 'needs-migration', 'migration-parameters', 'elementcategories'];
        for (const name of names)
          editor.attr(
            name,
            name.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase()),
          );
        // Bound as text and not as an expression, so the value itself is written.
        if (bindings.modus) editor.attr('modus', bindings.modus);
        $element.append($compile(editor)(current));
      }
      onScopeEnd($scope, ObservableValue.stream([bindings.element$, bindings.editorName$], draw));
    },
  ),
});
