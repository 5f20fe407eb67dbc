import type { Injector } from '../../framework/injectables';

/** Makes the question that is asked before the Back button of the browser or the phone discards a half-filled form. */
export const makeConfirmDiscard = ($injector: Injector) => () => {
  const translate = $injector.get('$translate').instant;
  return $injector.get('TavrinConfirmService').confirmAsBoolean({
    title: translate('CONFIRM_DISCARDING_TEXT'),
    okButtonText: translate('BUTTONS.DISCARD'),
    okButtonClass: 'tavrin-button-danger',
  });
};
