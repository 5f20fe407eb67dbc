/*
 * Exports one entry or the whole notebook, either as a Markdown download or through the browser's
 * print function. Both ways start from `getSections`, which yields a title and a flat list of
 * blocks with depths, and differ in how they write these out. `exportDialog` wraps either one in
 * the same dialog, which runs the export when the user starts it and then closes.
 */
import { expose } from '../../../binding/screen';
import { type Injector, inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { ListEntry } from '../../../shared/records';
import { replaceReferences } from '../../../shared/utils/entries/noteReferences';
import { escapeMarkup } from '../../../shared/utils/html';

type Parameters = { entry?: ListEntry | null };

/** Returns all pages or the given entry, each with its blocks and their relative depths. */
function getSections($injector: Injector, entry: Parameters['entry']) {
  const entries = $injector.get('QuilloryEntriesService');
  // Depths are counted from the exported root, so that its direct children get 0 even if the root
  // is itself a nested block. With a root at depth 2, a block at depth 4 gets 4 - 2 - 1 = 1.
  return (entry ? [entry] : entries.pages$.getValue()).map((root) => ({
    title: $injector.get('OutlineRenderService').getName(root),
    blocks: entries
      .findAll(entries.getDescendentUuids(root))
      .map((block) => ({ block, depth: entries.getDepth(block) - entries.getDepth(root) - 1 })),
  }));
}

/** Replaces references by the text of the block or task, because their uuids mean nothing outside the notebook. */
function toMarkdown($injector: Injector, entry: Parameters['entry']) {
  const entries = $injector.get('QuilloryEntriesService');
  const writeText = (block: ListEntry) =>
    replaceReferences(entries.getText(block).trim(), ({ kind, uuid, alias, trimmedMatch }) => {
      // The uuid is looked up among both tasks and entries, and `kind` decides which result
      // counts.
      const [task, target] = [entries.taskListEntriesByUuid$.getValue().get(uuid), entries.find(uuid)];
      if (kind === 'task' && task) return `[${entries.isTaskDone(task) ? 'x' : ' '}] ${entries.getTaskTitle(task)}`;
      // An alias in the reference wins over the name of the target. A reference whose task or
      // block isn't found stays as it was written.
      return kind === 'block' && target ? alias || $injector.get('OutlineRenderService').getName(target) : trimmedMatch;
    });
  // Further lines of a text are indented by two more spaces than the dash, which keeps them in the
  // same list item. At depth 1, "a" and "b" on two lines become "    - a" and "      b".
  const writeLine = (block: ListEntry, indentation: string) =>
    `${indentation}- ${writeText(block).replaceAll('\n', `\n${indentation}  `)}\n`;
  return getSections($injector, entry)
    .map(({ title, blocks }) => `# ${title}\n\n${blocks.map(({ block, depth }) => writeLine(block, '    '.repeat(depth))).join('')}`)
    .join('\n');
}

/** Prints a copy of the content. While printing, the style sheet hides everything else. */
async function print($injector: Injector, entry: Parameters['entry']) {
  const render = $injector.get('OutlineRenderService');
  // The list isn't nested; depth shows only as a margin, for instance 48px at depth 2. The margin
  // is on the inline start, so it follows the direction of writing.
  const writeBlock = (listEntry: ListEntry, depth: number) =>
    `<li style="margin-inline-start: ${depth * 24}px">${render.getHtmlTitleForListEntry({ listEntry, renderLinks: true, renderMarkdown: true, renderLatex: true })}</li>`;
  const copy = Object.assign(document.createElement('div'), { className: 'tavrin-outline-print tavrin-rich-text' });
  copy.dir = $injector.get('QuilloryCurrentNotebookService').directionOfWriting$.getValue();
  // The blocks arrive as HTML from the render service, whereas the title is plain text and has to
  // be escaped here.
  copy.innerHTML = getSections($injector, entry)
    .map(
      ({ title, blocks }) =>
        `<section><h1>${escapeMarkup(title)}</h1><ul>${blocks.map(({ block, depth }) => writeBlock(block, depth)).join('')}</ul></section>`,
    )
    .join('');
  // A copy from an earlier run may still be in the page if its `afterprint` event hasn't come, and
  // would be printed too.
  document.querySelector('.tavrin-outline-print')?.remove();
  document.body.append(copy);
  // Registered before `print` is called, because that call can block until the print dialog
  // closes, and the event may fire before it returns.
  window.addEventListener('afterprint', () => copy.remove(), { once: true });
  // Waits for the images, as those not yet decoded could be absent on paper. `allSettled` lets
  // printing go on when an image is broken.
  await Promise.allSettled([...copy.querySelectorAll('img')].map((image) => image.decode()));
  window.print();
}

const exportDialog = (kind: 'PDF' | 'MARKDOWN', run: ($injector: Injector, entry: Parameters['entry'], name: string) => unknown) =>
  inject(
    ['$injector', '$translate', 'TavrinUiDialogService'],
    ($injector, $translate, TavrinUiDialogService) =>
      ({ entry }: Parameters) => {
        const list = $injector.get('QuilloryCurrentNotebookService').list$.getValue();
        const name = entry ? $injector.get('OutlineRenderService').getName(entry) : $injector.get('SharedAppLogic').getListName(list);
        return TavrinUiDialogService.createDialog({
          title: $translate.instant(`OUTLINE.EXPORT.${kind}.TITLE`),
          isForm: false,
          templateUrl: '/lazy-modules/tavrin.quillory.dialogs/export-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            expose($scope, {
              name,
              action: $translate.instant(`OUTLINE.EXPORT.${kind}.ACTION`),
              icon: kind === 'PDF' ? 'tvi tvi-print' : 'tvi tvi-download',
              async start() {
                // The dialog is submitted only once `run` has finished. If it rejects, the dialog
                // stays open.
                await run($injector, entry, name);
                $dialog.submit();
              },
            });
          }),
        });
      },
  );

lazyModule('tavrin.quillory.dialogs')
  .factory('QuilloryPDFExportDialog', exportDialog('PDF', print))
  .factory(
    'QuilloryEntryMarkdownExportDialog',
    exportDialog('MARKDOWN', ($injector, entry, name) => {
      const blob = new Blob([toMarkdown($injector, entry)], { type: 'text/markdown' });
      // The limit of 100 applies to the name without its extension, so a name of 120 characters
      // gives a file name of 103.
      return $injector.get('TavrinFileService').downloadBlob({ blob, filename: `${name.slice(0, 100)}.md` });
    }),
  );
