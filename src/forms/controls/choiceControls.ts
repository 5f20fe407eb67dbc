import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { lazyModule } from '../../framework/modules';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { controlController } from '../frame/connectControl';
import { customChoiceKey, formatChoice, parseChoice } from './rules';

lazyModule('tavrin.forms')
  .component('tavrinFormViewMultipleChoiceTextInputControl', {
    templateUrl: '/lazy-modules/tavrin.forms/controls/multiple-choice',
    controller: controlController(({ scope, control, readText, write, demand }) => {
      const initial = parseChoice(control, readText('text'));
      const chosenKeys$ = ObservableValue(initial.keys);
      const customText$ = ObservableValue(initial.customText);

      function setChosen(key: string, isChosen: boolean) {
        const keys = chosenKeys$.getValue();
        if (keys.includes(key) === isChosen) return;
        if (isChosen) chosenKeys$.setValue(control.multiple ? [...keys, key] : [key]);
        else chosenKeys$.setValue(keys.filter((other) => other !== key));
      }

      onScopeEnd(
        scope,
        customText$.onChange((text) => setChosen(customChoiceKey, text !== '')),
        ObservableValue.stream([chosenKeys$, customText$], (keys, customText) =>
          write({ text: formatChoice(control, { keys, customText }) }),
        ),
      );
      expose(scope, {
        chosenKeys$,
        customText$,
        customChoiceKey,
        errorMessage$: computed(scope, [chosenKeys$], (keys) => demand(keys.length)),
        toggle: (key: string) => setChosen(key, !chosenKeys$.getValue().includes(key)),
      });
    }),
  })

  .component('tavrinFormViewCheckboxInputControl', {
    templateUrl: '/lazy-modules/tavrin.forms/controls/checkbox-input',
    controller: controlController(({ scope, control, element, memory, resultEntry$, read, write, demand }) => {
      const valueKey = entryValueKey(element, 'checked');
      if (control.defaultValue === true && !memory?.answeredKeys.has(valueKey)) write({ checked: true });
      const isChecked$ = computed(scope, [resultEntry$], () => read('checked') === true);
      expose(scope, {
        isChecked$,
        errorMessage$: computed(scope, [isChecked$], demand),
        toggle() {
          memory?.answeredKeys.add(valueKey);
          write({ checked: !isChecked$.getValue() });
        },
      });
    }),
  });
