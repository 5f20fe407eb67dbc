/*
 * Registers a function that takes an object with a list, shows an alert with the list's name in
 * its text, and returns the result of that alert.
 */
import { type Injectables, inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

lazyModule('tavrin.forms.onboarding').factory(
  'FormsOnboardingFlow',
  inject(
    ['$translate', 'TavrinConfirmService'],
    ($translate, TavrinConfirmService): Injectables['FormsOnboardingFlow'] =>
      ({ list }) =>
        TavrinConfirmService.alert({
          title: $translate.instant('FORMS.ONBOARDING.TITLE'),
          text: $translate.instant('FORMS.ONBOARDING.TEXT', { name: list.name }),
          okButtonText: $translate.instant('BUTTONS.GOT_IT'),
        }),
  ),
);
