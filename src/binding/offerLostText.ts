import type { Injector } from '../framework/injectables';

/** The fields of a toast with a text that exists nowhere else. It stays until the user has copied the text or presses "OK". */
export const offerToCopy = ($injector: Injector, text: string) => ({
  message: text,
  onClick: false as const,
  waitsForTyping: true,
  showOkayButton: true,
  showCustomButton: true,
  customButtonText: $injector.get('$translate').instant('BUTTONS.COPY_TO_CLIPBOARD'),
  onCustomButtonClicked: async (_event: unknown, toast: { dismiss(): void }) => {
    if (await $injector.get('utils').copyToClipboardWithToast(text)) toast.dismiss();
  },
});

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
  // only at the start of a line, because any message may contain a number
  const shown = ToastService.toasts$.getValue().find(({ message }) => `\n${message}`.includes(`\n${text}`));
  return shown ?? ToastService.create({ type: 'warning', title, ...further, ...offerToCopy($injector, text) });
}
