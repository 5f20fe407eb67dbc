/** Combines the dates and dependencies of the entries, before anything is positioned on the screen. */
import { debounce } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { ListElement, ListEntry, Uuid } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import type { TimeSpan } from '../timeAxis/days';
import { type ArrowEnd, type Dependency, getLagTimeSpan } from './dependencyArrows';
import type { Slot } from './entryTable';
import { distinct, type GanttContext, type GanttFields, type GanttRows } from './ganttData';

/**
 * Works on slots, the positions of entries in the entry table, and looks up rows and dates at the
 * time of each call. The results of the find functions are therefore snapshots, while the
 * observables follow changes.
 */
export function makeSchedule({ $injector, scope, list }: GanttContext, fields: GanttFields, rows: GanttRows) {
  const { dateElement$, dependenciesElement$ } = fields;
  const { entries$, rows$ } = rows;

  /** An entry inside collapsed ones is drawn at the outermost of them. Returns nothing for an entry that the filter hides. */
  function findArrowEnd(slot: Slot, timeSpan = entries$.getValue().dates.getOwn(slot)): ArrowEnd | undefined {
    const [entries, { indices, visibleAncestors }] = [entries$.getValue(), rows$.getValue()];
    const drawnSlot = visibleAncestors[slot];
    const rowIndex = indices[drawnSlot];
    // Rows count from 1, so 0 and undefined both mean that there is no row. An entry without dates
    // has no arrow end either.
    if (!timeSpan || !rowIndex) return undefined;
    // If the entry at row 4 is collapsed, an arrow to an entry inside it ends at row 4 and uses
    // the span of the whole collapsed group. Without such a hull the entry's own span is used.
    const hull = rows.isListEntryCollapsed(entries.getUuid(drawnSlot)) ? entries.dates.getHull(drawnSlot) : undefined;
    return {
      uuid: entries.getUuid(slot),
      listEntry: entries.getRecord(slot),
      timeSpan,
      drawnTimeSpan: hull ?? timeSpan,
      rowIndex,
      isHidden: drawnSlot !== slot,
    };
  }

  /** Returns the dependencies between different rows that cross the given rows. */
  function findDependencies(first: number, last: number): Dependency[] {
    const [entries, { indices, visibleAncestors }] = [entries$.getValue(), rows$.getValue()];
    const found: Dependency[] = [];
    entries.visitLinks((sourceSlot, targetSlot) => {
      const [from, to] = [indices[visibleAncestors[sourceSlot]], indices[visibleAncestors[targetSlot]]];
      // An arrow from row 3 to row 40 crosses rows 10 to 20, though neither end is among them. Two
      // entries inside the same collapsed one share a row and get no arrow. This comparison comes
      // first because it spares most links the work of building both ends.
      if (!from || !to || from === to || Math.max(from, to) < first || Math.min(from, to) > last) return;
      const [source, target] = [findArrowEnd(sourceSlot), findArrowEnd(targetSlot)];
      if (source && target) found.push({ source, target, tag: entries.getTag(sourceSlot, targetSlot) });
    });
    return found;
  }

  function findLags(first: number, last: number) {
    const [entries, { indices }] = [entries$.getValue(), rows$.getValue()];
    const found: { id: string; targetUuid: Uuid; rowIndex: number; timeSpan: TimeSpan; lag: string }[] = [];
    entries.visitLinks((source, target) => {
      const [rowIndex, targetSpan] = [indices[target], entries.dates.getOwn(target)];
      // Uses the row of the target itself, so a target inside a collapsed entry shows no lag. The
      // condition is negated so that an undefined row fails it, and the lower bound of 1 rules out
      // row 0 even if first is negative.
      if (!targetSpan || !(rowIndex >= Math.max(1, first) && rowIndex <= last)) return;
      const tag = entries.getTag(source, target);
      const timeSpan = getLagTimeSpan(targetSpan, tag);
      const targetUuid = entries.getUuid(target);
      // The id names both ends, because one target can have lags from several sources.
      if (timeSpan) found.push({ id: `${entries.getUuid(source)}->${targetUuid}`, targetUuid, rowIndex, timeSpan, lag: tag.lag });
    });
    return found;
  }

  const isMilestone = (entry: ListEntry) => getEntryValue(entry, dependenciesElement$.getValue(), 'milestone') === true;
  // Covers milestones anywhere in the list, not just in view. The time span is undefined for one
  // without dates.
  const milestones$ = computed(scope, [entries$], (entries) =>
    entries.findMilestones().map((slot) => ({ slot, uuid: entries.getUuid(slot), timeSpan: entries.dates.getOwn(slot) })),
  );

  const showCriticalPaths$ = computed(scope, [fields.viewSettings$], (settings) => Boolean(settings.showCriticalPaths), distinct);
  const criticalUuids$ = ObservableValue.withOptions(new Set<Uuid>(), distinct);
  // Marks the request whose answer still counts. Each change raises it, so an answer to a request
  // started under 4 is ignored once the number is 5.
  let latestRequest = 0;
  async function loadCriticalPaths(dateElement: ListElement, dependenciesElement: ListElement) {
    const request = latestRequest;
    try {
      const paths = await $injector
        .get('TavrinStore')
        .list({ id: list.id })
        .loadCriticalPaths({ dateElementAllId: dateElement.id, dependencyElementAllId: dependenciesElement.id });
      if (request === latestRequest) criticalUuids$.setValue(new Set(paths.flatMap(({ uuids }) => uuids)));
    } catch (error) {
      // The former critical entries stay marked after a failure, until a later change loads or
      // clears them.
      console.warn('The critical paths could not be loaded.', error);
    }
  }
  const loadCriticalPathsSoon = debounce(loadCriticalPaths, 200);
  // Cancels a call that is still waiting and makes the answer of a running one outdated. It also
  // runs at the end of the scope.
  function dropRequest() {
    latestRequest++;
    loadCriticalPathsSoon.cancel();
  }
  onScopeEnd(
    scope,
    ObservableValue.stream([showCriticalPaths$, entries$, dateElement$, dependenciesElement$], (isShown, entries, date, links) => {
      // Must run before the next call is scheduled, since it would otherwise cancel that call too.
      dropRequest();
      if (isShown && entries.getSize() > 0 && date && links) void loadCriticalPathsSoon(date, links);
      else criticalUuids$.setValue(new Set());
    }),
    dropRequest,
  );

  return {
    milestones$,
    showCriticalPaths$,
    criticalUuids$,
    isMilestone,
    findArrowEnd,
    findDependencies,
    findLags,
  };
}
export type Schedule = ReturnType<typeof makeSchedule>;
