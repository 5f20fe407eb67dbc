/*
 * Registers the input with which a step sets fixed labels for a categories field. The ids in the
 * expression determine which options are offered and which are chosen, and the dialog starts from
 * these. Its result is reported as a new expression and is not stored here.
 */
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { buildCategoriesElementValueExpression, getConstantArray } from '../../shared/automations/expressions';
import type { PredefinedCategory } from '../../shared/records';
import { makeSelectDialog } from '../model/editing';
import { bindValueInput } from './valueInput';

lazyModule('tavrin.automations').component('tavrinAutomationCategoriesElementValueInput', {
  templateUrl: '/lazy-modules/tavrin.automations/categories-element-value-input',
  controller: inject(
    ['$attrs', '$injector', '$scope', '$translate', 'tavrinLazyLoad'],
    ($attrs, $injector, $scope, $translate, { makeDialog }) => {
      const { element$, expression$, report } = bindValueInput($scope, $attrs, $injector);
      const ids$ = computed($scope, [expression$], (expression) => getConstantArray<number>(expression?.categories));
      // A label that was removed from the field stays visible here until the user replaces it.
      const options$ = computed($scope, [element$, ids$], ({ elementData }, ids) =>
        ((elementData.predefinedCategories ?? []) as PredefinedCategory[]).filter(
          ({ id, deprecated_at }) => !deprecated_at || ids.includes(id),
        ),
      );
      // Keeps the order of the ids, not that of the options. An id without an option is left out:
      // ids 5 and 9 with an option only for 9 give just that one.
      const chosen$ = computed($scope, [ids$, options$], (ids, options) =>
        ids.flatMap((id) => options.find((option) => option.id === id) ?? []),
      );

      expose($scope, {
        isEmpty$: computed($scope, [chosen$], (chosen) => chosen.length === 0),
        formatted$: computed(
          $scope,
          [chosen$],
          (chosen) => chosen.map(({ name }) => name).join(', ') || $translate.instant('BUTTONS.SELECT'),
        ),
        getCategoriesDialog() {
          const { name: title, elementData } = element$.getValue();
          const chosen = chosen$.getValue();
          const common = { title, key: 'id', displayKey: 'name', options: options$.getValue() };
          // A field for a single label preselects the first chosen one, and `nullable` lets the
          // user clear it. The dialog for several labels allows an empty selection for the same
          // purpose.
          if (!elementData.multiple) return makeSelectDialog($injector, { ...common, initialOption: chosen[0] ?? null, nullable: true });
          const makeMultiSelect = makeDialog('tavrin.dialogs', 'TavrinUiMultiSelectDialog');
          return makeMultiSelect({ ...common, initialOptions: chosen, allowEmptySelection: true, showHeader: true });
        },
        // Accepts the results of both dialogs. Null becomes an empty list of ids, a single label
        // with id 4 becomes `[4]`, and an array is flattened into the ids of its labels.
        setCategories: (result: PredefinedCategory | PredefinedCategory[] | null) =>
          report(buildCategoriesElementValueExpression([result ?? []].flat().map(({ id }) => id))),
      });
    },
  ),
});
