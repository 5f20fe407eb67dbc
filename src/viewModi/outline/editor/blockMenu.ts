/*
 * Puts together the actions of a bullet's menu and passes them to an action sheet. The permissions
 * are asked while the list is built and decide which actions it contains. Most actions hand over
 * to the services for pages, blocks, the sidebar or the clipboard, while the Markdown editor is
 * set up here, as a dialog with an edit and a draft of its own.
 */
import { ignoreCancel } from '../../../binding/ignoreCancel';
import { computed } from '../../../binding/screen';
import { textTypes } from '../../../shared/constants/texts';
import type { ListEntry } from '../../../shared/records';
import type { SheetAction } from '../../../ui/contracts';
import { blockTextKey } from './blockText';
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
  // The block itself and everything below it. This is read at the click and not when the menu
  // opens, so blocks that were added in between are included.
  const getBranch = () => [uuid, ...entries.getDescendentUuids(listEntry)];

  async function editAsMarkdown() {
    const dialog = await $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'RichTextEditorDialog')({
      title: $translate.instant('MARKDOWN_EDITOR'),
      defaultTextType: textTypes.MARKDOWN,
      allowSwitchingTextType: false,
      // The stored text is computed again when the entries or the pending texts change. So the
      // edit works against the latest text, and not against the one from the moment when the
      // dialog was opened.
      startEdit: (scope, show) =>
        $injector.get('TextEditing').start(scope, {
          // unlike in the outline, references contain the ids of their pages
          key: `${blockTextKey($injector, listEntry)}_source`,
          stored$: computed(scope, [entries.connectedListEntries$, OutlineService.pendingTexts$], () => ({
            text: OutlineService.getLatestText(entries.find(uuid) ?? listEntry),
            textType: textTypes.MARKDOWN,
          })),
          show,
          // Looks the block up again, because its record may have been replaced while the dialog
          // was open. The record from the opening of the menu serves only if the block is no
          // longer found.
          save: ({ text }) => OutlineService.updateEntryTitle({ listEntry: entries.find(uuid) ?? listEntry, title: text }),
        }),
    });
    await ignoreCancel(dialog.open());
  }

  // Promise.resolve lets an action return a promise or nothing. A rejection ends in the console
  // instead of staying unhandled.
  const action = (id: string, icon: string, run: () => unknown): SheetAction => ({
    title: $translate.instant(id),
    iconClassNames: `tvi tvi-${icon}`,
    // The store reports a failure.
    onClick: () => Promise.resolve(run()).catch(console.warn),
  });
  // Gives an empty list to users who may not edit, so that spreading it adds nothing to the menu.
  const ifEditable = (...actions: SheetAction[]) => (mayEdit() ? actions : []);
  // Absolute, because the link is copied to be used outside this page.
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
