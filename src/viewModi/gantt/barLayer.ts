/** Draws everything on the time axis: bars, hulls, lags, milestones, arrows and the marks of a drag. */

import { ignoreCancel } from '../../binding/ignoreCancel';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { drawElement, drawIcon } from '../../binding/utils/drawElement';
import { categoryColors, dependencyTypes } from '../../shared/constants/lists';
import type { ListElement, ListEntry } from '../../shared/records';
import { getLighterColor } from '../../shared/utils/colors';
import { getEntryValue } from '../../shared/utils/entries/entryValue';
import { getTaskProgress, isTaskDone } from '../../shared/utils/entries/tasks';
import { getX, type TimeSpan } from '../timeAxis/days';
import { drawOnChange, makeGuard, makeLayer, makeShapeLayer, place, type Shape, setAttributes } from '../timeAxis/drawing';
import { type Dependency, getDependencyArrow, getDependencyTag, getHeadPoints } from './dependencyArrows';
import type { Slot } from './entryTable';
import { findPart } from './findPart';
import { applyDndStateToTimeSpanStyles, getStylesForTimeSpan, joinTimeSpans, ROW_HEIGHT } from './geometry';
import type { Gestures } from './gestures';
import type { Schedule } from './schedule';
import type { Gantt } from './timeline';

interface Row {
  key: string;
  slot: Slot;
  listEntry: ListEntry;
  rowIndex: number;
}

interface Bar extends Row {
  timeSpan: TimeSpan;
}

interface Arrow {
  key: string;
  path: string;
  head: string;
  modifiers: (string | false)[];
  dependency?: Dependency;
}

const CRITICAL_COLOR = '#fa8b1d';
const DONE_COLOR = categoryColors.find(({ taskAddonDoneColor }) => taskAddonDoneColor)?.colorHex ?? CRITICAL_COLOR;
const TINY_BAR_WIDTH = 50;
const block = 'tavrin-gantt-view__';
const drawSvg = (tag: string) => document.createElementNS('http://www.w3.org/2000/svg', tag);

/** `percent` is undefined if the list contains no tasks. */
function getFill(isCritical: boolean, percent: number | undefined) {
  const left = isCritical ? CRITICAL_COLOR : DONE_COLOR;
  const right = getLighterColor(left, isCritical ? 0.2 : 0.3);
  if (!percent && !isCritical) return undefined;
  const share = percent ?? 100;
  return `linear-gradient(90deg, ${left} ${share}%, ${right} ${share}%, ${right})`;
}

export function drawBars(gantt: Gantt, schedule: Schedule, { dndState$, dependencyDndState$, hoveredCell$ }: Gestures) {
  const { $injector, scope, list, element, fields, rows, timeline } = gantt;
  const [$translate, dates] = [$injector.get('$translate'), $injector.get('DateControlService')];
  const selection = $injector.get('CollectionServiceSelectedEntries');
  const { axis$, scrollerLogic, totalWidthOfFixedColumns$ } = timeline;
  const { firstRenderedRowIndex$, lastRenderedRowIndex$, scrollLeft$, canvasHeight$ } = scrollerLogic;
  const { criticalUuids$ } = schedule;
  const { entries$ } = rows;

  const getName = (listEntry: ListEntry) =>
    $injector.get('CollectionService').getDisplayString({ listEntry, list, escapeHtmlAndAngular: false });
  const getDateText = (entry: ListEntry, field: ListElement | undefined) =>
    getEntryValue(entry, field, 'date') &&
    dates.getDisplayString({
      startDate: getEntryValue(entry, field, 'date'),
      endDate: getEntryValue(entry, field, 'endDate'),
      duration: getEntryValue(entry, field, 'duration'),
      hasTime: getEntryValue(entry, field, 'hasTime'),
    });
  const toLines = (...lines: unknown[]) => lines.filter(Boolean).join('\n');
  const getBox = (uuid: string, timeSpan: TimeSpan, rowIndex: number, options?: { minWidth: number }) =>
    applyDndStateToTimeSpanStyles(
      axis$.getValue(),
      getStylesForTimeSpan(axis$.getValue(), timeSpan, rowIndex, options),
      uuid,
      dndState$.getValue(),
    );

  /* ---------------------------------------------------------------- bars */

  function fillBadge(badge: HTMLAnchorElement, listEntry: ListEntry, isCritical: boolean, doneChildren: number) {
    const taskData = fields.taskData$.getValue();
    const children = getEntryValue(listEntry, fields.subentriesElement$.getValue(), 'references') ?? [];
    const doneTask = taskData ? { [taskData.listElementKey]: [taskData.done?.id] } : {};
    const listEntries = [listEntry, ...children.map((_, index) => (index < doneChildren ? doneTask : {}))];
    const background = getFill(isCritical, taskData ? getTaskProgress({ taskData, listEntries }).percentage : undefined);
    const fill = drawElement('span', `${block}fill ${isCritical ? `${block}fill--critical` : ''}`);
    fill.style.background = background ?? '';

    const assignments = fields.assignmentsElement$.getValue();
    const hasPeople = assignments && getEntryValue(listEntry, assignments, 'persons')?.length;
    const people = hasPeople
      ? [drawElement('span', `${block}people`, $injector.get('drawCellValue')({ list, listElement: assignments, listEntry }))]
      : [];
    const isDone = taskData && isTaskDone(listEntry, taskData);
    badge.replaceChildren(
      ...(background ? [fill] : []),
      ...(isDone ? [drawIcon('tvi tvi-check')] : []),
      drawElement('span', 'tavrin-badge-content', drawElement('span', 'tavrin-badge-heading', getName(listEntry)), ...people),
    );
    const entryAllId = listEntry.shortId || listEntry.uuid;
    setAttributes(badge, {
      'open-entry-on-click': entryAllId,
      href: $injector.get('TavrinUrlService').getEntryHref({ listShortId: list.shortId, entryAllId }),
      title: toLines(
        getName(listEntry),
        getDateText(listEntry, fields.dateElement$.getValue()),
        schedule.isMilestone(listEntry) && $translate.instant('MILESTONE'),
        isCritical && $translate.instant('CRITICAL_PATH'),
      ),
    });
  }

  const drawBarNodes = makeLayer<Bar>(findPart(element, 'bars'), ({ key }) => {
    const badge = setAttributes(drawElement('a', 'tavrin-badge tavrin-badge--one-line'), { draggable: 'false', tabindex: '-1' });
    const node = drawElement(
      'div',
      `${block}badge-container`,
      badge,
      drawElement('span', `${block}badge-handle ${block}badge-handle--left`),
      drawElement('span', `${block}badge-handle ${block}badge-handle--right`),
      setAttributes(drawElement('span', `${block}add-dependency-handle`), { title: $translate.instant('GANTT_VIEW.ADD_DEPENDENCY') }),
    );
    node.setAttribute('list-entry-uuid', key);
    const ifChanged = makeGuard();
    return {
      node,
      update({ slot, listEntry, timeSpan, rowIndex }) {
        const isCritical = criticalUuids$.getValue().has(key);
        const doneChildren = rows.hasChildren(listEntry) ? entries$.getValue().countDoneChildren(slot) : 0;
        const sources = [fields.taskData$, fields.dateElement$, fields.assignmentsElement$].map((source$) => source$.getValue());
        ifChanged([listEntry, isCritical, doneChildren, ...sources], () => fillBadge(badge, listEntry, isCritical, doneChildren));

        const box = getBox(key, timeSpan, rowIndex);
        place(node, box);
        const covered = scrollLeft$.getValue() + totalWidthOfFixedColumns$.getValue() - box.left;
        node.style.setProperty('--covered', `${Math.max(0, Math.min(covered, box.width - 2 * TINY_BAR_WIDTH))}px`);
        const modifiers = {
          tiny: (timeSpan.end - timeSpan.start + 1) * axis$.getValue().widthPerDay < TINY_BAR_WIDTH,
          milestone: schedule.isMilestone(listEntry),
          dragged: dndState$.getValue()?.listEntry.uuid === key,
        };
        for (const [name, isOn] of Object.entries(modifiers)) node.classList.toggle(`${block}badge-container--${name}`, isOn);
        badge.classList.toggle('tavrin-badge-selected', selection.isListEntrySelected({ listId: list.id, listEntryUuid: key }));
      },
    };
  });

  /* ---------------------------------------------------------------- behind the bars */

  function getShapesOfRow({ slot, listEntry, rowIndex }: Row): Shape[] {
    const { uuid } = listEntry;
    const [axis, drag] = [axis$.getValue(), dndState$.getValue()];
    const { dates: spans, secondaryDates } = entries$.getValue();
    const isCollapsed = rows.isListEntryCollapsed(uuid) && rows.hasChildren(listEntry);
    const shapes: Shape[] = [];

    const secondary = isCollapsed ? secondaryDates.getHull(slot) : secondaryDates.getOwn(slot);
    if (secondary) {
      const field = fields.secondaryDateElement$.getValue();
      const box = getStylesForTimeSpan(axis, secondary, rowIndex, { insetY: 1 });
      shapes.push({
        key: `secondary:${uuid}`,
        className: `${block}secondary-time-span`,
        title: toLines(field?.name, getDateText(listEntry, field)),
        ...box,
      });
    }

    let own = spans.getOwn(slot);
    if (own && drag?.listEntry.uuid === uuid) own = { start: own.start + drag.startDateDelta, end: own.end + drag.endDateDelta };
    const hull = isCollapsed && joinTimeSpans(own, spans.getHullOfDescendants(slot));
    if (hull) {
      const title = getName(listEntry);
      shapes.push({
        key: `hull:${uuid}`,
        className: `${block}hull`,
        title,
        text: own ? '' : title,
        ...getStylesForTimeSpan(axis, hull, rowIndex),
      });
    }
    return shapes;
  }

  function getLagShapes(first: number, last: number): Shape[] {
    const drag = dndState$.getValue();
    return schedule.findLags(first, last).map(({ id, targetUuid, timeSpan, rowIndex, lag }) => {
      const box = getStylesForTimeSpan(axis$.getValue(), timeSpan, rowIndex, {
        minWidth: 5,
        insetY: 0,
        insetXInDayMode: 0,
        insetXInWeekMode: 0,
      });
      const shift = drag?.listEntry.uuid === targetUuid && drag.dragMode !== 'start-date' ? drag.clientXDelta : 0;
      const title = dates.getDurationDisplayString(lag);
      return { key: id, className: `${block}lag`, title, ...box, left: box.left + shift, width: Math.max(5, box.width - 1) };
    });
  }

  function getMilestoneShapes(): Shape[] {
    const { widthPerDay } = axis$.getValue();
    return schedule.milestones$.getValue().flatMap(({ uuid, timeSpan }) => {
      if (!timeSpan) return [];
      const box = getBox(uuid, timeSpan, 0, { minWidth: 0 });
      const [left, width] = [box.left + box.width - (5 * widthPerDay) / 8, Math.max(5, widthPerDay / 4)];
      return { key: `milestone:${uuid}`, className: `${block}milestone`, left, width, top: 0, height: canvasHeight$.getValue() };
    });
  }

  /* ---------------------------------------------------------------- arrows */

  async function openDependencyArrowSettings({ source, target }: Dependency) {
    const listElement = fields.dependenciesElement$.getValue();
    const [sourceListEntry, targetListEntry] = [source.listEntry, target.listEntry];
    if (!listElement || !sourceListEntry || !targetListEntry || !fields.canUpdateListEntries$.getValue()) return;
    const parameters = { list: fields.list$.getValue(), listElement, sourceListEntry, targetListEntry };
    const dialog = await $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'DependencySettingsDialog')(parameters);
    await ignoreCancel(dialog.open());
  }

  const getArrowTooltip = ({ source, target, tag }: Dependency) =>
    toLines(
      source.listEntry &&
        target.listEntry &&
        $translate.instant('DEPENDENCIES.IS_DEPENDENT_ON', { entryA: getName(source.listEntry), entryB: getName(target.listEntry) }),
      $translate.instant((dependencyTypes[tag.type] ?? dependencyTypes.sf).titleTranslateId),
      tag.text,
    );

  const makeArrowLayer = (container: Element) =>
    makeLayer<Arrow>(container, () => {
      const [node, title, line, target, head] = ['g', 'title', 'path', 'path', 'polygon'].map(drawSvg);
      setAttributes(line, { 'stroke-width': '2', fill: 'none' });
      setAttributes(target, { 'stroke-width': '10', fill: 'none', class: `${block}arrow-target` });
      node.append(title, target, line, head);
      let dependency: Dependency | undefined;
      const ifChanged = makeGuard();
      node.addEventListener('click', () => dependency && void openDependencyArrowSettings(dependency));
      return {
        node,
        update(arrow) {
          dependency = arrow.dependency;
          if (dependency) {
            const { source, target, tag } = dependency;
            ifChanged([source.listEntry, target.listEntry, tag], () => {
              title.textContent = getArrowTooltip({ source, target, tag });
            });
          }
          const modifiers = arrow.modifiers.filter(Boolean).map((name) => ` ${block}arrow--${name}`);
          setAttributes(node, { class: `${block}arrow${modifiers.join('')}` });
          for (const path of [line, target]) setAttributes(path, { d: arrow.path });
          setAttributes(head, { points: arrow.head });
        },
      };
    });

  function toArrow(dependency: Dependency): Arrow {
    const { source, target } = dependency;
    const { path, head, isValid } = getDependencyArrow(axis$.getValue(), dependency, dndState$.getValue());
    const modifiers = [!isValid && 'invalid-timing', (source.isHidden || target.isHidden) && 'points-to-or-from-hull'];
    return { key: `${source.uuid}-${target.uuid}`, path, head, modifiers, dependency };
  }

  function getPreviewArrows(): Arrow[] {
    const [drag, cell] = [dependencyDndState$.getValue(), hoveredCell$.getValue()];
    const { find } = entries$.getValue();
    const source = drag && schedule.findArrowEnd(find(drag.sourceListEntry.uuid));
    if (!drag || !source) return [];
    const { targetListEntry } = drag;
    if (!targetListEntry) {
      const { left, top, height } = getStylesForTimeSpan(axis$.getValue(), source.timeSpan, source.rowIndex);
      const y = top + height / 2;
      const path = `M ${left - 5},${y}L${left + Math.min(drag.clientXDelta, -20)},${y}`;
      return [{ key: 'dependency-dnd--no-target', path, head: getHeadPoints([left, y], -1), modifiers: ['virtual'] }];
    }
    const targetSlot = find(targetListEntry.uuid);
    const target = schedule.findArrowEnd(targetSlot) ?? (cell && schedule.findArrowEnd(targetSlot, { start: cell.day, end: cell.day }));
    if (!target) return [];
    const arrow = toArrow({
      source,
      target,
      tag: getDependencyTag(drag.sourceListEntry, fields.dependenciesElement$.getValue(), targetListEntry.uuid),
    });
    return [{ ...arrow, modifiers: ['virtual', ...arrow.modifiers] }];
  }

  /* ---------------------------------------------------------------- marks of the pointer */

  function getPointerShapes(): Shape[] {
    const [axis, drag, link, cell] = [axis$.getValue(), dndState$.getValue(), dependencyDndState$.getValue(), hoveredCell$.getValue()];
    const shape = (name: string, box: Omit<Shape, 'key' | 'className'>): Shape => ({ key: name, className: block + name, ...box });
    const dayWidth = Math.max(1, axis.widthPerDay);
    const getOwnTimeSpan = ({ uuid }: ListEntry) => entries$.getValue().dates.getOwn(entries$.getValue().find(uuid));
    const dragged = drag && getOwnTimeSpan(drag.listEntry);
    if (drag && dragged) {
      const day = drag.dragMode === 'end-date' ? dragged.end + drag.endDateDelta : dragged.start + drag.startDateDelta;
      return [shape('target-day', { left: getX(axis, day), top: 0, width: dayWidth, height: canvasHeight$.getValue() })];
    }
    const cellBox = cell && { left: getX(axis, cell.day), top: cell.rowIndex * ROW_HEIGHT, width: dayWidth, height: ROW_HEIGHT };
    const isUndated = cell && !getOwnTimeSpan(cell.listEntry);
    if (!link) return cellBox && isUndated ? [shape('hovered-cell', cellBox)] : [];

    const rowIndex = rows.getRowIndex((link.targetListEntry ?? link.sourceListEntry).uuid);
    const row = shape('target-row', {
      left: 0,
      top: rowIndex * ROW_HEIGHT,
      width: scrollerLogic.canvasWidth$.getValue(),
      height: ROW_HEIGHT,
    });
    if (!cell || !isUndated) return [row];
    return [
      row,
      shape('preview-bar', getStylesForTimeSpan(axis, { start: cell.day, end: cell.day }, cell.rowIndex, { insetXInDayMode: 15 })),
    ];
  }

  /* ---------------------------------------------------------------- when to draw */

  const [drawShapes, drawPointerShapes] = ['shapes', 'pointer-shapes'].map((name) => makeShapeLayer(findPart(element, name)));
  const [drawArrows, drawPreviewArrows] = ['stored-arrows', 'preview-arrow'].map((name) => makeArrowLayer(findPart(element, name)));
  const placement = [axis$, firstRenderedRowIndex$, lastRenderedRowIndex$, rows.rows$, rows.arrivals$, dndState$];

  const getRenderedRows = () =>
    rows
      .getRows(firstRenderedRowIndex$.getValue(), lastRenderedRowIndex$.getValue())
      .flatMap(({ listEntry, ...row }): Row | [] => (listEntry ? { ...row, listEntry } : []));

  const selectionChanges$ = ObservableValue(0);
  onScopeEnd(
    scope,
    selection.onChange(() => selectionChanges$.setValue(selectionChanges$.getValue() + 1)),
  );
  const looks = [criticalUuids$, fields.taskData$, fields.assignmentsElement$, selectionChanges$, scrollLeft$, totalWidthOfFixedColumns$];
  drawOnChange(scope, [...placement, ...looks], () =>
    drawBarNodes(
      getRenderedRows().flatMap((row) => {
        const timeSpan = entries$.getValue().dates.getOwn(row.slot);
        return timeSpan ? { ...row, timeSpan } : [];
      }),
    ),
  );

  drawOnChange(scope, [...placement, canvasHeight$], () => {
    const [first, last] = [firstRenderedRowIndex$.getValue(), lastRenderedRowIndex$.getValue()];
    const ofRows = getRenderedRows().flatMap(getShapesOfRow);
    drawShapes([...getMilestoneShapes(), ...getLagShapes(first, last), ...ofRows]);
    drawArrows(schedule.findDependencies(first, last).map(toArrow));
  });

  drawOnChange(scope, [axis$, rows.rows$, dndState$, dependencyDndState$, hoveredCell$], () => {
    drawPointerShapes(getPointerShapes());
    drawPreviewArrows(getPreviewArrows());
  });
}
