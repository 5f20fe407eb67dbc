import { range as rangeOf, times } from 'lodash-es';
import type { ReadOnlyObservableValue as Observable } from '../../../binding/contracts';
import { ObservableValue } from '../../../binding/observableValue';
import { onScopeEnd } from '../../../binding/screen';
import type { Injector } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import type { ListEntry, Uuid } from '../../../shared/records';
import { escapeMarkup } from '../../../shared/utils/html';
import type { Blocks } from './blocks';
import type { DragAndDrop } from './dragAndDrop';
import { INSET_PER_LEVEL, names } from './names';
import { arrangeChildren, changeHeight, findRowsBetween, toOffsets } from './rowWindow';

const ONE_LINE_HEIGHT = 28;
/** With up to this many rows, all of them are in the page. */
const FEW_ROWS = 80;
/** Pixels outside the window for which rows are drawn. They are redrawn when less than half of that is left. */
const MARGIN = 600;

const rowTemplate = document.createElement('template');
rowTemplate.innerHTML = `<div role="listitem" subentries-dnd-item tavrin-inline-edit-container><div class="${names.indicator}"></div><div
  class="tavrin-outline-view__row__content"><button type="button" tabindex="-1" class="${names.toggle}" ${names.ignoreClicks}><i
  aria-hidden="true"></i></button><button type="button" tabindex="-1" class="${names.dot}" subentries-dnd-item-handle
  ${names.ignoreClicks}></button><div class="${names.text}"><div class="${names.rendered} tavrin-rich-text"></div></div><span
  class="tavrin-outline-view__row__counts"></span></div></div>`;

interface Row {
  element: HTMLElement;
  /** The block's index among the visible blocks when the row was last drawn. */
  index: number;
  /** What each part of the row shows, to update only the parts that change. */
  shown: Map<string, string>;
  /** The scope of the cards embedded in the text. */
  embedScope?: angular.IScope;
}

interface Options {
  $injector: Injector;
  scope: angular.IScope;
  container: HTMLElement;
  blocks: Blocks;
  dragAndDrop: DragAndDrop;
  focusedListEntryUuid$: Observable<Uuid | null>;
  selectedUuids$: Observable<ReadonlySet<Uuid>>;
  highlightMultiple$: Observable<readonly string[] | null | undefined>;
  /** Highlighted while another entry is the root. */
  markedUuid: Uuid | null | undefined;
}

export type Rows = ReturnType<typeof makeRows>;

/**
 * Draws the rows synchronously and without a template: a page can have thousands of blocks, and the next key may need the row that the
 * last one has created. Only the rows around the window are in the page, between two spacers.
 */
export function makeRows({ $injector, scope, container, blocks, dragAndDrop, focusedListEntryUuid$, selectedUuids$, ...options }: Options) {
  const entries = $injector.get('QuilloryEntriesService');
  const render = $injector.get('OutlineRenderService');
  const { directionOfWriting$, permissions$ } = $injector.get('QuilloryCurrentNotebookService');
  const $translate = $injector.get('$translate');
  const isOnPhone = $injector.get('tavrinIsOnMobilePhone');
  const [spacerAbove, spacerBelow] = [container.previousElementSibling, container.nextElementSibling] as HTMLElement[];
  const hoveredLine$ = ObservableValue<Uuid | null>(null);
  const rows = new Map<Uuid, Row>();
  /** The heights of rows that are not exactly one line high. */
  const heights = new Map<Uuid, number>();
  const getHeight = (uuid: Uuid) => heights.get(uuid) ?? ONE_LINE_HEIGHT;
  let range = { first: 0, end: 0 };
  let measured: { visible: ListEntry[]; offsets: number[] } | undefined;

  /** Updates the height of one block without reading the others, which would be too slow on a long page. */
  function setHeight(uuid: Uuid, height: number) {
    if (getHeight(uuid) === height) return;
    if (height === ONE_LINE_HEIGHT) heights.delete(uuid);
    else heights.set(uuid, height);
    const index = rows.get(uuid)?.index ?? -1;
    if (measured?.visible[index]?.uuid === uuid) changeHeight(measured.offsets, index, height);
    else measured = undefined;
  }
  const observer = new ResizeObserver((changes) => {
    for (const { target, borderBoxSize } of changes) {
      if (borderBoxSize[0].blockSize > 0) setHeight(target.getAttribute(names.uuid) ?? '', borderBoxSize[0].blockSize);
    }
  });

  /* -------------------------------------------------------------------------- one row */

  const count = (id: string, value = 0): string => (value > 0 ? $translate.instant(id, { count: value }) : '');

  function getTooltipForOutlineEntry(entry: ListEntry) {
    if (!permissions$.getValue().notesList.access) return null;
    const lines = [
      entry.updated_by_displayname,
      $injector.get('$filter')<(timestamp: string) => string>('dateLocaleHumanized')(entry.updated_at),
      count('NOTIFICATION_COUNT', entries.notificationCountPerEntry$.getValue().get(entry.uuid)),
      count('COMMENT_COUNT', entry.comment_count),
      count('OPEN_TASK_COUNT', entries.openTasksCountPerConnectedEntryIncludingDescendents$.getValue().get(entry.uuid)),
    ];
    return lines.filter(Boolean).join('\n');
  }

  function writeCounts(entry: ListEntry) {
    const write = (id: string, value: number | undefined, className: string, icon = '') =>
      value ? `<span class="${className}" title="${escapeMarkup(count(id, value))}">${icon}${Number(value)}</span>` : '';
    const withIcon = (id: string, value: number | undefined, icon: string) =>
      write(id, value, 'tavrin-outline-view__count', `<i class="tvi ${icon}" aria-hidden="true"></i>`);
    const notifications = entries.notificationCountPerEntry$.getValue().get(entry.uuid);
    return (
      write('NOTIFICATION_COUNT', notifications, 'tavrin-ui-notification-badge--has-notifications') +
      withIcon('COMMENT_COUNT', entry.comment_count, 'tvi-comments') +
      withIcon('LINKED_REFERENCES_COUNT', entries.findAll(entries.getReferrerUuids(entry)).length, 'tvi-link')
    );
  }

  /** Draws a line for each ancestor below the root page, or from the root block down. */
  function writeLines(entry: ListEntry, depth: number) {
    const ancestors = entries.getParentUuids(entry).slice(Math.max(blocks.getRootDepth(), 1));
    const lines = times(Math.min(depth, ancestors.length), (index) => {
      const hovered = ancestors[index] === hoveredLine$.getValue() ? ` ${names.line}--hovered` : '';
      return `<span class="${names.line}${hovered}" ${names.lineUuid}="${escapeMarkup(ancestors[index])}"></span>`;
    });
    return lines.join('');
  }

  function getClassNamesForRow(entry: ListEntry, isParked: boolean) {
    const { uuid } = entry;
    const modifiers = {
      highlighted: uuid === options.markedUuid && !blocks.isRoot(entry),
      selected: selectedUuids$.getValue().has(uuid),
      collapsed: blocks.isListEntryCollapsed(uuid),
      'root-entry': blocks.isRoot(entry),
      'colorful-dot': entries.statusColorPerEntry$.getValue().has(uuid),
      parked: isParked,
    };
    return Object.entries(modifiers).map(([name, isOn]) => [`${names.row}--${name}`, isOn] as const);
  }

  function showText(row: Row, element: HTMLElement, html: string) {
    row.embedScope?.$destroy();
    element.innerHTML = html;
    if (!element.querySelector('a[tavrin-inline]')) return;
    row.embedScope = scope.$new();
    $injector.get('TavrinEmbedRenderService').renderHtmlContent({ element: jQuery(element), scope: row.embedScope });
  }

  function showToggle(toggle: HTMLElement, state: string) {
    const closedIcon = directionOfWriting$.getValue() === 'rtl' ? 'left' : 'right';
    const isOpen = state.startsWith('open');
    toggle.hidden = state === '';
    toggle.title = $translate.instant(isOpen ? 'OUTLINE.COLLAPSE' : 'OUTLINE.EXPAND');
    toggle.ariaExpanded = String(isOpen);
    toggle.style.insetInlineStart = isOnPhone ? '' : '-17px';
    toggle.children[0].className = `fa fa-chevron-${isOpen ? 'down' : closedIcon} fa-fw`;
  }

  function update(row: Row, entry: ListEntry, parkedAt?: number) {
    const { element, shown } = row;
    function show(className: string, value: string, apply: (part: HTMLElement, value: string) => void) {
      if (shown.get(className) === value) return;
      shown.set(className, value);
      apply(element.querySelector(`.${className}`) as HTMLElement, value);
    }
    const setHtml = (part: HTMLElement, html: string) => {
      part.innerHTML = html;
    };
    const depth = dragAndDrop.getShownDepth(entry);
    const text = { renderLinks: true, renderMarkdown: true, renderLatex: true, highlightTerms: options.highlightMultiple$.getValue() };
    const toggleState = `${blocks.isListEntryCollapsed(entry.uuid) ? 'closed' : 'open'} ${directionOfWriting$.getValue()}`;

    for (const [className, isOn] of getClassNamesForRow(entry, parkedAt !== undefined)) element.classList.toggle(className, isOn);
    element.style.top = parkedAt === undefined ? '' : `${parkedAt}px`;
    element.style.paddingInlineStart = `${depth * INSET_PER_LEVEL}px`;
    element.ariaLevel = String(depth + 1);
    show(names.indicator, writeLines(entry, depth), setHtml);
    show(names.toggle, blocks.hasChildren(entry) ? toggleState : '', showToggle);
    show(names.dot, entries.statusColorPerEntry$.getValue().get(entry.uuid) ?? '', (dot, color) => dot.style.setProperty('color', color));
    show(names.rendered, render.getHtmlTitleForListEntry({ listEntry: entry, ...text }), (part, html) => showText(row, part, html));
    show('tavrin-outline-view__row__counts', writeCounts(entry), setHtml);
  }

  function makeRow(uuid: Uuid): Row {
    const element = document.importNode(rowTemplate.content.children[0], true) as HTMLElement;
    element.className = names.row;
    element.setAttribute(names.uuid, uuid);
    element.querySelector(`.${names.dot}`)?.setAttribute('aria-label', $translate.instant('OUTLINE.BLOCK_ACTIONS'));
    observer.observe(element);
    const row = { element, index: -1, shown: new Map() };
    rows.set(uuid, row);
    return row;
  }

  /* ------------------------------------------------------------------------ all rows */

  function getOffsets() {
    const visible = blocks.visibleListEntries$.getValue();
    if (measured?.visible !== visible) {
      measured = { visible, offsets: toOffsets(visible.map(({ uuid }) => getHeight(uuid))) };
    }
    return measured.offsets;
  }
  const getTop = () => spacerAbove.getBoundingClientRect().top;

  function findRange(margin: number) {
    const { length } = getOffsets();
    if (length <= FEW_ROWS) return { first: 0, end: length - 1 };
    const top = getTop();
    return findRowsBetween(getOffsets(), -top - margin, innerHeight - top + margin);
  }

  /** With `onlyNewRows`, rows that stay in the page are not updated. */
  function draw({ onlyNewRows = false, wanted = findRange(MARGIN) } = {}) {
    const visible = blocks.visibleListEntries$.getValue();
    const [focusedUuid, draggedUuid] = [focusedListEntryUuid$.getValue(), dragAndDrop.logic.dndListEntry$.getValue()?.uuid];
    // A drag determines its target from neighbouring rows, so keep them all.
    range = draggedUuid
      ? { first: Math.min(wanted.first, range.first), end: Math.min(Math.max(wanted.end, range.end), visible.length) }
      : wanted;

    const indexes = rangeOf(range.first, range.end);
    const focusedIndex = focusedUuid ? blocks.indexOf(focusedUuid) : -1;
    const isParked = focusedIndex >= 0 && (focusedIndex < range.first || focusedIndex >= range.end);
    if (isParked) indexes[focusedIndex < range.first ? 'unshift' : 'push'](focusedIndex);
    const offsets = getOffsets();

    const drawn = new Set<Element>();
    for (const index of indexes) {
      const entry = visible[index];
      const known = rows.get(entry.uuid);
      const row = known ?? makeRow(entry.uuid);
      row.index = index;
      if (!known || !onlyNewRows || index === focusedIndex)
        update(row, entry, isParked && index === focusedIndex ? offsets[index] : undefined);
      drawn.add(row.element);
    }
    for (const [uuid, { element, embedScope }] of rows) {
      if (drawn.has(element)) continue;
      rows.delete(uuid);
      observer.unobserve(element);
      embedScope?.$destroy();
      element.remove();
    }
    arrangeChildren(container, [...drawn], { fixed: rows.get(focusedUuid ?? '')?.element, ignored: rows.get(draggedUuid ?? '')?.element });
    spacerAbove.style.height = `${offsets[range.first]}px`;
    spacerBelow.style.height = `${offsets[visible.length] - offsets[range.end]}px`;
  }

  function drawIfNeeded() {
    const needed = findRange(MARGIN / 2);
    // A change that is waiting for its frame draws these rows anyway.
    if (frame === undefined && needed.first < needed.end && (needed.first < range.first || needed.end > range.end))
      draw({ onlyNewRows: true });
  }

  let frame: number | undefined;
  /** Draws in the next frame, because a single user action causes several changes. */
  function drawSoon() {
    frame ??= requestAnimationFrame(() => {
      frame = undefined;
      draw();
    });
  }

  const listening = new AbortController();
  const { signal } = listening;
  document.addEventListener('scroll', drawIfNeeded, { capture: true, passive: true, signal });
  window.addEventListener('resize', drawIfNeeded, { signal });
  window.addEventListener('beforeprint', () => draw({ wanted: { first: 0, end: blocks.visibleListEntries$.getValue().length } }), {
    signal,
  });
  window.addEventListener('afterprint', () => draw(), { signal });
  // Created on demand, because it says how long ago the block was changed.
  container.addEventListener('pointerover', ({ target }) => {
    const dot = (target as Element).closest<HTMLElement>(`.${names.dot}`);
    const entry = entries.find(dot?.closest(`[${names.uuid}]`)?.getAttribute(names.uuid));
    if (dot && entry) dot.title = getTooltipForOutlineEntry(entry) ?? '';
  });
  const { dndListEntry$, dndTargetDepth$, maxVisualDepth$ } = dragAndDrop.logic;
  const followed = [
    ...[blocks.visibleListEntries$, focusedListEntryUuid$, selectedUuids$, hoveredLine$, options.highlightMultiple$, directionOfWriting$],
    ...[entries.statusColorPerEntry$, entries.notificationCountPerEntry$, render.version$, $injector.get('OutlineService').pendingTexts$],
    ...[dndListEntry$, dndTargetDepth$, maxVisualDepth$],
  ];
  onScopeEnd(scope, ObservableValue.stream(followed, drawSoon), () => {
    if (frame !== undefined) cancelAnimationFrame(frame);
    listening.abort();
    observer.disconnect();
  });

  return {
    hoveredLine$,
    /**
     * Draws the row of the focused block now. Determining how many others are affected would force a layout, so they wait for the next
     * frame.
     */
    drawFocusedRow() {
      const { length } = blocks.visibleListEntries$.getValue();
      const end = length <= FEW_ROWS ? length : Math.min(range.end, length);
      draw({ onlyNewRows: true, wanted: { first: Math.min(range.first, end), end } });
    },
    getElement: (uuid: Uuid) => rows.get(uuid)?.element,
    /** Converts a position in the window to an offset from the top of the first row. */
    toOffset: (clientY: number) => clientY - getTop(),
    /** Returns the blocks whose top or bottom edge is in the range. */
    findCrossed(from: number, to: number) {
      const offsets = getOffsets();
      const isInside = (offset: number) => offset >= from && offset < to;
      return blocks.visibleListEntries$.getValue().filter((_entry, index) => isInside(offsets[index]) || isInside(offsets[index + 1]));
    },
  };
}
