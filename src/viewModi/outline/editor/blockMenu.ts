import { ignoreCancel } from '../../../binding/ignoreCancel';
import { textTypes } from '../../../shared/constants/texts';
import type { ListEntry } from '../../../shared/records';
import type { SheetAction } from '../../../ui/contracts';
import type { Editor } from './editor';

/** Opens the menu of a bullet. Users who may only read get the actions that change nothing. */
export function openBlockMenu({ $injector, blocks }: Editor, listEntry: ListEntry, toggleElement: Element) {
  const $translate = $injector.get('$translate');
  const entries = $injector.get('QuilloryEntriesService');
  const OutlineService = $injector.get('OutlineService');
  const pages = $injector.get('QuilloryPageService');
  const { copyToClipboardWithToast } = $injector.get('utils');
  const { mayDelete, mayEdit } = $injector.get('QuilloryCurrentNotebookService');
  const { listId, uuid } = listEntry;
  const getBranch = () => [uuid, ...entries.getDescendentUuids(listEntry)];

  async function editAsMarkdown() {
    const dialog = await $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'RichTextEditorDialog')({
      title: $translate.instant('MARKDOWN_EDITOR'),
      text: OutlineService.getLatestText(entries.find(uuid) ?? listEntry),
      textType: textTypes.MARKDOWN,
      defaultTextType: textTypes.MARKDOWN,
      allowSwitchingTextType: false,
    });
    const result = await ignoreCancel(dialog.open());
    if (result) await OutlineService.updateEntryTitle({ listEntry, title: result.text ?? '' });
  }

  const action = (id: string, icon: string, run: () => unknown): SheetAction => ({
    title: $translate.instant(id),
    iconClassNames: `tvi tvi-${icon}`,
    // The store reports a failure.
    onClick: () => Promise.resolve(run()).catch(console.warn),
  });
  const ifEditable = (...actions: SheetAction[]) => (mayEdit() ? actions : []);
  const href = $injector.get('OutlineRenderService').getHref(listEntry, { absolute: true });
  const actions = [
    action('COPY_BLOCK_REFERENCE', 'copy', () => copyToClipboardWithToast(`((${uuid}))`)),
    action('FILES.PREVIEW.COPY_LINK', 'link', () => copyToClipboardWithToast(href)),
    action('FOCUS_ON_BLOCK', 'enlarge', () => pages.openPage(listEntry)),
    action('OPEN_IN_SIDEPANEL', 'undock-2', () => $injector.get('QuilloryDockedSidebarService').addEntryToSidebar(uuid)),
    ...ifEditable(action('MARKDOWN_EDITOR', 'edit', editAsMarkdown)),
    action('OPEN_ALL_ENTRIES', 'arrow-open', () => blocks.setCollapsed(getBranch(), false)),
    action('COLLAPSE_ALL_ENTRIES', 'scroll-right', () => blocks.setCollapsed(getBranch(), true)),
    ...ifEditable(
      action('CONVERT_BLOCK_TO_PAGE', 'number', () => pages.convertBlockToPage({ listEntry })),
      action('CONVERT_BLOCK_TO_TASK', 'check-ios', () => pages.convertBlockToTask({ listEntry })),
      action('MOVE_BLOCK', 'move', () => pages.moveBlock({ listEntry })),
    ),
    ...(mayDelete()
      ? [{ ...action('BUTTONS.DELETE', 'delete', () => pages.deprecateListEntry({ listId, uuid })), destructive: true }]
      : []),
  ];
  const options = { toggleElement, showDropdownArrow: false, dialogClassNames: ['tavrin-outline-block-menu'] };
  void ignoreCancel($injector.get('TavrinUiActionSheet')(actions).open(options));
}
