import { difference } from 'lodash-es';
import type { Injector } from '../framework/injectables';

/** Returns the lines of a text without surplus blanks. */
export const linesOf = (text: string): string[] => text.split('\n').flatMap((line) => line.trim().replace(/\s+/g, ' ') || []);

/** Returns whether a message offers the text already. Parts of lines do not count, because any message may contain a number. */
export const hasAllLines = (message = '', text: string): boolean => difference(linesOf(text), linesOf(message)).length === 0;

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
  const shown = ToastService.toasts$.getValue().find(({ message }) => hasAllLines(message, text));
  return shown ?? ToastService.create({ type: 'warning', title, ...further, ...offerToCopy($injector, text) });
}
