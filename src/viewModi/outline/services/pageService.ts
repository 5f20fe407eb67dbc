/*
 * Carries out the commands on pages, blocks and tasks, such as opening, duplicating, converting,
 * moving and deleting them. It works out what has to change from the current entries and leaves
 * the writing to `OutlineService` or its `dispatch`. Conversions and copies take several steps in
 * one transaction, where a later step relies on what an earlier one wrote. Deletions outside a
 * transaction end with a toast that offers to undo them.
 */
import { announceWhenSaved } from '../../../binding/announceWhenSaved';
import { hasRight } from '../../../binding/followRight';
import { ignoreCancel } from '../../../binding/ignoreCancel';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { ListEntry, Uuid } from '../../../shared/records';
import { getReferences, getSyntaxForPageReferenceWithoutHashtag } from '../../../shared/utils/entries/noteReferences';
import { shorten } from '../../../shared/utils/text';
import type { QuilloryPageService } from '../contracts';

const [MOST_NAMES, LONGEST_NAME, UNDO_TIME_MS] = [3, 60, 10_000];

lazyModule('tavrin.viewModi.outline').factory(
  'QuilloryPageService',
  inject(
    ['$injector', '$translate', 'OutlineRenderService', 'OutlineService', 'QuilloryEntriesService', 'TavrinStore', 'TavrinUrlService'],
    ($injector, $translate, render, OutlineService, entries, TavrinStore, TavrinUrlService): QuilloryPageService => {
      const { dispatch } = OutlineService;
      // Can be empty, unlike the result of `render.getName`, which falls back to a placeholder.
      // The conversions rely on this to recognize a block without text.
      const getTitle = (entry: ListEntry) => render.getPlainDisplayStringForEntry({ entry });

      function findFreeTitle(title: string) {
        // The translated text has to contain the number. Otherwise a title that is taken would
        // keep the loop running forever.
        for (let number = 1; ; number++) {
          const candidate = $translate.instant('OUTLINE.COPY_TITLE', { title, number });
          if (!entries.findPageByTitle(candidate)) return candidate;
        }
      }

      /** Deletes without confirmation, so offers to undo it. */
      async function offerUndo(uuids: readonly Uuid[], remove: () => PromiseLike<unknown>) {
        // Collected before the deletion, while the entries can still be found. An entry is left
        // out if one of its parents is deleted too: with a block and its child selected, only the
        // block is named.
        const deleted = entries.findAll(uuids).filter((entry) => !entries.getParentUuids(entry).some((parent) => uuids.includes(parent)));
        const names = deleted.slice(0, MOST_NAMES).map((entry) => shorten(render.getName(entry), LONGEST_NAME));
        if (deleted.length > MOST_NAMES) names.push('…');
        const removeAndPrepare = async () => {
          await remove();
          return TavrinStore.prepareUndo();
        };
        await announceWhenSaved($injector, removeAndPrepare, (undo) => {
          const toast = $injector.get('ToastService').create({
            title: $translate.instant('OUTLINE.DELETED'),
            message: names.join(', '),
            showCustomButton: true,
            customButtonText: $translate.instant('RICH_TEXT_EDITOR.BUTTON_BAR.UNDO'),
            onCustomButtonClicked() {
              toast.dismiss();
              // The store reports a failure.
              undo().catch(console.warn);
            },
            timeout: UNDO_TIME_MS,
          });
        });
      }

      return {
        openPage({ shortId, uuid }) {
          const listShortId = $injector.get('QuilloryCurrentNotebookService').list$.getValue()?.shortId;
          void TavrinUrlService.goToEntryState({ listShortId, entryAllId: shortId || uuid });
        },

        openTask(listEntry) {
          const list = entries.taskList$.getValue();
          if (list) void ignoreCancel($injector.get('EntryService').openEntryModal({ list, listEntry, reloadListEntry: false }));
        },

        async toggleTask(task) {
          const [list, taskData] = [entries.taskList$.getValue(), entries.taskData$.getValue()];
          const stage = entries.isTaskDone(task) ? taskData?.todo : taskData?.done;
          if (!list || !taskData || !stage) return;
          if (!(await hasRight(TavrinStore, list, 'updateListEntries'))) return;
          await dispatch(TavrinStore.entry({ listId: list.id, uuid: task.uuid }).update({ [taskData.listElementKey]: [stage.id] }));
        },

        async findOrCreateNewPage() {
          // Reuses a page without title and children, so that repeated calls do not pile up blank
          // pages.
          const blank = entries.pages$.getValue().find((page) => !entries.getText(page) && entries.getChildUuids(page).length === 0);
          return blank?.uuid ?? OutlineService.createPage({});
        },

        duplicatePage: async ({ listEntry }) =>
          TavrinStore.runInTransaction(async ({ transactionId }) => {
            const blocks = entries.findAll(entries.getDescendentUuids(listEntry));
            // The flat list with depths describes the whole tree. It includes texts that are still
            // being saved, and `createBlocks` derives the references from them anew.
            const lines = blocks.map((block) => ({ text: OutlineService.getLatestText(block), depth: entries.getDepth(block) }));
            const parentUuid = await OutlineService.createPage({ title: findFreeTitle(render.getName(listEntry)), transactionId });
            if (lines.length > 0) await OutlineService.createBlocks({ parentUuid, lines, transactionId });
            return parentUuid;
          }),

        async deprecateListEntry({ listId, uuid, transactionId }) {
          // Inside a transaction no undo is offered, because the deletion is just one part of the
          // caller's change.
          const remove = () => dispatch(TavrinStore.entry({ listId, uuid }).deprecate(), transactionId);
          await (transactionId ? remove() : offerUndo([uuid], remove));
        },

        async deprecateListEntries({ listId, listEntryUuids }) {
          await offerUndo(listEntryUuids, () => dispatch(TavrinStore.entries({ listId }).deprecate({ listEntryUuids })));
        },

        /** Moves the block's descendants along, and leaves a reference in its old place. */
        async convertBlockToPage({ listEntry }) {
          const [title, parentUuid] = [getTitle(listEntry), entries.getParentUuids(listEntry).at(-1)];
          // An entry without a parent cannot be converted, as there is no place to leave the
          // reference. An empty title skips the check for duplicates.
          if (!parentUuid || (title && OutlineService.refuseDuplicateTitle(title))) return;
          const siblings = entries.findAll([parentUuid]).flatMap(entries.getChildUuids);
          // With the siblings [a, b, c], converting c gives b, while converting a gives index -1
          // and so null. This is read before the move, which takes the block out of the list.
          const beforeAnchorUuid = siblings[siblings.indexOf(listEntry.uuid) - 1] ?? null;
          await TavrinStore.runInTransaction(async ({ transactionId }) => {
            // The order matters: `createBlock` looks up the page by the title in the reference,
            // and would create a second page if the converted block were not yet a page with that
            // title.
            await OutlineService.updateEntryTitle({ listEntry, title, transactionId });
            await OutlineService.move({ listEntry, anchor: entries.getPageForEntry(listEntry), targetDepth: 0, transactionId });
            const reference = title ? getSyntaxForPageReferenceWithoutHashtag(title) : `((${listEntry.uuid}))`;
            await OutlineService.createBlock({ parentUuid, beforeAnchorUuid, title: reference, transactionId });
          });
        },

        /** The title of a task is plain text, so the references of the block are put after the task. */
        async convertBlockToTask({ listEntry }) {
          const references = getReferences(OutlineService.getLatestText(listEntry)).map(({ trimmedMatch }) => trimmedMatch);
          await TavrinStore.runInTransaction(async ({ transactionId }) => {
            // The task has to exist before the block refers to it, because `updateEntryTitle` adds
            // only those tasks to the reference field that it can find.
            const uuid = await OutlineService.createTask({ title: getTitle(listEntry) || $translate.instant('NEW_TASK'), transactionId });
            await OutlineService.updateEntryTitle({ listEntry, title: [`!((${uuid}))`, ...references].join(' '), transactionId });
          });
        },

        /** Moves the block to the end of a page that the user selects. */
        async moveBlock({ listEntry }) {
          const makeDialog = $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'TavrinUiSelectDialog');
          const dialog = await makeDialog({
            title: $translate.instant('OUTLINE.MOVE_TO_PAGE'),
            options: entries.pages$.getValue(),
            key: 'uuid',
            getTitleForOption: render.getName,
            getIconClassNamesForOption: () => 'tvi tvi-number',
            submitOnSelect: true,
          });
          const page = entries.find((await ignoreCancel(dialog.open({ isForm: false })))?.uuid);
          // The anchor is the last child of the page, or the page itself if it has none. A block
          // that is already last would be its own anchor, so it is not moved. Without a selection
          // there is no anchor, and nothing happens.
          const anchor = page && (entries.find(entries.getChildUuids(page).at(-1)) ?? page);
          if (anchor && anchor.uuid !== listEntry.uuid) await OutlineService.move({ listEntry, anchor, targetDepth: 1 });
        },
      };
    },
  ),
);
