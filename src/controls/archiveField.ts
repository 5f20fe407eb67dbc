import type { Injector } from '../framework/injectables';
import { viewTypes } from '../shared/constants/views';
import type { ListElement } from '../shared/records';
import { dependsOnElement } from '../shared/utils/views/elementDependency';

/** Archives a field if the user agrees. Returns whether it was archived. The store reports failures. */
export async function archiveField($injector: Injector, element: ListElement): Promise<boolean> {
  const TavrinStore = $injector.get('TavrinStore');
  const { listId, uuid } = element;
  const forms = TavrinStore.listViews({ listId })
    .load()
    .then((views) => views.filter((view) => view.type === viewTypes.FORM && dependsOnElement(view, element)));
  try {
    await $injector.get('TavrinConfirmService').confirmDeprecateElement(element, forms);
    await TavrinStore.dispatch(TavrinStore.element({ listId, uuid }).deprecate());
    return true;
  } catch {
    return false;
  }
}
