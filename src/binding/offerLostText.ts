import type { Injector } from '../framework/injectables';

/** Shows unsaved text whose field or entry was removed by somebody else, so that the user can copy it. */
export function offerLostText(
  $injector: Injector,
  title: string,
  text: string,
  further: { uniqueKey?: string; onClose?: () => unknown } = {},
) {
  return $injector.get('ToastService').create({
    type: 'warning',
    title,
    message: text,
    ...further,
    showOkayButton: true,
    showCustomButton: true,
    customButtonText: $injector.get('$translate').instant('BUTTONS.COPY_TO_CLIPBOARD'),
    onCustomButtonClicked: () => $injector.get('utils').copyToClipboardWithToast(text),
  });
}
