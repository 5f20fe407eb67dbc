import type { Injector } from '../../../framework/injectables';
import { reasonsToCloseDialog } from '../../../shared/constants/dialogs';
import { wait } from '../../../shared/utils/wait';

/** A dialog that saves when it closes may wait for the server. The explanation does not wait any longer for it. */
const MAX_CLOSING_MS = 1000;

/** Closes the dialogs about a list that the user has lost. They offer what was typed into them. */
export async function closeDialogs($injector: Injector, listId: number): Promise<void> {
  const containers = $injector.get('TavrinUiDialogService').openDialogContainers$.getValue();
  const closing: PromiseLike<void>[] = [];
  for (const { controller } of containers.toReversed()) {
    // an open menu would keep the page of the list open
    const isMenu = controller.mode$.getValue() === 'dropdown' && controller.getTypedTexts().length === 0;
    const page = controller.allDialogs$.getValue().find((dialog) => isMenu || dialog.listId === listId);
    // docked dialogs belong to the page
    if (!page || controller.docked$.getValue()) continue;
    closing.push(controller.cancelDialog(page, reasonsToCloseDialog.listLost));
  }
  await Promise.race([Promise.all(closing), wait(MAX_CLOSING_MS)]);
}
