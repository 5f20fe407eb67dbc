/*
 * Opens the editor that suits the field of a grid cell. The user's own changes are merged into the
 * entry first, then the category of the field selects a dialog, and the right to update entries is
 * checked last, just before that dialog opens. The promise gives false only if the right is not
 * granted, and it does not wait until the dialog is closed.
 */
import { hasRight } from '../../binding/followRight';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ElementCategoryName } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import type { OpenValueDialog } from '../contracts';

lazyModule('tavrin.controls.grid').factory(
  'enterControlEditMode',
  inject(['$translate', 'TavrinStore', 'ValueDialogs'], ($translate, TavrinStore, dialogs) => async (cell) => {
    const target = { ...cell, listEntry: TavrinStore.withOwnChanges(cell.listEntry) };
    const { list, listElement } = target;
    const openControl = () => dialogs.control({ ...target, addsIfEmpty: true });

    const editors: Partial<Record<ElementCategoryName, () => OpenValueDialog>> = {
      Textfield: () => dialogs.text(target),
      Date: () => dialogs.date(target),
      Categories: () => dialogs.categories(target),
      Persons: openControl,
      References: openControl,
      Dependencies: openControl,
      Subentries: () => dialogs.control({ ...target, title: $translate.instant('ELEMENTCATEGORIES.REFERENCES'), addsIfEmpty: false }),
      Files: () => dialogs.control({ ...target, title: $translate.instant('ELEMENTCATEGORIES.FILES'), addsIfEmpty: true }),
    };
    const open = editors[getElementCategoryName(listElement, TavrinStore.getEcMap())];
    // A category that is not in the table, such as a number, gives true without any question about
    // rights.
    if (!open) return true;
    if (!(await hasRight(TavrinStore, list, 'updateListEntries'))) return false;
    open();
    return true;
  }),
);
