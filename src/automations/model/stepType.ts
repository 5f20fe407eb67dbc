/*
 * Connects the row that shows a step type with a dialog for choosing another. The parent supplies
 * the row, the dialog and the callback. A choice is only reported to it, so the row changes when
 * the parent updates `typeRow$`.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { TextId } from '../../shared/textIds';
import type { DialogHandle } from '../../ui/contracts';
import type { TypeOption } from '../contracts';

interface Bindings {
  titleId: TextId;
  typeRow$: ReadOnlyObservableValue<{ title: string; icon: string; description: string }>;
  getDialog(): DialogHandle<TypeOption>;
  /**
   * `locals` names the values that the expression in the attribute of the parent can use, here
   * `result`.
   */
  onChosen(locals: { result: TypeOption | null }): void;
}

/** Shows the type of a trigger or action. The user can select another one. */
lazyModule('tavrin.automations').component('tavrinAutomationStepType', {
  templateUrl: '/lazy-modules/tavrin.automations/step-type',
  controller: inject(
    ['$attrs', '$scope', '$translate', 'tavgularComponentBindings'],
    ($attrs, $scope, $translate, tavgularComponentBindings) => {
      // `onChosen` stays in `bound` because the scope gets a function of the same name with
      // another signature.
      const { titleId, typeRow$, getDialog, ...bound } = tavgularComponentBindings<Bindings>($scope, $attrs, {
        titleId: '@',
        typeRow$: '<',
        getDialog: '&',
        onChosen: '&',
      });
      expose($scope, {
        title: $translate.instant(titleId),
        typeRow$,
        getDialog,
        // Lets the template pass the bare result. Null is passed on too, so the parent has to deal
        // with it.
        onChosen: (result: TypeOption | null) => bound.onChosen({ result }),
      });
    },
  ),
});
