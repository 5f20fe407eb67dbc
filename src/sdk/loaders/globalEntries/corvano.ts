/*
 * Computes the figures of the project dashboard from lists in the offline store. Each live entry
 * is added to the figures of its list and to up to six blocks: overall, this week and today, and
 * the same three again if it is assigned to the current user. The lists are opened first, so the
 * counting itself runs without waiting, and `inTurn` keeps overlapping calls from computing at the
 * same time.
 */
import { getEntryValue } from '../../../shared/utils/entries/entryValue';
import { keyByResourceTag } from '../../../shared/utils/entries/tasks';
import { type ParametersFor, typed, validateParameters } from '../../../shared/utils/validateParameters';
import type { Loader, LoaderTools } from '../../types';
import { inTurn, makeOverviewReader } from './overviews';
import { endOfDay, findTaskFields, makeTaskTests, startOfToday } from './taskLists';

const appType = 'corvano';
/** Counts the entries without a stage. */
const withoutCategory = -1;

const makeBlock = () => ({ total: 0, totalWorkload: 0, totalDone: 0, totalWorkloadDone: 0 });
/**
 * The outer block holds the overall sums, with the narrower periods nested in it. The blocks are
 * mutated while counting, so each needs its own object.
 */
const makeBlocks = () => ({ ...makeBlock(), today: makeBlock(), week: makeBlock() });

interface ListFigures {
  total: number;
  totalWorkload: number;
  totalPerCategory: Record<number, number>;
  totalWorkloadPerCategory: Record<number, number>;
}

export const parameters = {
  sources: typed<readonly { listId: number }[]>('array'),
  /** The workload of entries that do not specify one. */
  defaultWorkload: { type: ['number', 'null'], default: 0 },
} as const;

export default (tools: LoaderTools): Pick<Loader<'GLOBAL_ENTRIES'>, 'loadAggregationsForCorvanoDashboard'> => {
  const { readLists, openLists } = makeOverviewReader(tools);

  /** Sums up the tasks of the selected projects: all, done, due, and those of the current user. */
  async function loadAggregations(params: ParametersFor<typeof parameters>) {
    const { sources, defaultWorkload } = validateParameters(params, parameters);
    const listIds = new Set(sources.map(({ listId }) => listId));
    // Starting from the known lists drops unknown ids and counts a list once even if it is named
    // twice.
    const lists = (await readLists()).filter(({ id }) => listIds.has(id));

    const all = { ...makeBlocks(), assignedToMe: makeBlocks() };
    const byListId: Record<number, ListFigures> = {};
    for (const data of await openLists(lists)) {
      const fields = findTaskFields(data, { appType, fieldTag: { appType }, messageWithoutTask: 'unexpected lack of taskData for list' });
      if (!fields) continue;

      const ofList: ListFigures = { total: 0, totalWorkload: 0, totalPerCategory: {}, totalWorkloadPerCategory: {} };
      // Registered before the field check below, so a project without a stage or workload field
      // still appears, with zeros.
      byListId[data.list.id] = ofList;
      const { stage, workload: effort } = keyByResourceTag(data.listElements, { appType });
      if (!stage || !effort) continue;

      const { isDone, isAssignedToMe, makeDueTest } = makeTaskTests(data, fields);
      const isOverdue = makeDueTest(endOfDay(-1));
      // Distances 0 and 6 end the periods today and six days from now, so the week is seven days
      // including today and not a calendar week.
      const [isDueToday, isDueThisWeek] = [0, 6].map((distance) => makeDueTest(endOfDay(distance), startOfToday()));

      for (const entry of data.liveEntries) {
        // A workload of 0 is kept, because `??` only replaces missing values. The last fallback
        // covers a default of null.
        const workload = getEntryValue(entry, effort, 'number') ?? defaultWorkload ?? 0;
        const categoryIds = getEntryValue(entry, stage, 'categories') ?? [];
        ofList.total++;
        ofList.totalWorkload += workload;
        // An entry with two categories adds its full workload to both, so the sums per category
        // can exceed the list's total.
        for (const id of categoryIds.length ? categoryIds : [withoutCategory]) {
          ofList.totalPerCategory[id] = (ofList.totalPerCategory[id] ?? 0) + 1;
          ofList.totalWorkloadPerCategory[id] = (ofList.totalWorkloadPerCategory[id] ?? 0) + workload;
        }

        const done = isDone(entry);
        // overdue tasks are still to be done today
        const isLate = !done && isOverdue(entry);
        const week = isLate || isDueThisWeek(entry);
        // Requiring `week` keeps today's block a subset of the week's.
        const today = isLate || (week && isDueToday(entry));
        for (const blocks of isAssignedToMe(entry) ? [all, all.assignedToMe] : [all]) {
          // A late task lands in all three periods; one due in three days lands in the overall and
          // the week block.
          for (const block of [blocks, ...(week ? [blocks.week] : []), ...(today ? [blocks.today] : [])]) {
            block.total++;
            block.totalWorkload += workload;
            if (!done) continue;
            block.totalDone++;
            block.totalWorkloadDone += workload;
          }
        }
      }
    }
    return { ...all, byListId };
  }

  return { loadAggregationsForCorvanoDashboard: inTurn(loadAggregations) };
};
