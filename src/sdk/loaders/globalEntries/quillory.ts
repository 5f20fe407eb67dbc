/*
 * Summarizes each notebook, which is a tagged workspace with one list for notes and one for tasks.
 * Only notebooks whose lists are all held are opened. The held lists are then indexed by id, so
 * that each notebook can pick its notes and tasks by their tags and derive its counts, preview and
 * last change.
 */
import { keyBy, maxBy, sortBy } from 'lodash-es';
import type { ListEntry } from '../../../shared/records';
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import { findByResourceTag, getTaskData } from '../../../shared/utils/entries/tasks';
import { isLive } from '../../../shared/utils/views/listData';
import type { LoaderTools } from '../../types';
import { makeOverviewReader } from './overviews';

const appType = 'quillory';
/**
 * Limits only the preview. A notebook with 20 pages reports 20 as its number of pages, but lists
 * 15 titles.
 */
const pagesInPreview = 15;

export default (tools: LoaderTools) => {
  const { readWorkspaces, openLists, isHeld } = makeOverviewReader(tools);

  return {
    /** The notebooks that are available offline, with their pages and tasks. */
    async loadStatisticsForQuilloryApp() {
      // One list that isn't held excludes the whole notebook, since its figures would be
      // incomplete. The code below also relies on this when it looks up every list of the
      // notebook.
      const notebooks = (await readWorkspaces()).filter(
        (workspace) => findByResourceTag([workspace], { appType }) && (workspace.lists ?? []).every(isHeld),
      );
      const held = await openLists(
        notebooks.flatMap((workspace) => workspace.lists ?? []),
        notebooks,
      );
      const heldByListId = keyBy(held, 'list.id');
      const synchronizations = tools.inMemoryDb.getActiveListSynchronizations();

      const figures = notebooks.flatMap(({ id, name, created_at, lists = [] }) => {
        const notes = heldByListId[findByResourceTag(lists, { appType, tag: 'notes' })?.id ?? 0];
        const tasks = heldByListId[findByResourceTag(lists, { appType, tag: 'tasks' })?.id ?? 0];
        const pageField = notes && findByResourceTag(notes.listElements, { appType, tag: 'subpages' });
        // A notebook without a task list, a notes list or the field for subpages is left out of
        // the result.
        if (!tasks || !pageField) return [];

        // Only entries without parents count as pages, so subpages appear neither in the number
        // nor in the preview.
        const isPage = (entry: ListEntry) => !getEntryValue(entry, pageField, 'parents')?.length;
        const pages = sortBy(notes.listEntries.filter(isPage), (entry) => getEntryValue(entry, pageField, 'path')).filter(isLive);

        const { list, listElements, elementcategories } = tasks;
        const task = getTaskData({ list, listElements, elementcategories, appType });
        // a completed note may have other labels as well
        const isDone = (entry: ListEntry) =>
          Boolean(
            task?.done &&
              (entry as Record<string, unknown> as Record<string, number[] | undefined>)[task.listElementKey]?.includes(task.done.id),
          );
        // Looks at the entries of all lists of the notebook, including entries that are not live,
        // so that those can determine the last change too. Without entries, maxBy returns
        // undefined, and `updated` and `updatedBy` stay undefined.
        const lastChanged = maxBy(
          lists.flatMap((list) => heldByListId[list.id].listEntries),
          'updated_at',
        );
        const notebook = {
          id,
          created: created_at,
          name: name.toLowerCase(),
          updated: lastChanged?.updated_at,
          updatedBy: lastChanged?.updated_by_displayname,
          numberOfPages: pages.length,
          numberOfTasks: tasks.liveEntries.length,
          numberOfDoneTasks: tasks.liveEntries.filter(isDone).length,
          pagesPreview: pages
            .slice(0, pagesInPreview)
            .map(({ displayString }) => displayString)
            .join('\n'),
          wasSynchronizedAtLeastOnce: [notes, tasks].every(({ list }) => synchronizations[list.id]?.wasSynchronizedAtLeastOnce === true),
        };
        // flatMap removes the outer array, which leaves the pair of id and notebook for
        // Object.fromEntries.
        return [[id, notebook]];
      });
      return Object.fromEntries(figures);
    },
  };
};
