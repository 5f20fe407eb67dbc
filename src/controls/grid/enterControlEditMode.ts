import { hasRight } from '../../binding/followRight';
import { holdKeysDuring } from '../../binding/keys/typeAhead';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { textTypes } from '../../shared/constants/texts';
import type { ElementCategoryName } from '../../shared/records';
import { getElementCategoryName } from '../../shared/utils/elementCategoryName';
import { getEntryValue } from '../../shared/utils/entries/entryValue';

lazyModule('tavrin.controls.grid').factory(
  'enterControlEditMode',
  inject(['$translate', 'TavrinStore', 'ValueDialogs'], ($translate, TavrinStore, dialogs) => ({ initialInput, ...cell }) => {
    const target = { ...cell, listEntry: TavrinStore.withOwnChanges(cell.listEntry) };
    const { list, listEntry, listElement } = target;
    const typed = initialInput ?? '';
    const openControl = () => dialogs.control({ ...target, addsIfEmpty: true });

    const editors: Partial<Record<ElementCategoryName, () => unknown>> = {
      Textfield: () =>
        dialogs.text({
          ...target,
          text: (getEntryValue(listEntry, listElement, 'text') ?? '') + typed,
          textType: getEntryValue(listEntry, listElement, 'textType') ?? textTypes.PLAIN,
          isQuickEdit: true,
        }),
      Link: () => dialogs.link({ ...target, link: (getEntryValue(listEntry, listElement, 'link') ?? '') + typed }),
      Number() {
        // A number may also begin with its sign or separator. The keys that follow go into the input.
        if (/^[-.,]$/.test(typed)) return dialogs.number({ ...target, number: typed });
        const number = Number.parseFloat(typed || String(getEntryValue(listEntry, listElement, 'number')));
        return dialogs.number({ ...target, number: Number.isFinite(number) ? number : null });
      },
      Date: () => dialogs.date(target),
      Categories: () => dialogs.categories(target),
      Persons: openControl,
      References: openControl,
      Dependencies: openControl,
      Subentries: () => dialogs.control({ ...target, title: $translate.instant('ELEMENTCATEGORIES.REFERENCES'), addsIfEmpty: false }),
      Files: () => dialogs.control({ ...target, title: $translate.instant('ELEMENTCATEGORIES.FILES'), addsIfEmpty: true }),
    };
    const open = editors[getElementCategoryName(listElement, TavrinStore.getEcMap())];
    // The editor is still loading, so hold the next keys for it.
    holdKeysDuring(() =>
      hasRight(TavrinStore, list, 'updateListEntries').then((mayEdit) => {
        if (mayEdit) open?.();
      }),
    );
  }),
);
