import type { Injector } from '../framework/injectables';

/**
 * Shows unsaved text whose field or entry was removed by somebody else, so that the user can copy it. Does nothing if the text is already
 * shown, because the page and a dialog may both notice the loss.
 */
export function offerLostText(
  $injector: Injector,
  title: string,
  text: string,
  further: { uniqueKey?: string; onClose?: () => unknown } = {},
) {
  const ToastService = $injector.get('ToastService');
  const shown = ToastService.toasts$.getValue().find(({ message }) => message?.includes(text));
  if (shown) return shown;
  return ToastService.create({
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
