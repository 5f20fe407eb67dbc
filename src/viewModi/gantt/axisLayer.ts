import { range } from 'lodash-es';
import { drawElement } from '../../binding/drawElement';
import { moment } from '../../shared/dateTime';
import { drawOnChange, findPart, makeShapeLayer, type Shape } from './drawing';
import { type Day, fromDay, getIsoWeekday, getX, type TimeSpan, toDay } from './geometry';
import type { Schedule } from './schedule';
import type { Gantt } from './timeline';

/** Below this width a day has no room for its number. */
const MIN_LABELED_DAY_WIDTH = 22;

/** The dates in the header, and weekends, column borders and today behind the rows and the workload. */
export function drawAxis({ $injector, scope, list, element, timeline }: Gantt, { milestones$, timeSpans$ }: Schedule) {
  const $translate = $injector.get('$translate');
  const { axis$, visibleSections$ } = timeline;
  const backdrops = [...element.querySelectorAll('.tavrin-time-axis__backdrop')].map(makeShapeLayer);
  const header = findPart(element, 'sections');

  drawOnChange(scope, [axis$, visibleSections$, milestones$, timeSpans$], () => {
    const [axis, sections, today] = [axis$.getValue(), visibleSections$.getValue(), toDay(moment())];
    const { unit, widthPerDay } = axis;
    const milestones = new Map(milestones$.getValue().map((entry) => [timeSpans$.getValue().own.get(entry.uuid)?.end, entry]));

    function drawDay(day: Day) {
      const milestone = milestones.get(day);
      const kind = day === today ? 'today' : milestone && 'milestone';
      const node = drawElement('span', kind ? `tavrin-time-axis__day--${kind}` : '', fromDay(day).format('D'));
      if (!milestone) return node;
      const name = $injector.get('CollectionService').getDisplayString({ listEntry: milestone, list, escapeHtmlAndAngular: false });
      return Object.assign(node, { title: `${name}\n${$translate.instant('MILESTONE')}` });
    }

    function drawContent({ start, end }: TimeSpan) {
      const date = fromDay(start);
      if (unit === 'day') return [date.format('ddd'), drawDay(start)];
      const [name, detail] = {
        week: () => [
          `${date.format('D MMM')} – ${fromDay(end).format('D MMM')}`,
          $translate.instant('GANTT_VIEW.WEEK', { week: date.week() }),
        ],
        month: () => [date.format('MMMM'), date.format('YYYY')],
        quarter: () => [$translate.instant('GANTT_VIEW.QUARTER', { quarter: date.quarter() }), date.format('YYYY')],
        year: () => [date.format('YYYY'), ''],
      }[unit]();
      const monthCount = { week: 0, month: 0, quarter: 3, year: 12 }[unit];
      const monthFormat = widthPerDay > 1.2 ? 'MMM' : 'M';
      const labels =
        widthPerDay >= MIN_LABELED_DAY_WIDTH
          ? range(start, end + 1).map(drawDay)
          : range(monthCount).map((index) => drawElement('span', '', date.clone().add(index, 'months').format(monthFormat)));
      return [
        drawElement('span', 'tavrin-time-axis__section-name', name, drawElement('span', '', detail)),
        drawElement('span', 'tavrin-time-axis__days', ...labels),
      ];
    }

    header.replaceChildren(
      ...sections.map((section) => {
        const node = drawElement('div', `tavrin-time-axis__section tavrin-time-axis__section--${unit}`, ...drawContent(section));
        Object.assign(node.style, {
          left: `${getX(axis, section.start)}px`,
          width: `${(section.end - section.start + 1) * widthPerDay}px`,
        });
        return node;
      }),
    );

    const stripe = (name: string, day: Day, left = getX(axis, day), width = Math.max(1, widthPerDay)): Shape => ({
      key: `${name}:${day}`,
      className: `tavrin-time-axis__${name}`,
      left,
      width,
      top: 0,
      height: 0,
    });
    const days = widthPerDay < 4 ? [] : sections.flatMap(({ start, end }) => range(start, end + 1));
    const shapes = [
      ...days.filter((day) => getIsoWeekday(day) >= 6).map((day) => stripe('weekend', day)),
      stripe('today', today),
      ...sections.map(({ end }) => stripe('border', end, getX(axis, end + 1) - 1, 1)),
      stripe('today-line', today, getX(axis, today + 0.5) - 0.75, 1.5),
    ];
    for (const draw of backdrops) draw(shapes);
  });
}
