import { offerDrafts } from '../../../binding/texts/offerDrafts';
import type { Injector } from '../../../framework/injectables';
import type { List } from '../../../shared/records';
import { closeDialogs } from './closeDialogs';

/**
 * Closes the dialogs about a list that was lost, tells the user which one it was, and offers to copy what they have not saved.
 */
export async function explainLoss($injector: Injector, list: List) {
  await closeDialogs($injector, list.id);
  const name = $injector.get('SharedAppLogic').getListName(list);
  const ToastService = $injector.get('ToastService');
  ToastService.create({
    type: ToastService.WARNING,
    title: $injector.get('$translate').instant('LIST_PAGE.LOST', { name }),
    showOkayButton: true,
  });
  offerDrafts($injector, ({ listId }) => listId === list.id, name);
}
