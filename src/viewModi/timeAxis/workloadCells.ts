/*
 * Turns a person's workload into DOM elements for the time axis. The caller passes in the
 * statistics, while the axis, the visible days and the rules are read from their observables at
 * each call. Nothing here subscribes to them, so the caller has to fill and draw again when they
 * change. Cells take their colour from the open tasks, whereas the markers judge the total work,
 * finished tasks included.
 */
import { max, min } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { drawElement, drawIcon } from '../../binding/utils/drawElement';
import type { Injector } from '../../framework/injectables';
import type { EntryWords } from '../../shell/contracts';
import { type Day, fromDay, getX, type TimeSpan, toDay } from './days';
import { drawMarker } from './drawing';
import type { EndlessAxis } from './endlessAxis';
import {
  getWorkingDays,
  getWorstWorkloadEvaluationForUser,
  makeWorkloadFormat,
  toPercent,
  type UserWorkload,
  type WorkloadRules,
} from './workload';

/**
 * Bare RGB values, so that the same entry serves for the translucent background and the solid
 * border.
 */
const colors = { PROBLEMATIC: '255, 0, 0', WARNING: '255, 165, 0', FINE: '52, 177, 7', WITHOUT_HOURS: '0, 122, 255' };
const markerClasses = { PROBLEMATIC: 'tavrin-color-dangerzone', WARNING: 'tavrin-color-warning', FINE: 'tavrin-color-muted' };

const withHours = (text: string, hours: string) => (hours ? `${text} (${hours})` : text);

interface Options {
  $injector: Injector;
  timeline: EndlessAxis;
  rules$: ReadOnlyObservableValue<WorkloadRules>;
  entryWords: EntryWords;
}

/** Draws a person's work: a cell for each column, and markers that point to work outside the visible days. */
export function makeWorkloadCells({ $injector, timeline, rules$, entryWords }: Options) {
  const $translate = $injector.get('$translate');
  const formatWorkload = makeWorkloadFormat($injector);
  const { axis$, visibleDays$ } = timeline;

  // Fills an existing cell, which may have been used for another person or column. The column must
  // start on the first day of its unit, since the statistics are looked up by that day.
  function fillCell(cell: HTMLElement, ofUser: UserWorkload | undefined, column: TimeSpan) {
    const [axis, rules] = [axis$.getValue(), rules$.getValue()];
    // The end day belongs to the column, hence the 1: days 10 to 16 at 20 pixels per day are 140
    // pixels wide.
    Object.assign(cell.style, { left: `${getX(axis, column.start)}px`, width: `${(column.end - column.start + 1) * axis.widthPerDay}px` });
    // Clears what an earlier call left behind. Setting className also removes the modifier for
    // problematic cells, and the empty textContent removes the old bar and text. Without this, a
    // cell that now has no work would keep its old content.
    Object.assign(cell, { className: 'tavrin-workload__cell', title: '', textContent: '' });
    const stats = ofUser?.columns.get(column.start);
    if (!ofUser || !stats) return cell;

    const { workload, workloadOfOpenTasks, entryUuids, openEntryUuids } = stats;
    // Whether there are hours depends on the total, but the evaluation looks at open tasks. A
    // column whose work is finished is therefore FINE, and one whose tasks have no hours gets its
    // own colour.
    const evaluation = workload > 0 ? getWorstWorkloadEvaluationForUser(ofUser, column, rules, 'workloadOfOpenTasks') : 'WITHOUT_HOURS';
    // Compares the open hours with the capacity of the whole column: 46 hours in a week of 5
    // working days at 8 hours give 6. Rounding removes floating-point remainders, which would
    // otherwise show up as a tiny overload. A column can be PROBLEMATIC without an overload,
    // because the evaluation goes by single days.
    const overload = Number((workloadOfOpenTasks - getWorkingDays(column, rules).length * rules.maxWorkloadPerDayAndUser).toFixed(2));
    // Separate parts, because in narrow cells the overload stays visible longest.
    const drawPart = (name: string, text: string) => drawElement('span', `tavrin-workload__${name}`, text);
    const count = $translate.instant('ENTRIES_COUNT', { count: entryUuids.size, entryType: 'task' });
    const hours = formatWorkload(workload);
    const label =
      overload > 0
        ? [
            drawPart('count', `${count} `),
            drawPart('effort', `(${hours} `),
            drawPart('overload', `(+${formatWorkload(overload)})`),
            drawPart('effort', ')'),
          ]
        : [drawPart('count', withHours(count, hours))];
    const isProblematic = evaluation === 'PROBLEMATIC';

    const bar = drawElement('span', 'tavrin-workload__bar');
    const text = drawElement('span', 'tavrin-workload__text', ...label);
    // inside the count, so that both make room for the hours in narrow cells
    if (isProblematic) label[0].prepend(drawIcon('tvi tvi-warning'));
    Object.assign(bar.style, { background: `rgba(${colors[evaluation]}, 0.4)`, border: `1px solid rgb(${colors[evaluation]})` });
    if (workload > 0) {
      // Limited to 100 so that the bar does not grow out of its cell.
      const percent = Math.min(100, toPercent(workload, rules));
      bar.style.height = `${percent}%`;
      // From 50 percent on, the text gets the same height as the bar. Below that, it is moved up
      // from the bottom by the height of the bar.
      text.style[percent >= 50 ? 'height' : 'bottom'] = `${percent}%`;
    }
    cell.append(bar, text);
    cell.classList.toggle('tavrin-workload__cell--problematic', isProblematic);
    cell.title = [
      withHours($translate.instant('ENTRIES_COUNT', { ...entryWords, count: entryUuids.size }), formatWorkload(workload)),
      withHours(
        $translate.instant('OPEN_ENTRIES_COUNT', { ...entryWords, count: openEntryUuids.size }),
        formatWorkload(workloadOfOpenTasks),
      ),
    ].join('\n');
    return cell;
  }

  // Returns at most one marker per side, for the nearest column with work that lies outside the
  // visible days.
  function drawMarkers(ofUser: UserWorkload, name: string) {
    const [visible, { unit }, columns] = [visibleDays$.getValue(), axis$.getValue(), [...ofUser.columns.keys()]];
    // The visible days can begin in the middle of a column. If they start on a Wednesday and the
    // unit is a week, that week is partly in view and must not get a marker on the left.
    const firstVisibleColumn = toDay(fromDay(visible.start).startOf(unit));
    const draw = (side: 'left' | 'right', start: Day | undefined) => {
      // The max and min of an empty list are undefined, which means there is no work on that side.
      if (start === undefined) return [];
      const column = { start, end: toDay(fromDay(start).endOf(unit)) };
      const evaluation = getWorstWorkloadEvaluationForUser(ofUser, column, rules$.getValue(), 'workload');
      const title = $translate.instant('GANTT_VIEW.SHOW_WORK', { side, name });
      // A click goes to the middle of the column. The result is rounded down because a day is a
      // whole number: a column from 10 to 15 leads to day 12.
      return [drawMarker(side, title, () => timeline.showDate(Math.floor((column.start + column.end) / 2)), markerClasses[evaluation])];
    };
    return [
      ...draw('left', max(columns.filter((day) => day < firstVisibleColumn))),
      ...draw('right', min(columns.filter((day) => day > visible.end))),
    ];
  }

  return { fillCell, drawMarkers };
}
