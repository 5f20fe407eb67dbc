/** What the entries' dates and dependencies amount to, before any of it has a place on the screen. */
import { debounce, once } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import type { ListElement, ListEntry, Uuid } from '../../shared/records';
import { getEntryValue } from '../../shared/utils/entryValue';
import { getTimeSpan, type TimeSpan } from '../timeAxis/days';
import { type ArrowEnd, type Dependency, getDependencyTag, getLagTimeSpan } from './dependencyArrows';
import { distinct, type GanttContext, type GanttFields, type GanttRows } from './ganttData';
import { joinTimeSpans } from './geometry';

export function makeSchedule({ $injector, scope, list }: GanttContext, fields: GanttFields, rows: GanttRows) {
  const { dateElement$, dependenciesElement$, subentriesElement$ } = fields;
  const { loadedListEntries$ } = rows;

  /** `descendants` holds the hull of everything below an entry. */
  function followTimeSpans(element$: typeof dateElement$) {
    // Entries are replaced, never changed in place: an edit reads the dates of one entry.
    const cache$ = computed(scope, [element$], (element) => ({ element, spans: new WeakMap<ListEntry, TimeSpan | undefined>() }));
    return computed(scope, [loadedListEntries$, cache$, subentriesElement$], (entries, { element, spans }, tree) => {
      const [own, descendants] = [new Map<Uuid, TimeSpan>(), new Map<Uuid, TimeSpan | undefined>()];
      for (const entry of element ? entries : []) {
        if (!spans.has(entry)) spans.set(entry, getTimeSpan(entry, element));
        const span = spans.get(entry);
        if (!span) continue;
        own.set(entry.uuid, span);
        for (const uuid of getEntryValue(entry, tree, 'parents') ?? []) descendants.set(uuid, joinTimeSpans(descendants.get(uuid), span));
      }
      return { own, descendants, getTimeSpanHull: (uuid: Uuid) => joinTimeSpans(own.get(uuid), descendants.get(uuid)) };
    });
  }
  const timeSpans$ = followTimeSpans(dateElement$);
  const secondaryTimeSpans$ = followTimeSpans(fields.secondaryDateElement$);

  /** An entry inside collapsed ones is drawn at the outermost of them. Nothing is drawn for one that the filter hides. */
  function findArrowEnd(listEntry: ListEntry, timeSpan = timeSpans$.getValue().own.get(listEntry.uuid)): ArrowEnd | undefined {
    const uuid = getEntryValue(listEntry, subentriesElement$.getValue(), 'parents')?.find(rows.isListEntryCollapsed) ?? listEntry.uuid;
    const rowIndex = rows.rowIndices$.getValue().get(uuid);
    if (!timeSpan || !rowIndex) return undefined;
    const hull = rows.isListEntryCollapsed(uuid) ? timeSpans$.getValue().getTimeSpanHull(uuid) : undefined;
    return { listEntry, timeSpan, drawnTimeSpan: hull ?? timeSpan, rowIndex, isHidden: uuid !== listEntry.uuid };
  }

  function findLinks() {
    const [timeSpans, rowIndices, element] = [timeSpans$.getValue(), rows.rowIndices$.getValue(), dependenciesElement$.getValue()];
    const entries = new Map(loadedListEntries$.getValue().map((entry) => [entry.uuid, entry]));
    const dependencies: Dependency[] = [];
    const lags: { id: string; targetUuid: Uuid; rowIndex: number; timeSpan: TimeSpan; lag: string }[] = [];
    for (const entry of entries.values()) {
      for (const targetUuid of getEntryValue(entry, element, 'references') ?? []) {
        const [targetEntry, targetSpan] = [entries.get(targetUuid), timeSpans.own.get(targetUuid)];
        if (!targetEntry || !targetSpan) continue;
        const tag = getDependencyTag(entry, element, targetUuid);
        const [source, target] = [findArrowEnd(entry), findArrowEnd(targetEntry)];
        if (source && target && source.rowIndex !== target.rowIndex) dependencies.push({ source, target, tag });
        const [timeSpan, rowIndex] = [getLagTimeSpan(targetSpan, tag), rowIndices.get(targetUuid)];
        if (timeSpan && rowIndex) lags.push({ id: `${entry.uuid}->${targetUuid}`, targetUuid, rowIndex, timeSpan, lag: tag.lag });
      }
    }
    return { dependencies, lags };
  }
  /** Computed when first drawn: one edit changes several of the sources in turn. */
  const getLinks$ = computed(scope, [timeSpans$, rows.rowIndices$, dependenciesElement$], () => once(findLinks));

  const isMilestone = (entry: ListEntry) => getEntryValue(entry, dependenciesElement$.getValue(), 'milestone') === true;
  const milestones$ = computed(scope, [loadedListEntries$, dependenciesElement$], (entries) => entries.filter(isMilestone));

  const showCriticalPaths$ = computed(scope, [fields.viewSettings$], (settings) => Boolean(settings.showCriticalPaths), distinct);
  const criticalUuids$ = ObservableValue.withOptions(new Set<Uuid>(), distinct);
  let latestRequest = 0;
  async function loadCriticalPaths(dateElement: ListElement, dependenciesElement: ListElement) {
    const request = latestRequest;
    try {
      const paths: { uuids: Uuid[] }[] = await $injector
        .get('TavrinStore')
        .list({ id: list.id })
        .loadCriticalPaths({ dateElementAllId: dateElement.id, dependencyElementAllId: dependenciesElement.id });
      if (request === latestRequest) criticalUuids$.setValue(new Set(paths.flatMap(({ uuids }) => uuids)));
    } catch (error) {
      console.warn('The critical paths could not be loaded.', error);
    }
  }
  const loadCriticalPathsSoon = debounce(loadCriticalPaths, 200);
  function dropRequest() {
    latestRequest++;
    loadCriticalPathsSoon.cancel();
  }
  onScopeEnd(
    scope,
    ObservableValue.stream(
      [showCriticalPaths$, loadedListEntries$, dateElement$, dependenciesElement$],
      (isShown, entries, date, links) => {
        dropRequest();
        if (isShown && entries.length > 0 && date && links) void loadCriticalPathsSoon(date, links);
        else criticalUuids$.setValue(new Set());
      },
    ),
    dropRequest,
  );

  return { timeSpans$, secondaryTimeSpans$, getLinks$, milestones$, showCriticalPaths$, criticalUuids$, isMilestone, findArrowEnd };
}
export type Schedule = ReturnType<typeof makeSchedule>;
