import { drawElement, drawIcon } from '../../../binding/utils/drawElement';
import type { Injector } from '../../../framework/injectables';
import { textTypes } from '../../../shared/constants/texts';
import type { TextType } from '../../../shared/records';
import { toOpenableUrl } from '../../../shared/urls';
import { entryTextPlace } from '../../../shared/utils/entries/entryValue';
import type { CellEditor, TableCell } from './tableCell';

/** Draws a button without a tab stop, since keyboard users reach the same function through the cell. */
function drawButton(className: string, icon: string, title: string) {
  return Object.assign(drawElement('button', `tavrin-collection-control-button ${className}`, drawIcon(icon)), {
    type: 'button',
    tabIndex: -1,
    title,
  });
}

const isOn = ({ target }: Event, selector: string) => Boolean((target as Element).closest(selector));

export function kelbroUiTextfieldInList($injector: Injector): CellEditor {
  const isOnMobile = $injector.get('tavrinIsOnMobile');
  const fullScreenTitle = $injector.get('$translate').instant('TABLE_VIEW.OPEN_TEXT_EDITOR');
  const openDialog = (cell: TableCell, options: { text?: string; isFullScreen?: boolean } = {}) =>
    cell.showDialog((target) => $injector.get('ValueDialogs').text({ ...target, ...options }));

  function resumeDraft(cell: TableCell): boolean {
    const key = entryTextPlace(cell.listEntry, cell.element);
    const textType = cell.read('textType') ?? (cell.element.businessData?.textType as TextType | undefined) ?? textTypes.PLAIN;
    const hasDraft =
      $injector.get('TextDrafts').get(key) && $injector.get('TextEditing').hasDraft(key, { text: cell.read('text') ?? '', textType });
    if (hasDraft) openDialog(cell);
    return Boolean(hasDraft);
  }

  return {
    tag: 'kelbro-ui-textfield-in-list',
    shownParts: ['text', 'textType'],
    submitsDialog: true,

    drawExtra: ({ element, context }) =>
      element.isPrimary || isOnMobile || !context.mayEdit()
        ? undefined
        : drawButton('tavrin-control-textfield-buttonbar-fullscreen-button', 'tvi tvi-enlarge', fullScreenTitle),
    onClick(cell, event) {
      if (!isOn(event, '.tavrin-control-textfield-buttonbar-fullscreen-button')) return;
      event.preventDefault();
      const fakeListEntry = cell.context.navigation.getCurrentFakeListEntry();
      if (fakeListEntry?.uuid === cell.listEntry.uuid) void cell.context.navigation.startEntry(fakeListEntry);
      openDialog(cell, { isFullScreen: true });
    },

    resumeDraft,
    openDialog,
  };
}

export const kelbroUiNumbertextfieldInList = (): CellEditor => ({
  tag: 'kelbro-ui-numbertextfield-in-list',
  shownParts: ['number'],
});

export function kelbroUiLinkInList($injector: Injector): CellEditor {
  const openTitle = $injector.get('$translate').instant('TABLE_VIEW.OPEN_LINK');
  const getLink = (cell: TableCell) => cell.read('link') ?? '';

  return {
    tag: 'kelbro-ui-link-in-list',
    shownParts: ['link'],
    drawExtra: (cell) =>
      getLink(cell) ? drawButton('tavrin-collection-control-link-edit-container', 'tvi tvi-link', openTitle) : undefined,
    onClick(cell, event) {
      const opens =
        isOn(event, '.tavrin-collection-control-link-edit-container') || (!cell.context.mayEdit() && isOn(event, '.tavrin-link'));
      if (!opens) return;
      event.preventDefault();
      const url = toOpenableUrl(getLink(cell));
      if (url) $injector.get('TavrinUrlService').openInNewTab(url);
    },
  };
}
