import { range } from 'lodash-es';
import type { Observables } from '../../binding/contracts';
import { followToday } from '../../binding/dates/today';
import { drawElement } from '../../binding/utils/drawElement';
import type { Injector } from '../../framework/injectables';
import { formatDayAndMonth } from '../../shared/utils/dates/dates';
import { type Day, fromDay, getIsoWeekday, getX, type TimeSpan, toDay } from './days';
import { drawOnChange, makeShapeLayer, type Shape } from './drawing';
import type { EndlessAxis } from './endlessAxis';

/** Narrower days have no space for their number. */
const MIN_LABELED_DAY_WIDTH = 22;

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  /** Contains the backdrops. */
  element: HTMLElement;
  header: HTMLElement;
  timeline: EndlessAxis;
  /** Makes the empty header cell of a column. */
  makeSection?: (section: TimeSpan) => HTMLElement;
  /** Returns the tooltip of a day that is marked as a milestone. */
  getMilestoneTitle?: (day: Day) => string | undefined;
  redrawOn?: Observables;
}

/** Draws the dates in the header, and weekends, column borders and the current day behind the rows. */
export function drawTimeAxis(options: Options) {
  const { $injector, scope, element, header, timeline, getMilestoneTitle, redrawOn = [] } = options;
  const { makeSection = () => drawElement('div', '') } = options;
  const $translate = $injector.get('$translate');
  const { axis$, visibleSections$ } = timeline;
  const backdrops = [...element.querySelectorAll('.tavrin-time-axis__backdrop')].map(makeShapeLayer);

  const today$ = followToday(scope);
  drawOnChange(scope, [axis$, visibleSections$, today$, ...redrawOn], () => {
    const [axis, sections, today] = [axis$.getValue(), visibleSections$.getValue(), toDay(today$.getValue())];
    const { unit, widthPerDay } = axis;

    function drawDay(day: Day) {
      const title = getMilestoneTitle?.(day);
      const kind = day === today ? 'today' : title && 'milestone';
      const node = drawElement('span', kind ? `tavrin-time-axis__day--${kind}` : '', fromDay(day).format('D'));
      return title ? Object.assign(node, { title }) : node;
    }

    function drawContent({ start, end }: TimeSpan) {
      const date = fromDay(start);
      if (unit === 'day') return [date.format('ddd'), drawDay(start)];
      const [name, detail] = {
        week: () => [
          `${formatDayAndMonth(date)} – ${formatDayAndMonth(fromDay(end))}`,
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
        const node = makeSection(section);
        node.className = `tavrin-time-axis__section tavrin-time-axis__section--${unit}`;
        node.append(...drawContent(section));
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
