/*
 * Turns edits of a notebook's texts into store actions, and keeps the reference fields in step
 * with the references written in those texts. `startSave` compares a text with its stored version
 * and dispatches the task renames and new pages that result from it along with the main action.
 * Changes to the text of existing blocks and pages queue up in `saveInTurn`, which shares
 * `lastSave` as the end of the queue and `pendingTexts$` as the texts to show meanwhile. Creating
 * and moving entries does not use the queue.
 */
import { difference, pick, union } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import { ObservableValue } from '../../../binding/observableValue';
import { offerLostTexts } from '../../../binding/texts/lostTexts';
import { inject } from '../../../framework/injectables';
import { lazyModule } from '../../../framework/modules';
import type { ListElement, ListEntry, Uuid } from '../../../shared/records';
import { getEntryValue, toEntryValues } from '../../../shared/utils/entries/entryValue';
import * as syntax from '../../../shared/utils/entries/noteReferences';
import { shorten } from '../../../shared/utils/text';
import type { ActionParams } from '../../../shell/contracts';
import type { EntryValues, OutlineService } from '../contracts';

function required<Value>(value: Value | null | undefined, name: string): Value {
  if (!value) throw new Error(`The notebook has no ${name}.`);
  return value;
}

lazyModule('tavrin.viewModi.outline').factory(
  'OutlineService',
  inject(
    ['$injector', '$translate', 'QuilloryCurrentNotebookService', 'QuilloryEntriesService', 'TavrinStore', 'ToastService'],
    ($injector, $translate, notebook, entries, TavrinStore, ToastService): OutlineService => {
      const pendingTexts$ = ObservableValue<ReadonlyMap<Uuid, string>>(new Map());
      // Holds the end of the queue in a form that does not reject. It is undefined when no save is
      // waiting or running.
      let lastSave: Promise<void> | undefined;

      const getListId = () => required(notebook.list$.getValue(), 'list').id;
      const getTree = () => required(entries.subentriesElement$.getValue(), 'tree field');
      const modelOf = (uuid: Uuid) => TavrinStore.entry({ listId: getListId(), uuid });
      const toText = (text: string) => toEntryValues(required(entries.primaryElement$.getValue(), 'title field'), { text });
      const toTaskText = (text: string) =>
        toEntryValues(
          required(
            entries.taskListElements$.getValue().find(({ isPrimary }) => isPrimary),
            'list of tasks',
          ),
          { text },
        );
      const findTask = (uuid: Uuid) => entries.taskListEntriesByUuid$.getValue().get(uuid);

      // Changes to lists that are not available offline wait for the server's response, but a transaction must not wait.
      const dispatch = (action: ActionParams, transactionId?: string, formerValues?: EntryValues) =>
        TavrinStore.dispatch(action, { formerValues, ...(transactionId && { transactionId, waitForServerResponse: false }) });

      const toNewPage = (uuid: Uuid, title: string) =>
        modelOf(uuid).create({ ...toText(title), ...toEntryValues(getTree(), { connected: true }) });

      /* ------------------------------------------------------------------- references */

      /** Starts saving one or more texts. `dispatches` contains the renamed tasks and new pages that result from the texts. */
      function startSave(transactionId?: string) {
        // These are already running when they are added, so `toValues` or `toBlock` must be called
        // before `finish`, which then waits for them together with the main action.
        const dispatches: PromiseLike<unknown>[] = [];
        // Pages created by this save, by title. Two lines that mention the same new title thus
        // share one page, even if the store does not list it yet.
        const newPages = new Map<string, Uuid>();

        function findOrCreatePage(title: string) {
          const known = entries.findPageByTitle(title)?.uuid ?? newPages.get(title);
          if (known) return known;
          const uuid = createUuid();
          newPages.set(title, uuid);
          dispatches.push(dispatch(toNewPage(uuid, title), transactionId));
          return uuid;
        }

        // An alias on a task reference counts as the task's new title and is dropped from the
        // text, so that the title is stored only with the task. A blank or unchanged alias or an
        // unknown task causes no update. Because of the dispatch, this must run only once for each
        // text.
        const renameTasks = (text: string) =>
          syntax.replaceTaskReferences(text, ({ uuid, alias }) => {
            const task = findTask(uuid);
            if (task && alias?.trim() && alias !== entries.getTaskTitle(task)) {
              dispatches.push(dispatch(TavrinStore.entry({ listId: task.listId, uuid }).update(toTaskText(alias)), transactionId));
            }
            return `!((${uuid}))`;
          });

        /** Returns the text together with the reference values that change with it. */
        function toValues(edited: string, stored?: ListEntry): EntryValues {
          // A new block has nothing stored, so it is compared with an empty text and all its
          // references count as added.
          const [before, after] = [stored ? entries.getText(stored) : '', renameTasks(edited)];
          const compare = (list: (text: string) => string[]) => [
            difference(list(after), list(before)),
            difference(list(before), list(after)),
          ];
          function toReferences(element: ListElement | undefined, added: Uuid[], removed: Uuid[]) {
            if (added.length + removed.length === 0) return {};
            if (!element) console.error('You need a self referencing element to use the hashtags.');
            // Starts from the stored references: with [a, b] stored, b removed and c added, the
            // field becomes [a, c]. Removal comes before adding, so a page that is now referenced
            // by its uuid instead of its title stays in the field.
            const current = getEntryValue(stored, element, 'references') ?? [];
            return element && toEntryValues(element, { references: union(difference(current, removed), added) });
          }
          const [addedTasks, removedTasks] = compare(syntax.getReferencedTaskUuids);
          const [addedBlocks, removedBlocks] = compare(syntax.getReferencesBlockUuids);
          const [addedTitles, removedTitles] = compare(syntax.getReferencedPageTitles);
          const removedPages = removedTitles.flatMap((title) => entries.findPageByTitle(title)?.uuid ?? []);
          // A typed or pasted uuid may not exist, and the server would reject the whole text because of it.
          const added = [...addedTitles.map(findOrCreatePage), ...addedBlocks.filter(entries.find)];
          return {
            ...toText(after),
            ...toReferences(entries.taskElement$.getValue(), addedTasks.filter(findTask), removedTasks),
            ...toReferences(entries.selfReferencingElement$.getValue(), added, [...removedPages, ...removedBlocks]),
          };
        }

        const toBlock = (text: string) => ({
          ...toValues(text),
          ...toEntryValues(getTree(), { connected: true }),
          uuid: createUuid(),
          listId: getListId(),
        });
        const finish = (action: ActionParams, formerValues?: EntryValues) =>
          Promise.all([...dispatches, dispatch(action, transactionId, formerValues)]);
        return { toValues, toBlock, finish };
      }

      /* ------------------------------------------------------------------------ texts */

      /**
       * Runs one save at a time, because each compares with the stored text and looks for pages that the last one may have created. Shows
       * the new text immediately.
       */
      async function saveInTurn(uuid: Uuid, text: string, save: (stored: ListEntry) => PromiseLike<unknown> | undefined) {
        // Looks the entry up when its turn comes, not when the save was requested, so it sees what
        // earlier saves did. A text equal to the stored one is not sent.
        async function run() {
          const stored = entries.find(uuid);
          // somebody else has removed the block or its page
          if (!stored) offerLostTexts($injector, shorten(text), [text]);
          else if (entries.getText(stored) !== text) await save(stored);
        }
        pendingTexts$.setValue(new Map(pendingTexts$.getValue()).set(uuid, text));
        // With an empty queue, `run` starts at once. Otherwise it follows the settled promise of
        // the previous save, so a failure there does not stop this one.
        const saved = lastSave ? lastSave.then(run) : run();
        // The caller handles the failure.
        const settled = saved.catch(() => {});
        lastSave = settled;
        await settled;
        // Another save may have joined the queue during the wait. Then `lastSave` is already its
        // promise and must stay.
        if (lastSave === settled) lastSave = undefined;
        const pending = new Map(pendingTexts$.getValue());
        // Removes the text only if no newer one has replaced it: if "abc" came in while "ab" was
        // being saved, "abc" stays on display. After a failure the text is removed too, and
        // `getLatestText` falls back to the stored one.
        if (pending.get(uuid) === text && pending.delete(uuid)) pendingTexts$.setValue(pending);
        await saved;
      }

      const updateEntryTitle: OutlineService['updateEntryTitle'] = ({ listEntry, title, transactionId }) => {
        const { uuid } = listEntry;
        // The new text is based on this one. Others may change it before the save has its turn.
        const former = toText(getLatestText(listEntry));
        // `former` has to be read before this call, which puts the new title into `pendingTexts$`.
        // Afterwards it would equal the new text.
        return saveInTurn(uuid, title, (stored) => {
          const save = startSave(transactionId);
          const values = save.toValues(title, stored);
          // The former values cover the same fields as the update. `former` comes last, so the
          // text that the user started from wins over the one stored by now.
          return save.finish(modelOf(uuid).update(values), { ...pick(stored, Object.keys(values)), ...former });
        });
      };

      // Returns true if the title is refused, after telling the user. The given title is trimmed
      // and case is ignored, so " Plan" collides with "plan". Pass the page that is being renamed,
      // so that it does not collide with itself.
      function refuseDuplicateTitle(title: string, page?: ListEntry) {
        const wanted = title.trim().toLowerCase();
        const isTaken = entries.pages$
          .getValue()
          .some((other) => other.uuid !== page?.uuid && entries.getText(other).toLowerCase() === wanted);
        if (!isTaken) return false;
        const message = $translate.instant('DUPLICATE_PAGE_NAME', { pageName: title });
        ToastService.create({ type: ToastService.WARNING, message, uniqueKey: message, showOkayButton: true, timeout: 5000 });
        return true;
      }

      // References contain the title of a page, so a rename also changes the text of the entries
      // that refer to it, in the same transaction. Their reference fields hold uuids and need no
      // update.
      function renamePage(page: ListEntry, title: string) {
        const oldTitle = entries.getText(page);
        const rewrite = (text: string) => syntax.renamePageReferences(text, (other) => (other === oldTitle ? title : undefined));
        const referrers = entries.getReferrerUuids(page).flatMap((uuid) => {
          const referrer = entries.find(uuid);
          if (!referrer) console.warn('Reference not found', uuid);
          return referrer ?? [];
        });
        return TavrinStore.runInTransaction(({ transactionId }) =>
          Promise.all([
            ...referrers.map((referrer) => {
              const text = entries.getText(referrer);
              return dispatch(modelOf(referrer.uuid).update(toText(rewrite(text))), transactionId, toText(text));
            }),
            dispatch(modelOf(page.uuid).update(toText(title)), transactionId),
          ]),
        );
      }

      const getLatestText = (entry: ListEntry) => pendingTexts$.getValue().get(entry.uuid) ?? entries.getText(entry);

      return {
        pendingTexts$,
        dispatch,
        getLatestText,
        updateEntryTitle,
        refuseDuplicateTitle,
        // Waits for the saves queued at the time of the call, not for later ones, and does not
        // reject if one of them fails.
        async whenSaved() {
          await lastSave;
        },

        // The reverse of `renameTasks`: adds the task's title as an alias, so that it can be
        // edited within the text. If it is left unchanged, saving drops it again without an
        // update.
        getTextForEditing: (entry) =>
          syntax.replaceTaskReferences(getLatestText(entry), ({ uuid, alias }) => {
            const task = findTask(uuid);
            return `!((${uuid}))${task ? syntax.getSyntaxForAlias(alias || entries.getTaskTitle(task)) : ''}`;
          }),

        async updatePageTitle({ listEntry, title }) {
          if (title === getLatestText(listEntry)) return true;
          if (refuseDuplicateTitle(title, listEntry)) return false;
          // The old title is read from the entry as stored at its turn, so a second quick rename
          // looks for the title that the first one left.
          await saveInTurn(listEntry.uuid, title, (stored) => renamePage(stored, title));
          return true;
        },

        async replaceDisplayStringWithReference({ listEntry, listEntryToReference: target, transactionId }) {
          const [text, title] = [getLatestText(listEntry), entries.getText(target)];
          const mention = syntax.findUnlinkedMention(text, syntax.getRegexToFindUnlinkedMentions(title));
          if (!mention) return;
          const reference = entries.isListEntryAPage(target) ? syntax.getSyntaxForPageReferenceWithoutHashtag(title) : `((${target.uuid}))`;
          // For example, in "see Plan(old)" the title "Plan" is found from 4 to 8, which leaves
          // "(old)" as the rest and so needs the space.
          const rest = text.slice(mention.end);
          // Add a space, because a bracket right after the reference would be read as its alias.
          const linked = text.slice(0, mention.start) + reference + (rest.startsWith('(') ? ' ' : '') + rest;
          await updateEntryTitle({ listEntry, title: linked, transactionId });
        },

        async createPage({ title = '', transactionId }) {
          const uuid = createUuid();
          await dispatch(toNewPage(uuid, title), transactionId);
          return uuid;
        },

        async createTask({ title, transactionId }) {
          const uuid = createUuid();
          const { listElementKey, todo } = entries.taskData$.getValue() ?? {};
          const values = { ...toTaskText(title), ...(listElementKey && todo && { [listElementKey]: [todo.id] }) };
          const listId = required(entries.taskList$.getValue(), 'list of tasks').id;
          await dispatch(TavrinStore.entry({ listId, uuid }).create(values), transactionId);
          return uuid;
        },

        async createBlock({ parentUuid, beforeAnchorUuid, title = '', transactionId }) {
          const save = startSave(transactionId);
          const subentry = save.toBlock(title);
          await save.finish(modelOf(parentUuid).createSubentry({ subentry, listElementUuid: getTree().uuid, beforeAnchorUuid }));
          return subentry.uuid;
        },

        // Uses one save for all lines, so they share the pages created for new titles. The uuids
        // come back in the order of the lines.
        async createBlocks({ parentUuid, beforeAnchorUuid, lines, transactionId }) {
          const save = startSave(transactionId);
          const subentryWrappers = lines.map(({ text, depth }) => ({ targetDepth: depth, entry: save.toBlock(text) }));
          await save.finish(modelOf(parentUuid).createSubentries({ subentryWrappers, listElementUuid: getTree().uuid, beforeAnchorUuid }));
          return subentryWrappers.map(({ entry }) => entry.uuid);
        },

        async move({ listEntry, anchor, targetDepth, transactionId }) {
          const place = { beforeAnchorAllId: anchor?.uuid ?? null, targetDepth, elementAllId: getTree().uuid, connected: true };
          await dispatch(modelOf(listEntry.uuid).updatePath(place), transactionId);
        },
      };
    },
  ),
);
