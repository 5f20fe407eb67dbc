/*
 * Registers the settings for checkbox, persons, multiple choice and categories controls. The first
 * two need nothing beyond what settingsController puts on the scope. Multiple choice edits its own
 * copy of the options and writes it back after each change. Categories derives its lists from the
 * control and writes to either the control or its field, so the lists follow from those writes.
 */
import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { lazyModule } from '../../framework/modules';
import { finishTypingEvent } from '../../shared/constants/finishTypingEvent';
import type { PredefinedCategory } from '../../shared/records';
import type { DragAndDropConfiguration, ModelDrop } from '../../ui/contracts';
import type { ChoiceOption } from '../contracts';
import { settingsController } from './connectSettings';

lazyModule('tavrin.forms.settings')
  .component('tavrinFormViewCheckboxInputControlSettings', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/checkbox-input',
    controller: settingsController(() => {}),
  })

  .component('tavrinFormViewPersonsInputControlSettings', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/persons-input',
    controller: settingsController(() => {}),
  })

  .component('tavrinFormViewMultipleChoiceTextInputControlSettings', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/multiple-choice',
    controller: settingsController(({ scope, control, update }) => {
      // a copy, because dragging reorders the array in place
      const options$ = ObservableValue([...(control.options ?? [])]);
      const newOption$ = ObservableValue('');
      // Adding, renaming, removing and dropping all set options$, and this one subscription
      // carries them to the control. It passes on another copy, so that a later drag can't reorder
      // the control's own array.
      onScopeEnd(
        scope,
        options$.onChange((options) => update({ options: [...options] })),
      );

      // Typing " Red " adds an option with the title and value "Red" and a new key. Blank text
      // adds nothing, but the input is emptied either way.
      function addOption() {
        const title = newOption$.getValue().trim();
        if (title) options$.setValue([...options$.getValue(), { key: createUuid(), title, value: title }]);
        newOption$.setValue('');
      }
      scope.$on(finishTypingEvent, addOption);

      expose(scope, {
        options$,
        newOption$,
        addOption,
        optionsDragAndDrop: {
          name: 'tavrin-form-options-dnd',
          options: { axis: 'y' },
          on: { 'drop-model': (_event, _item, _target, _source, { target }: ModelDrop<ChoiceOption>) => options$.setValue([...target]) },
        } satisfies DragAndDropConfiguration,
        // The key stays the same while title and value change together, so the option can still be
        // found by its key.
        renameOption(key: string, title: string) {
          // ignore an empty text, because such an option could be neither seen nor clicked
          if (title) options$.setValue(options$.getValue().map((option) => (option.key === key ? { key, title, value: title } : option)));
        },
        removeOption: (key: string) => options$.setValue(options$.getValue().filter((option) => option.key !== key)),
      });
    }),
  })

  .component('tavrinFormViewCategoriesInputControlSettings', {
    templateUrl: '/lazy-modules/tavrin.forms.settings/categories-input',
    controller: settingsController(({ scope, control, control$, update, updateElementData, translate }, $injector) => {
      const tavrinLazyLoad = $injector.get('tavrinLazyLoad');
      const isEditorLoaded$ = ObservableValue(false);
      // Until the editor's module has loaded, the flag stays false. If loading fails, the error is
      // logged and the flag never turns true.
      tavrinLazyLoad.load('tavrin.controls.settings').then(() => isEditorLoaded$.setValue(true), console.error);

      // never restrict an existing field to one label, because its entries may have several
      const multiple$ = computed(scope, [control$], ({ multiple }) => Boolean(multiple));
      // A new field follows the control in both directions. An existing one is only ever widened:
      // if the control allows several and the field says false, the field becomes true, but a
      // control with one choice leaves it alone.
      function matchElement() {
        const { element, multiple = false } = control$.getValue();
        if (element?.createNew || (multiple && element?.elementData.multiple === false)) updateElementData({ multiple });
      }
      // matchElement writes to control$, from which multiple$ is derived. Deferring it keeps that
      // write out of the notification that triggered it.
      onScopeEnd(
        scope,
        multiple$.stream(() => scope.$evalAsync(matchElement)),
      );

      // Deprecated categories are left out here, and so can't be picked as defaults, while
      // initialCategories still includes them.
      const categories$ = computed(scope, [control$], ({ element }) =>
        (element?.elementData.predefinedCategories ?? []).filter(({ deprecated_at }) => !deprecated_at),
      );
      // The default is stored as a list of uuids. Any other kind of value, and uuids without a
      // current category, count as not selected.
      const defaults$ = computed(scope, [control$], ({ defaultValue }) =>
        categories$.getValue().filter(({ uuid }) => Array.isArray(defaultValue) && defaultValue.includes(uuid)),
      );

      expose(scope, {
        isEditorLoaded$,
        initialCategories: control.element?.elementData.predefinedCategories ?? [],
        categories$,
        defaultNames$: computed(scope, [defaults$], (defaults) => defaults.map(({ name }) => name).join(', ')),
        onCategoriesChanged: (predefinedCategories: PredefinedCategory[]) => updateElementData({ predefinedCategories }),
        getDefaultCategoriesSelectionDialog: () =>
          tavrinLazyLoad.makeDialog(
            'tavrin.dialogs',
            'TavrinUiMultiSelectDialog',
          )({
            title: translate('DEFAULT'),
            options: categories$.getValue(),
            key: 'uuid',
            displayKey: 'name',
            initialOptions: defaults$.getValue(),
            allowEmptySelection: true,
            showHeader: true,
          }),
        // Stores only the uuids, so a renamed category shows its new name among the defaults. An
        // empty selection is stored as an empty list.
        onDefaultCategoriesSelected: (categories: PredefinedCategory[]) => update({ defaultValue: categories.map(({ uuid }) => uuid) }),
      });
    }),
  });
