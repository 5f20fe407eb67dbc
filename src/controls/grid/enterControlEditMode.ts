import { hasRight } from '../../binding/followRight';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { ElementCategoryName } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import type { OpenValueDialog } from '../contracts';
import { getTextType } from './clipboardValues';

lazyModule('tavrin.controls.grid').factory(
  'enterControlEditMode',
  inject(['$translate', 'TavrinStore', 'ValueDialogs'], ($translate, TavrinStore, dialogs) => async (cell) => {
    const target = { ...cell, listEntry: TavrinStore.withOwnChanges(cell.listEntry) };
    const { list, listEntry, listElement } = target;
    const openControl = () => dialogs.control({ ...target, addsIfEmpty: true });

    const editors: Partial<Record<ElementCategoryName, () => OpenValueDialog>> = {
      Textfield: () =>
        dialogs.text({
          ...target,
          text: getEntryValue(listEntry, listElement, 'text') ?? '',
          textType: getTextType({ listEntry, listElement }),
          isQuickEdit: true,
        }),
      Link: () => dialogs.line(target),
      Number: () => dialogs.line(target),
      Date: () => dialogs.date(target),
      Categories: () => dialogs.categories(target),
      Persons: openControl,
      References: openControl,
      Dependencies: openControl,
      Subentries: () => dialogs.control({ ...target, title: $translate.instant('ELEMENTCATEGORIES.REFERENCES'), addsIfEmpty: false }),
      Files: () => dialogs.control({ ...target, title: $translate.instant('ELEMENTCATEGORIES.FILES'), addsIfEmpty: true }),
    };
    const open = editors[getElementCategoryName(listElement, TavrinStore.getEcMap())];
    if (!open) return true;
    if (!(await hasRight(TavrinStore, list, 'updateListEntries'))) return false;
    open();
    return true;
  }),
);
