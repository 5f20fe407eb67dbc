import type { Injector } from '../framework/injectables';
import { viewTypes } from '../shared/constants/views';
import type { ListElement } from '../shared/records';
import { dependsOnElement } from '../shared/utils/views/elementDependency';

/** Loads the forms that ask for a field. Without it, nobody can fill them in. */
export const loadFormsAskingFor = ($injector: Injector, element: ListElement) =>
  $injector
    .get('TavrinStore')
    .listViews({ listId: element.listId })
    .load()
    .then((views) => views.filter((view) => view.type === viewTypes.FORM && dependsOnElement(view, element)));

/** Archives a field if the user agrees. Returns whether it was archived. The store reports failures. */
export async function archiveField($injector: Injector, element: ListElement): Promise<boolean> {
  const TavrinStore = $injector.get('TavrinStore');
  const { listId, uuid } = element;
  try {
    await $injector.get('TavrinConfirmService').confirmDeprecateElement(element, loadFormsAskingFor($injector, element));
    await TavrinStore.dispatch(TavrinStore.element({ listId, uuid }).deprecate());
    return true;
  } catch {
    return false;
  }
}
