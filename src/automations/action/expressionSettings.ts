/*
 * Offers a dialog with two modes and reports a change of mode to the parent. The component stores
 * nothing itself: `isStatic$` comes in through a binding, and the parent has to update it in
 * response to `onChange`.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { makeSelectDialog } from '../model/editing';

interface Bindings {
  isStatic$: ReadOnlyObservableValue<boolean>;
  onChange(locals: { isStatic: boolean }): void;
}

/**
 * The order matters, because `getModeDialog` preselects by position: index 0 if the value is
 * static, index 1 otherwise. The titles are translation ids, which are translated when the dialog
 * asks for them.
 */
const modes = [
  { id: 'static', title: 'EXPRESSION_TYPE_STATIC_TITLE', subTitle: 'EXPRESSION_TYPE_STATIC_DESCRIPTION' },
  { id: 'dynamic', title: 'EXPRESSION_TYPE_DYNAMIC_TITLE', subTitle: 'EXPRESSION_TYPE_DYNAMIC_DESCRIPTION' },
];

/** Switches between a fixed value and the result of an earlier step. */
lazyModule('tavrin.automations').component('tavrinAutomationExpressionSettings', {
  templateUrl: '/lazy-modules/tavrin.automations/expression-settings',
  controller: inject(
    ['$attrs', '$injector', '$scope', '$translate', 'tavgularComponentBindings'],
    ($attrs, $injector, $scope, $translate, tavgularComponentBindings) => {
      const { isStatic$, onChange } = tavgularComponentBindings<Bindings>($scope, $attrs, { isStatic$: '$', onChange: '&' });
      expose($scope, {
        isStatic$,
        getModeDialog: () =>
          makeSelectDialog($injector, {
            key: 'id',
            titleTranslateId: 'BUTTONS.SETTINGS',
            options: modes,
            initialOption: modes[isStatic$.getValue() ? 0 : 1],
            getTitleForOption: ({ title }) => $translate.instant(title),
            getSubTitleForOption: ({ subTitle }) => $translate.instant(subTitle),
          }),
        // Closing the dialog without a choice can pass null, which does nothing. Choosing the
        // current mode does nothing either, so the parent does not replace an existing value
        // needlessly.
        setExpressionType(mode: (typeof modes)[number] | null) {
          const isStatic = mode?.id === 'static';
          if (mode && isStatic !== isStatic$.getValue()) onChange({ isStatic });
        },
      });
    },
  ),
});
