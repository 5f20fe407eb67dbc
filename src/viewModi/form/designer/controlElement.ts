/** Chooses the field that a control fills, and saves changes that the control's settings make to it. */

import { isEqual, omit } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import type { ControlElement, FormControl } from '../../../forms/contracts';
import type { Injector } from '../../../framework/injectables';
import type { ListElement } from '../../../shared/records';

const longestFieldName = 50;

export function bindControl(
  { element: _, elementId: __, ...control }: FormControl,
  element: ControlElement | null | undefined,
): FormControl {
  return element ? { ...control, element, ...(!element.createNew && { elementId: element.id }) } : control;
}

/** Returns an empty text if the control has neither a title nor a placeholder. */
export const suggestFieldName = ({ title, placeholder }: FormControl) =>
  [...(title || placeholder || '').split(/[\r\n]/)[0]].slice(0, longestFieldName).join('').trim();

/** The server derives the target list and its fields from `childListUUID`. */
const storedValuesOf = ({ name, description, businessData, elementData }: ListElement) => ({
  name,
  description,
  businessData,
  elementData: omit(elementData, ['childList', 'childListElements']),
});

/** Creates or updates the control's field, and binds the control to it. `original` is the control as it was when the dialog opened. */
export async function saveElementOfControl(
  $injector: Injector,
  control: FormControl,
  original: FormControl,
  listElements: readonly ListElement[],
): Promise<FormControl> {
  const TavrinStore = $injector.get('TavrinStore');
  const translate = $injector.get('$translate').instant;
  const { element, title } = control;
  if (!element) return bindControl(control, null);
  const { listId, elementcategory } = element;
  const values = storedValuesOf(element);

  if (element.createNew) {
    const name = suggestFieldName(control) || translate(TavrinStore.getEcMap()[elementcategory].translateId);
    const action = TavrinStore.elements({ listId }).create({ ...values, uuid: createUuid(), name, elementcategory });
    return bindControl(control, await TavrinStore.dispatch<ListElement>(action));
  }

  const current = listElements.find(({ id }) => id === element.id);
  // another user has deleted the field meanwhile, which the designer shows on the control
  if (!current) return control;
  if ((title !== original.title || element.id !== original.elementId) && title && title !== current.name) {
    const renames = await $injector.get('TavrinConfirmService').confirmAsBoolean({
      title: translate('RENAME_ELEMENT'),
      text: translate('RENAME_LIST_ELEMENT_CONFIRM_MESSAGE', { oldName: current.name, newName: title }),
      okButtonText: translate('BUTTONS.YES'),
      cancelButtonText: translate('BUTTONS.NO'),
    });
    if (renames) values.name = title;
  }
  if (isEqual(storedValuesOf(current), values)) return control;
  return bindControl(control, await TavrinStore.dispatch<ListElement>(TavrinStore.element({ listId, uuid: current.uuid }).update(values)));
}
