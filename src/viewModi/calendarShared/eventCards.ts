/**
 * Draws the events of a grid: `<div tavrin-calendar-events="placedEvents$" grid="grid"></div>`.
 *
 * A month can contain thousands of events, and entry cards are slow to draw. So every event is first drawn as a plain placeholder
 * with its time and title, and gets its card in idle time once it is near the viewport. Updates only redraw what has changed.
 */
import { isEqual } from 'lodash-es';
import type { ObservableValue as Observable } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { lazyModule } from '../../framework/modules';
import type { Moment } from '../../shared/dateTime';
import type { List, ListElement } from '../../shared/records';
import { formatLongDay } from '../../shared/utils/dates/dates';
import type { CalendarEvent } from './contracts';
import { addDays } from './days';
import type { GridContext } from './gridContext';
import { makeUpgradeQueue, type Upgradable } from './upgradeQueue';

type Side = 'top' | 'bottom' | 'left' | 'right';

export interface PlacedEvent {
  /** Undefined for the slot of an entry that is being drawn. */
  event?: CalendarEvent;
  /** CSS properties by their dashed names. */
  style?: Record<string, string>;
  /** "line": title on one line. "block": as high as its place. "card": as high as its content. */
  shape: 'line' | 'block' | 'card';
  /** Values of `data-drag-mode` for the body and the edges. Undefined if the event cannot be dragged. */
  dragModes?: Partial<Record<Side | 'body', string | number>>;
  offersUnschedule?: boolean;
  /** Set for a drag overlay, which always stays a placeholder. A floating one is placed in window coordinates, above everything else. */
  overlay?: 'inline' | 'floating';
  /** Shown instead of the event's own time; null shows none. */
  time?: { start: Moment; end: Moment } | null;
}

export interface EventCards {
  render(events: readonly PlacedEvent[] | null | undefined): void;
  destroy(): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    drawCalendarEvents: (scope: angular.IScope, container: HTMLElement, grid: GridContext) => EventCards;
  }
}

const timeTemplate = '<span class="tavrin-calendar-time" tavrin-calendar-event-time></span>';
/** Leaves out the time if there is none, as for most entries, since it would need a scope of its own. */
const makeEntryTemplate = (
  time: string,
) => `<div><tavrin-badge list="list" list-entry="event.listEntry" one-line="shape$ === 'line'" checkbox-position="'none'"
  max-list-elements="grid.badgeConfig$.maxListElements" image-position="shape$ === 'card' ? grid.badgeConfig$.imagePosition : 'none'"
  split-elements-filter="splitElementsFilter(args.listElement)">${time}</tavrin-badge></div>`;
const externalTemplate = `<div><tavrin-calendar-external-event-badge event="event.externalEvent"
  calendar="grid.externalCalendarsByUuid$[event.externalEvent.calendarUuid]">${timeTemplate}</tavrin-calendar-external-event-badge></div>`;

const sides: Side[] = ['top', 'bottom', 'left', 'right'];
interface TimeText {
  start: string;
  end: string;
}

interface CardValues {
  event: CalendarEvent;
  list?: List;
  /** Undefined in a card that shows no time. */
  time$: Observable<TimeText | null> | undefined;
  shape$: Observable<PlacedEvent['shape']>;
}

function make(tag: string, className: string, ...children: (Node | string)[]): HTMLElement {
  const element = document.createElement(tag);
  element.className = className;
  element.append(...children);
  return element;
}

function formatDays({ startDate, numberOfSpanningDays: days }: CalendarEvent) {
  const lastDay = days > 1 ? ` – ${formatLongDay(addDays(startDate, days - 1))}` : '';
  return formatLongDay(startDate) + lastDay;
}

const drawTime = ({ start, end }: TimeText) => [start, make('span', 'tavrin-calendar-time__end', end)];

function setAttribute(element: Element, name: string, value: string | number | boolean | undefined) {
  if (value === undefined) element.removeAttribute(name);
  else element.setAttribute(name, String(value));
}

/** Marks all parts of an event as hovered. An event that spans several weeks has one in each. */
function markHovered(key: string | undefined) {
  const className = 'tavrin-calendar-time-span--hovered';
  for (const piece of document.querySelectorAll(`.${className}`)) piece.classList.remove(className);
  for (const piece of key ? document.querySelectorAll(`[data-event-key="${CSS.escape(key)}"]`) : []) piece.classList.add(className);
}

const looksTheSame = (one: PlacedEvent, other: PlacedEvent) =>
  one.event === other.event &&
  one.time === other.time &&
  one.shape === other.shape &&
  isEqual(one.style, other.style) &&
  isEqual(one.dragModes, other.dragModes);

lazyModule('tavrin.viewModi.calendarShared').factory(
  'drawCalendarEvents',
  inject(['$compile', '$rootScope', '$translate', 'TavrinBadgeDisplay'], ($compile, $rootScope, $translate, TavrinBadgeDisplay) => {
    const linkEntryCard = $compile(makeEntryTemplate(''));
    const linkTimedCard = $compile(makeEntryTemplate(`<tavrin-badge-prepend>${timeTemplate}</tavrin-badge-prepend>`));
    const linkExternalCard = $compile(externalTemplate);
    const queue = makeUpgradeQueue($rootScope);

    function getTimeText({ event, time }: PlacedEvent, format: string): TimeText | null {
      const ownTime = event?.hasTime ? { start: event.startDate, end: event.endDate } : null;
      const shown = time === undefined ? ownTime : time;
      return shown && { start: shown.start.format(format), end: shown.end.isAfter(shown.start) ? ` – ${shown.end.format(format)}` : '' };
    }

    /** A class, so that the hundreds of items in a month share their methods. */
    class Item implements Upgradable {
      readonly element = make('div', '');
      placed!: PlacedEvent;
      content?: Element;
      controls?: HTMLElement[];
      /** Kept while the controls stay the same, since the pointer or the focus may be on one of them. */
      drawnControls: unknown;
      card?: angular.IScope & CardValues;

      constructor(
        readonly scope: angular.IScope,
        readonly grid: GridContext,
      ) {}

      getList() {
        const { event } = this.placed;
        return event?.listEntry && this.grid.listsById$.getValue()[event.listEntry.listId];
      }

      isDraggable() {
        const { listEntry, isVirtualOccurrence } = this.placed.event ?? {};
        return Boolean(listEntry && !isVirtualOccurrence && this.grid.mayUpdateByListId$.getValue()[listEntry.listId]);
      }

      show(next: Element) {
        if (this.content) this.content.replaceWith(next);
        else this.element.prepend(next);
        this.content = next;
      }

      drawStandIn() {
        const { placed, grid } = this;
        const { listEntry, externalEvent } = placed.event ?? {};
        const list = this.getList();
        const title = listEntry ? TavrinBadgeDisplay.getPrimaryDisplayString({ list, listEntry }) : (externalEvent?.title ?? '');
        const placeholder = make(
          'div',
          placed.shape === 'line' ? 'tavrin-badge tavrin-badge--one-line' : 'tavrin-badge',
          make('span', 'tavrin-badge-content', make('span', 'tavrin-badge-heading', title)),
        );
        const categoryId = listEntry && grid.getColorfulCategoryId(listEntry);
        if (categoryId) placeholder.classList.add('tavrin-badge--colorful', `tavrin-calendar-time-span-tail--colorful--${categoryId}`);
        const time = getTimeText(placed, grid.timeFormat$.getValue());
        if (time) placeholder.prepend(make('span', 'tavrin-calendar-time', ...drawTime(time)));
        this.show(placeholder);
      }

      upgrade() {
        const { placed, grid, element } = this;
        const [{ event, overlay }, list] = [placed, this.getList()];
        queue.remove(element);
        if (this.card || overlay || !event || (!list && !event.isExternal)) return;
        const card = this.scope.$new() as angular.IScope & CardValues;
        card.event = event;
        card.list = list;
        card.shape$ = ObservableValue(placed.shape);
        const time = getTimeText(placed, grid.timeFormat$.getValue());
        card.time$ = time || event.isExternal ? ObservableValue.withOptions(time, { distinctUntilChanged: true }) : undefined;
        this.card = card;
        this.drawControls();
        const link = event.isExternal ? linkExternalCard : time ? linkTimedCard : linkEntryCard;
        link(card, (clone) => clone && this.show(clone[0]));
      }

      dropCard() {
        this.card?.$destroy();
        this.card = undefined;
        // removed with jQuery, which also releases the card's data and listeners
        if (this.content) jQuery(this.content).remove();
        this.content = undefined;
      }

      drawControls() {
        const { placed } = this;
        const dragModes = this.isDraggable() ? placed.dragModes : undefined;
        const offersUnschedule = this.isDraggable() && placed.offersUnschedule;
        if (isEqual(this.drawnControls, [dragModes, offersUnschedule])) return;
        this.drawnControls = [dragModes, offersUnschedule];
        for (const control of this.controls ?? []) control.remove();
        this.controls = sides.flatMap((side) => {
          if (dragModes?.[side] === undefined) return [];
          const handle = make('span', `tavrin-calendar-event__handle tavrin-calendar-event__handle--${side}`);
          setAttribute(handle, 'data-drag-mode', dragModes[side]);
          return handle;
        });
        if (offersUnschedule) this.controls.push(this.makeUnscheduleButton());
        this.element.append(...this.controls);
      }

      makeUnscheduleButton() {
        const button = make('button', 'tavrin-ui-icon-button tavrin-calendar-event__unschedule', make('i', 'fa fa-calendar-times-o'));
        Object.assign(button, { type: 'button', title: $translate.instant('CALENDAR_VIEW.UNSCHEDULE') });
        button.addEventListener('click', () => {
          const { event } = this.placed;
          if (event?.listEntry) void this.grid.unscheduleListEntry(event.listEntry);
        });
        return button;
      }

      draw() {
        const { element, placed, grid } = this;
        const { event, style, shape, overlay } = placed;
        const listEntry = event?.listEntry;
        const color = event && grid.getColor(event);

        element.className = `tavrin-calendar-event tavrin-calendar-event--${shape}`;
        element.style.cssText = '';
        for (const [name, value] of Object.entries(style ?? {})) element.style.setProperty(name, value);
        if (color) element.style.setProperty('--event-color', color);
        setAttribute(element, 'data-event-key', event?.key);
        setAttribute(element, 'data-entry-uuid', event?.isVirtualOccurrence ? undefined : listEntry?.uuid);
        setAttribute(element, 'data-is-draggable', this.isDraggable());
        setAttribute(element, 'data-drag-mode', this.isDraggable() ? placed.dragModes?.body : undefined);
        setAttribute(element, 'data-is-overlay', overlay);
        // screen readers announce the day with the entry, which is a link inside
        setAttribute(element, 'role', event && 'group');
        setAttribute(element, 'aria-label', event && formatDays(event));
        this.fade();

        const time = this.card && getTimeText(placed, grid.timeFormat$.getValue());
        if (time && !this.card?.time$) this.dropCard();
        if (this.card) {
          // the card follows the entry by itself, so only the time is set
          this.card.time$?.setValue(time ?? null);
          this.card.shape$.setValue(shape);
          this.drawControls();
          return;
        }
        // a placeholder does not have the height of the card
        if (shape === 'card') this.upgrade();
        if (this.card) return;
        this.drawStandIn();
        if (overlay) this.drawControls();
        else queue.add(element, this);
      }

      fade() {
        const { element, placed, grid } = this;
        element.classList.toggle('tavrin-calendar-event--dragged', !placed.overlay && placed.event?.key === grid.draggedKey$.getValue());
      }

      update(next: PlacedEvent) {
        const last: PlacedEvent | undefined = this.placed;
        this.placed = next;
        // cards follow their entry by themselves, except for virtual occurrences
        if (last?.event?.isVirtualOccurrence && last.event !== next.event) this.dropCard();
        if (!last || !looksTheSame(last, next)) this.draw();
      }

      remove() {
        const { element, card } = this;
        queue.remove(element);
        card?.$destroy();
        // removed with jQuery, which also releases the card's data and listeners
        if (card) jQuery(element).remove();
        else element.remove();
      }
    }

    return (scope: angular.IScope, container: HTMLElement, grid: GridContext): EventCards => {
      const items = new Map<string, Item>();
      const splitElementsFilter = ({ id, listId }: ListElement) => id !== grid.sourcesByListId$.getValue()[listId]?.dateElementId;
      const cardsScope = Object.assign(scope.$new(), { grid, splitElementsFilter });

      function render(events: readonly PlacedEvent[] | null | undefined) {
        const next = new Map(events?.map((placed) => [placed.event?.key ?? 'new', placed]));
        for (const [key, item] of items) {
          if (next.has(key)) continue;
          item.remove();
          items.delete(key);
        }
        let cursor = container.firstElementChild;
        for (const [key, placed] of next) {
          const item = items.get(key) ?? new Item(cardsScope, grid);
          items.set(key, item);
          if (item.element === cursor) cursor = cursor.nextElementSibling;
          else container.insertBefore(item.element, cursor);
          item.update(placed);
          if (placed.overlay === 'floating' && !item.element.popover) {
            item.element.popover = 'manual';
            item.element.showPopover();
          }
        }
      }

      const findItem = ({ target }: Event) =>
        items.get((target as Element).closest<HTMLElement>('.tavrin-calendar-event')?.dataset.eventKey ?? '');
      let pointed: Item | undefined;
      function point(item?: Item) {
        if (item === pointed) return;
        pointed = item;
        if (item && !item.card) queue.prefer(item.element);
        markHovered(item?.placed.event?.key);
      }
      const listeners = new AbortController();
      const { signal } = listeners;
      container.addEventListener('mouseover', (event) => point(findItem(event)), { signal });
      container.addEventListener('mouseleave', () => point(), { signal });
      // Upgrade the card under the pointer, since it may be clicked next. Ignore scrolling, which moves elements under a resting pointer.
      const onMove = (event: MouseEvent) => {
        const item = findItem(event);
        if (item && !item.card && !item.placed.overlay) inDigest(scope, () => item.upgrade());
      };
      container.addEventListener('mousemove', onMove, { signal });

      const forAllItems = (operation: 'draw' | 'fade' | 'remove') => () => {
        for (const item of items.values()) item[operation]();
      };
      // the label fields also change when a list is loaded, for which its cards wait
      const { labelElementsByListId$, sourcesByListId$, externalCalendarsByUuid$, mayUpdateByListId$, timeFormat$ } = grid;
      const cleanUps = [
        ObservableValue.onChange(
          [labelElementsByListId$, sourcesByListId$, externalCalendarsByUuid$, mayUpdateByListId$, timeFormat$],
          forAllItems('draw'),
        ),
        grid.draggedKey$.onChange(forAllItems('fade')),
        forAllItems('remove'),
        () => items.clear(),
        () => listeners.abort(),
        () => cardsScope.$destroy(),
      ];
      return {
        render,
        destroy() {
          for (const cleanUp of cleanUps) cleanUp();
        },
      };
    };
  }),
);

lazyModule('tavrin.viewModi.calendarShared').directive(
  'tavrinCalendarEvents',
  inject(['drawCalendarEvents', 'ObservableValueFromTavgularExpression'], (drawCalendarEvents, ObservableValueFromTavgularExpression) => ({
    restrict: 'A',
    link(scope: angular.IScope, [container]: JQLite, attributes: angular.IAttributes) {
      const { render, destroy } = drawCalendarEvents(scope, container, scope.$eval(attributes.grid));
      onScopeEnd(
        scope,
        ObservableValueFromTavgularExpression<readonly PlacedEvent[] | null | undefined>({
          scope,
          expression: attributes.tavrinCalendarEvents,
        }).stream(render),
        destroy,
      );
    },
  })),
);

lazyModule('tavrin.viewModi.calendarShared').directive(
  'tavrinCalendarEventTime',
  inject([], () => ({
    restrict: 'A',
    link(scope: angular.IScope, [element]: JQLite) {
      // no unsubscribe needed: only this card uses the observable
      (scope as angular.IScope & CardValues).time$?.stream((time) => {
        element.hidden = !time;
        element.replaceChildren(...(time ? drawTime(time) : []));
      });
    },
  })),
);
