import type { Injector } from '../framework/injectables';
import type { ListElement } from '../shared/records';
import { path } from '../shared/urls';

/** Makes a field the title of all entries. Asks first if it is hidden from somebody, because everybody sees titles. The store reports failures. */
export async function makeTitle($injector: Injector, element: ListElement): Promise<void> {
  const [$translate, TavrinStore] = [$injector.get('$translate'), $injector.get('TavrinStore')];
  const { listId, uuid, name } = element;
  const mayBeHidden = await $injector
    .get('TavrinRest')
    .get<boolean>(path`lists/${listId}/elements/${uuid}/is-hidden`, undefined, { timeout: 3000 })
    // offline and on a line that hangs, it is not known
    .catch(() => true);
  const question = {
    title: $translate.instant('DETAILS_VIEW.HIDDEN_TITLE_CONFIRMATION.TITLE', { element: name }),
    text: $translate.instant('DETAILS_VIEW.HIDDEN_TITLE_CONFIRMATION.TEXT'),
    okButtonText: $translate.instant('TABLE_VIEW.HEADER_CELL.SET_PRIMARY'),
  };
  if (mayBeHidden && !(await $injector.get('TavrinConfirmService').confirmAsBoolean(question))) return;
  await TavrinStore.dispatch(TavrinStore.element({ listId, uuid }).setAsPrimary());
}
