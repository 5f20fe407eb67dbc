import type { Injector } from '../../framework/injectables';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';

/**
 * Closes the dropdown that was opened from within the element, like a click outside of it. A click on a button behind the dropdown runs the
 * button's action first, which would miss what the user has chosen. Resolves to false if the dropdown stays open, because what was typed
 * there cannot be read.
 */
export async function closeDropdownOf(element: Element, $injector: Injector): Promise<boolean> {
  const { openDialogContainers$ } = $injector.get('TavrinUiDialogService');
  const find = () =>
    openDialogContainers$
      .getValue()
      .map(({ controller }) => controller)
      .find(({ mode$, toggleElement, isLeaving }) => {
        return mode$.getValue() === 'dropdown' && !isLeaving() && toggleElement && element.contains(toggleElement[0]);
      });
  const dropdown = find();
  const first = dropdown?.rootDialog$.getValue();
  if (!dropdown || !first) return true;
  await dropdown.cancelDialog(first, reasonsToCloseDialog.clickOutside);
  // whoever has opened the dropdown gets its result first
  await $injector.get('$timeout')();
  return !find();
}
