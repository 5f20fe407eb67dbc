import { offerDrafts } from '../../../binding/texts/offerDrafts';
import type { Injector } from '../../../framework/injectables';
import { isIpAddressRefused } from '../../../shared/errorCodes';
import type { List } from '../../../shared/records';
import { tavrinSDKConstants } from '../../../shared/sdkConstants';
import { errorOf } from '../../../shared/utils/errorOf';
import { closeDialogs } from './closeDialogs';

const { CHANGES_WAIT_FOR_IP_ADDRESS } = tavrinSDKConstants.workerErrors;

/**
 * Closes the dialogs about a list that was lost, tells the user which one it was, and offers to copy what they have not saved.
 */
export async function explainLoss($injector: Injector, list: List) {
  await closeDialogs($injector, list.id);
  const name = $injector.get('SharedAppLogic').getListName(list);
  const ToastService = $injector.get('ToastService');
  const refusal = await $injector
    .get('ListModelService')
    .getList(list.id)
    .then(() => null, errorOf);
  if (isIpAddressRefused(refusal)) {
    // the list comes back, so the drafts stay
    ToastService.create({
      type: ToastService.WARNING,
      message: $injector.get('$translate').instant(`STORE.ERROR_MESSAGES.${CHANGES_WAIT_FOR_IP_ADDRESS}`),
      uniqueKey: CHANGES_WAIT_FOR_IP_ADDRESS,
      showOkayButton: true,
    });
    return;
  }
  ToastService.create({
    type: ToastService.WARNING,
    title: $injector.get('$translate').instant('LIST_PAGE.LOST', { name }),
    showOkayButton: true,
  });
  offerDrafts($injector, ({ listId }) => listId === list.id, name);
}
