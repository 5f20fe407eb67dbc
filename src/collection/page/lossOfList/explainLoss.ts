import { getFocused } from '../../../binding/focus';
import type { Injector } from '../../../framework/injectables';
import type { List } from '../../../shared/records';

function readTypedText(): string {
  const focused = getFocused() as HTMLElement | null;
  if (!focused?.matches(':read-write:not([type="search"], [type="password"])')) return '';
  return ('value' in focused ? String(focused.value) : focused.innerText).trim();
}

/** Names the list, and gives the text under the cursor back. */
export function explainLoss($injector: Injector, list: List) {
  const { instant } = $injector.get('$translate');
  const ToastService = $injector.get('ToastService');
  const name = $injector.get('SharedAppLogic').getListName(list);
  const text = readTypedText();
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
