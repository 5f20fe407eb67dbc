/*
 * Draws the control that adds a column or section to a board, and carries out the addition.
 * `drawAddControl` chooses by the axis's element: categories get an inline form in place of the
 * button, anything else opens the dialog for list members. Both ways call
 * `focusNextAddedKanbanList` before they ask the store for the change.
 */
import { ignoreCancel } from '../../binding/ignoreCancel';
import { drawElement, drawIcon } from '../../binding/utils/drawElement';
import { getFocused } from '../../binding/utils/focus';
import type { ListElement } from '../../shared/records';
import { type BoardContext, classes } from './boardContext';
import { indexOfCombination } from './combinations';
import type { Axis } from './contracts';

/** Replaces the button until the category is created or the user cancels. */
function openCategoryForm({ $injector, model, focusNextAddedKanbanList }: BoardContext, axis: Axis, button: HTMLElement, label: string) {
  const input = Object.assign(drawElement('input', ''), { type: 'text', placeholder: label, ariaLabel: label });
  const create = drawElement(
    'button',
    'tavrin-ui-text-button tavrin-ui-text-button--primary',
    $injector.get('$translate').instant('BUTTONS.CREATE'),
  );
  const spinner = drawElement('span', 'tavrin-color-primary', drawIcon('tvi tvi-spinner fa-spin'));
  const form = drawElement('form', `${classes.header} tavrin-kanban-view__add-form`, input, create, spinner);
  let isOpen = true;

  function setBusy(isBusy: boolean) {
    create.hidden = isBusy;
    spinner.hidden = !isBusy;
  }

  // Runs after a success, on Escape, and when the field loses the focus while empty. Typed text
  // keeps the form open.
  function close() {
    // Removing the input blurs it.
    if (!isOpen) return;
    isOpen = false;
    form.remove();
    button.hidden = false;
  }

  async function submit() {
    const name = input.value.trim();
    // The hidden button doubles as the busy flag, so pressing Enter again during a request does
    // not create a second category.
    if (create.hidden || !name) return;
    setBusy(true);
    focusNextAddedKanbanList(axis);
    try {
      await $injector.get('createCategoryForListElement')({ listElement: model.getElement(axis) as ListElement, name });
      close();
    } catch {
      // The store reports the failure. Keep the typed name for another attempt.
      focusNextAddedKanbanList(null);
      // Brings the button back, without which `submit` would ignore the next attempt.
      setBusy(false);
    }
  }

  // Handles Enter as well as the button. Without `preventDefault` the browser would submit the
  // form itself and leave the page.
  form.addEventListener('submit', (event) => {
    event.preventDefault();
    void submit();
  });
  input.addEventListener('keydown', (event) => {
    // Keep these keys from triggering shortcuts of the list page.
    event.stopPropagation();
    if (event.key !== 'Escape') return;
    close();
    // Works only after `close`, since a hidden button cannot take the focus.
    button.focus();
  });
  // The field also loses the focus for a moment when the columns are drawn again.
  input.addEventListener('blur', () => setTimeout(() => input.value || getFocused() === input || close()));
  setBusy(false);
  button.hidden = true;
  button.after(form);
  // The input has to be in the page before it can be focused.
  input.focus({ preventScroll: true });
}

async function addMember({ $injector, model, list$, focusNextAddedKanbanList }: BoardContext, axis: Axis, toggleElement: HTMLElement) {
  const TavrinStore = $injector.get('TavrinStore');
  const list = list$.getValue();
  const mode = $injector.get('tavrinIsOnMobile') ? 'modal' : 'dropdown';
  const user: { id?: unknown } | undefined = await ignoreCancel(
    $injector.get('ShareDialogService').openListAddMemberModal({ list, mode, toggleElement }),
  );
  // Read after the dialog has closed, so that columns added in the meantime count.
  const order = model.orders[axis];
  // Ends here if the dialog gave no user, or if this user alone already has a column.
  if (typeof user?.id !== 'number' || indexOfCombination(order, [user.id]) !== -1) return;
  focusNextAddedKanbanList(axis);
  const sortOrder = TavrinStore.categorySortOrder({ listId: list.id, elementId: (model.getElement(axis) as ListElement).id });
  // The anchor is the last item of the current order, or -1 if the axis has none.
  void TavrinStore.dispatch(sortOrder.sort({ beforeAnchorId: order.at(-1) ?? -1, toSortId: [user.id] }));
}

/** Draws the button after the last column or section. It creates a category, or adds a member to the list. */
export function drawAddControl(context: BoardContext, axis: Axis): HTMLElement {
  const $translate = context.$injector.get('$translate');
  const element = context.model.getElement(axis) as ListElement;
  const isCategories = context.model.categoryOf(element).name === 'Categories';
  const label = isCategories
    ? $translate.instant(`KANBAN_VIEW.KANBAN_ACTIONS.${axis === 'x' ? 'ADD_CATEGORY' : 'ADD_SECTION'}`, { category: element.name })
    : $translate.instant('SHARE_DIALOG.ACTIONS.ADD_MEMBER_TO_LIST');

  const button = drawElement('button', classes.header, drawIcon('tvi tvi-add'), drawElement('span', 'tavrin-one-line-ellipsis', label));
  // A button's default type is `submit`, which would trigger a surrounding form.
  button.type = 'button';
  button.addEventListener('click', () => {
    if (isCategories) openCategoryForm(context, axis, button, label);
    else void addMember(context, axis, button);
  });
  return button;
}
