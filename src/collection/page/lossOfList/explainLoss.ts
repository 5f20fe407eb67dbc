import { offerLostTexts } from '../../../binding/texts/lostTexts';
import { readTyped } from '../../../binding/texts/readTyped';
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
  const { get, getKeys, remove } = $injector.get('TextDrafts');
  const drafts = getKeys().filter((key) => typeof key !== 'string' && key.listId === list.id);
  offerLostTexts(
    $injector,
    name,
    drafts.map((key) => readTyped(get(key))),
  );
  drafts.forEach(remove);
}
