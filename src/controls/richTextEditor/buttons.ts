import type { TextId } from '../../shared/textIds';
import type { RichTextButtonApi } from './buttonApi';

/** The buttons above an editor, in groups. A button is shown if the editor provides its function. */
const buttonGroups: { member: keyof RichTextButtonApi; icon: string; titleId: TextId }[][] = [
  [
    { member: 'bold', icon: 'tvi tvi-bold', titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.BOLD' },
    { member: 'italic', icon: 'tvi tvi-italic', titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.ITALIC' },
    { member: 'underline', icon: 'fa fa-underline', titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.UNDERLINE' },
    { member: 'removeFormat', icon: 'fa fa-eraser', titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.REMOVE_FORMAT' },
  ],
  [
    { member: 'unorderedList', icon: 'tvi tvi-mode-list', titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.UNORDERED_LIST' },
    { member: 'orderedList', icon: 'tvi tvi-enumeration', titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.ORDERED_LIST' },
  ],
  [
    { member: 'alignLeft', icon: 'tvi tvi-alignment-left', titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.ALIGN_LEFT' },
    { member: 'alignCenter', icon: 'fa fa-align-center', titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.ALIGN_CENTER' },
    { member: 'alignRight', icon: 'fa fa-align-right', titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.ALIGN_RIGHT' },
  ],
  [
    { member: 'code', icon: 'tvi tvi-code-block', titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.CODE_BLOCK' },
    { member: 'table', icon: 'tvi tvi-table', titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.TABLE' },
  ],
  [
    { member: 'insertLink', icon: 'tvi tvi-link', titleId: 'RICH_TEXT_EDITOR.ADD_LINK.HEADING' },
    { member: 'insertImage', icon: 'fa fa-picture-o', titleId: 'RICH_TEXT_EDITOR.ADD_IMAGE.HEADING' },
    { member: 'insertTavrinInline', icon: 'tvi tvi-connected', titleId: 'RICH_TEXT_EDITOR.ADD_TAVRIN.HEADING' },
    { member: 'embedExternalLink', icon: 'tvi tvi-globe', titleId: 'RICH_TEXT_EDITOR.EMBED_EXTERNAL_LINK.HEADING' },
  ],
  [
    { member: 'undo', icon: 'tvi tvi-undo', titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.UNDO' },
    { member: 'redo', icon: 'fa fa-repeat', titleId: 'RICH_TEXT_EDITOR.BUTTON_BAR.REDO' },
  ],
];

/** Returns the groups with the buttons that the editor supports. */
export const buttonsOf = (api: RichTextButtonApi | null) =>
  buttonGroups
    .map((buttons) => ({ key: buttons[0].member, buttons: buttons.filter(({ member }) => api?.[member]) }))
    .filter(({ buttons }) => buttons.length > 0);
