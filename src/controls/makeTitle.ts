import type { Injector } from '../framework/injectables';
import type { Access, AccessesResponse, ListElement } from '../shared/records';
import { roles } from '../shared/roles';
import { path } from '../shared/urls';

/** Whether the access shows entries, but not this field. */
function hidesField({ roleId, elementRestrictions, providerData }: Access, { id }: ListElement): boolean {
  const hasExpired = providerData?.expires_at && Date.parse(providerData.expires_at) < Date.now();
  if (!elementRestrictions || hasExpired || !roles[roleId].permissions.includes('getListEntries')) return false;
  const { mode, elementIds, deniedIds = [] } = elementRestrictions;
  return mode === 'ALLOW_LIST' ? !elementIds.includes(id) || deniedIds.includes(id) : elementIds.includes(id);
}

/** Makes a field the title of all entries. Asks first if it is hidden from somebody, because everybody sees titles. The store reports failures. */
export async function makeTitle($injector: Injector, element: ListElement): Promise<void> {
  const [$translate, TavrinStore] = [$injector.get('$translate'), $injector.get('TavrinStore')];
  const { listId, uuid, name } = element;
  const isHidden = await $injector
    .get('TavrinRest')
    .get<AccessesResponse>(path`lists/${listId}/accesses`, undefined, { timeout: 3000 })
    .then(
      ({ accesses, narrowed = [] }) => [...accesses, ...narrowed].some((access) => hidesField(access, element)),
      // offline and on a line that hangs, the accesses are not known
      () => false,
    );
  const question = {
    title: $translate.instant('DETAILS_VIEW.HIDDEN_TITLE_CONFIRMATION.TITLE', { element: name }),
    text: $translate.instant('DETAILS_VIEW.HIDDEN_TITLE_CONFIRMATION.TEXT'),
    okButtonText: $translate.instant('TABLE_VIEW.HEADER_CELL.SET_PRIMARY'),
  };
  if (isHidden && !(await $injector.get('TavrinConfirmService').confirmAsBoolean(question))) return;
  await TavrinStore.dispatch(TavrinStore.element({ listId, uuid }).setAsPrimary());
}
