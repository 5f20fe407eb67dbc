/*
 * Registers a read-only chip with the icon and title of a placeholder. The chip's CSS modifier is
 * computed from the placeholder and follows it when it changes.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed, expose } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { Placeholder } from '../contracts';

interface Bindings {
  /**
   * Null or undefined stands for a placeholder that is not known yet, and is drawn as loading.
   */
  placeholder$: ReadOnlyObservableValue<Placeholder | null | undefined>;
}

const className = 'tavrin-automation__template-expression-placeholder';

/**
 * The order of the tests matters: a placeholder with isUnset and no expression gets --unset,
 * because that test runs before the one for --invalid. One with an expression gets no modifier.
 */
function getModifier(placeholder: Placeholder | null | undefined) {
  if (!placeholder) return `${className}--loading`;
  if (placeholder.isUnset) return `${className}--unset`;
  return placeholder.expression ? '' : `${className}--invalid`;
}

/** Shows a chip that represents data of an earlier step. */
lazyModule('tavrin.automations').component('tavrinAutomationPlaceholderLabel', {
  template: `<span class="${className}" tav-class="modifier$" tav-attr="{ title: placeholder$.title }"
    ><i tav-class="placeholder$.icon" aria-hidden="true"></i><span class="tavrin-one-line-ellipsis" tav-bind="placeholder$.title"></span></span>`,
  controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
    const { placeholder$ } = tavgularComponentBindings<Bindings>($scope, $attrs, { placeholder$: '$' });
    expose($scope, { placeholder$, modifier$: computed($scope, [placeholder$], getModifier) });
  }),
});
