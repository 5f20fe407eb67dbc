import { computed } from '../../binding/screen';
import { drawTimeAxis } from '../timeAxis/axisLayer';
import { findPart } from './findPart';
import type { Schedule } from './schedule';
import type { Gantt } from './timeline';

/** Draws the time axis, and marks the milestones in its header. */
export function drawAxis({ $injector, scope, list, element, rows, timeline }: Gantt, { milestones$ }: Schedule) {
  const milestonesByDay$ = computed(
    scope,
    [milestones$],
    (milestones) => new Map(milestones.map(({ slot, timeSpan }) => [timeSpan?.end, slot])),
  );
  drawTimeAxis({
    $injector,
    scope,
    element,
    header: findPart(element, 'sections'),
    timeline,
    redrawOn: [milestonesByDay$],
    getMilestoneTitle(day) {
      const slot = milestonesByDay$.getValue().get(day) ?? -1;
      const listEntry = rows.entries$.getValue().getRecord(slot);
      if (!listEntry) return undefined;
      const name = $injector.get('CollectionService').getDisplayString({ listEntry, list, escapeHtmlAndAngular: false });
      return `${name}\n${$injector.get('$translate').instant('MILESTONE')}`;
    },
  });
}
