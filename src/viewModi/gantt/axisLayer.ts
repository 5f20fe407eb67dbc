import { computed } from '../../binding/screen';
import { drawTimeAxis } from '../timeAxis/axisLayer';
import { findPart } from './findPart';
import type { Schedule } from './schedule';
import type { Gantt } from './timeline';

/** The time axis, with the milestones marked in its header. */
export function drawAxis({ $injector, scope, list, element, timeline }: Gantt, { milestones$, timeSpans$ }: Schedule) {
  const milestonesByDay$ = computed(
    scope,
    [milestones$, timeSpans$],
    (milestones, { own }) => new Map(milestones.map((entry) => [own.get(entry.uuid)?.end, entry])),
  );
  drawTimeAxis({
    $injector,
    scope,
    element,
    header: findPart(element, 'sections'),
    timeline,
    redrawOn: [milestonesByDay$],
    getMilestoneTitle(day) {
      const listEntry = milestonesByDay$.getValue().get(day);
      if (!listEntry) return undefined;
      const name = $injector.get('CollectionService').getDisplayString({ listEntry, list, escapeHtmlAndAngular: false });
      return `${name}\n${$injector.get('$translate').instant('MILESTONE')}`;
    },
  });
}
