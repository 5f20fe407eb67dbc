import type { Injector } from '../framework/injectables';

/** Somebody else has removed the place of a text that was being written: it can still be copied. */
export function offerLostText($injector: Injector, title: string, text: string) {
  return $injector.get('ToastService').create({
    type: 'warning',
    title,
    message: text,
    showOkayButton: true,
    showCustomButton: true,
    customButtonText: $injector.get('$translate').instant('BUTTONS.COPY_TO_CLIPBOARD'),
    onCustomButtonClicked: () => $injector.get('utils').copyToClipboardWithToast(text),
  });
}
