import type { Injector } from '../../../framework/injectables';
import type { List } from '../../../shared/records';

/** New entries and comments that were begun in the list and not sent. Their fields keep them for a reload of the page. */
function findDrafts($injector: Injector, { id }: List): string[] {
  const { getKeys, getItem } = $injector.get('SessionStorageService');
  const isDraft = new RegExp(`^tavrin-(new-.*-${id}$|chat.*--list--${id}--.*--message$)`);
  return getKeys().flatMap((key) => (isDraft.test(key) && getItem(key)?.trim()) || []);
}

/** Names the list, and gives back what was typed there and may not be saved. */
export function explainLoss($injector: Injector, list: List, typed: string) {
  const { instant } = $injector.get('$translate');
  const ToastService = $injector.get('ToastService');
  const name = $injector.get('SharedAppLogic').getListName(list);
  const text = [...new Set([typed, ...findDrafts($injector, list)])].filter(Boolean).join('\n\n');
  return ToastService.create({
    type: ToastService.WARNING,
    title: instant('LIST_PAGE.LOST', { name }),
    showOkayButton: true,
    ...(text && {
      message: text,
      showCustomButton: true,
      customButtonText: instant('BUTTONS.COPY_TO_CLIPBOARD'),
      onCustomButtonClicked: () => $injector.get('utils').copyToClipboardWithToast(text),
    }),
  });
}
