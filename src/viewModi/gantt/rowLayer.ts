/** Draws the rows with their fixed columns, and handles clicks on them. */
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { drawElement, drawIcon, redraw } from '../../binding/utils/drawElement';
import type { SubentriesDragAndDrop } from '../../entries/contracts';
import type { ListElement, ListEntry } from '../../shared/records';
import { entryValueKey, getEntryValue } from '../../shared/utils/entries/entryValue';
import { subentryPathToDepth } from '../../shared/utils/entries/subentryPaths';
import { isTaskDone } from '../../shared/utils/entries/tasks';
import { type Drawn, drawMarker, drawOnChange, makeGuard, makeLayer, setAttributes } from '../timeAxis/drawing';
import type { Slot } from './entryTable';
import { findPart } from './findPart';
import { ROW_HEIGHT } from './geometry';
import type { Gantt } from './timeline';

interface Row {
  /**
   * The uuid of the entry. It is known before the record is, so selection and drag and drop can
   * identify the row from the start.
   */
  key: string;
  slot: Slot;
  /** Can be undefined for a moment after the row has come into view. */
  listEntry: ListEntry | undefined;
  /**
   * Counts from 1 and is shown to the user as the row number.
   */
  rowIndex: number;
}

interface Cell {
  /**
   * Joins everything that createCell reads only once, such as the category and whether there is
   * task data. A change in any of these therefore needs a new cell, not an update.
   */
  key: string;
  listEntry: ListEntry;
  listElement: ListElement;
  width: number;
  /**
   * True only if both the row and the column are selected.
   */
  isSelected: boolean;
}

const block = 'tavrin-gantt-view__';
const taskCheckbox =
  '<tavrin-ui-task-checkbox list-entry="listEntry$" list="list$" task-data="taskData$" may-edit="mayEdit$"></tavrin-ui-task-checkbox>';

/**
 * Keeps nodes only for the rows in view. Layers match rows and cells by key and update the nodes
 * that stay, while guards skip the costly parts of an update when their inputs are the same. One
 * click listener on the whole element serves all rows and finds its target through attributes.
 */
export function drawRows(
  { $injector, scope, list, element, fields, rows, timeline }: Gantt,
  tree: SubentriesDragAndDrop,
  editCell: () => void,
) {
  const [$translate, selection] = [$injector.get('$translate'), $injector.get('CollectionServiceSelectedEntries')];
  const { firstRenderedRowIndex$, lastRenderedRowIndex$ } = timeline.scrollerLogic;
  const ofList = { listId: list.id };
  const container = findPart(element, 'rows');
  const { isOnMobilePhone } = $injector.get('$rootScope');
  // Compiled once here and then linked for each title that needs a checkbox.
  const linkTaskCheckbox = $injector.get('$compile')(taskCheckbox);
  // Unescaped, because the result goes into text content and title attributes, where escaped
  // characters would show up literally.
  const getName = (listEntry: ListEntry) =>
    $injector.get('CollectionService').getDisplayString({ listEntry, list, escapeHtmlAndAngular: false });

  function setNameLink(link: HTMLElement, listEntry: ListEntry) {
    // The short id is preferred, with the uuid as fallback. The same value goes into the link
    // address and into the attribute that onClick reads.
    const entryAllId = listEntry.shortId || listEntry.uuid;
    const href = $injector.get('TavrinUrlService').getEntryHref({ listShortId: list.shortId, entryAllId });
    setAttributes(link, { href, draggable: 'false', 'open-entry-on-click': entryAllId }).textContent = getName(listEntry);
  }

  function createTitle(first: ListEntry): Drawn<ListEntry> {
    const toggle = drawElement('button', `tavrin-ui-icon-button ${block}toggle`, drawIcon('tvi tvi-arrow-open'));
    const title = drawElement('a', `${block}title tavrin-one-line-ellipsis`);
    // screen readers read the title first
    const node = setAttributes(drawElement('span', `${block}tree`, title, toggle), { 'tavrin-subentries-dnd-transform-target': '' });
    setAttributes(toggle, { type: 'button', 'toggle-entry-collapsed-on-click': first.uuid });
    const listEntry$ = ObservableValue(first);
    // AngularJS does not know when the drawn node is removed, so this scope lives until destroy is
    // called.
    const checkboxScope = Object.assign(scope.$new(), {
      listEntry$,
      list$: fields.list$,
      taskData$: fields.taskData$,
      mayEdit$: fields.canUpdateListEntries$,
    });
    // Decided once per title. The cell key contains whether task data exists, so the title is made
    // anew when that changes.
    if (fields.taskData$.getValue()) linkTaskCheckbox(checkboxScope, (clone) => clone && toggle.after(clone[0]));
    // The linked checkbox shows its first values only after a digest, and drawing does not start
    // one by itself.
    scope.$applyAsync();
    const ifChanged = makeGuard();
    return {
      node,
      destroy: () => checkboxScope.$destroy(),
      update(listEntry) {
        const [isTree, isCollapsed] = [rows.isOrderedBySubentriesAscending$.getValue(), rows.isListEntryCollapsed(listEntry.uuid)];
        const maxDepth = tree.maxVisualDepth$.getValue();
        ifChanged([listEntry, isTree, isCollapsed, maxDepth], () => {
          const name = getName(listEntry);
          const depth = subentryPathToDepth(getEntryValue(listEntry, fields.subentriesElement$.getValue(), 'path'));
          // Indents by 25 pixels per level, up to the greatest visual depth: depth 5 with a
          // maximum of 3 gives 75px. Outside the tree order there is no indent.
          node.style.marginLeft = `${isTree ? Math.min(depth, maxDepth) * 25 : 0}px`;
          // A collapsed entry keeps its toggle in other orders too, so that it can be opened
          // again. Hiding the button by visibility keeps its space in the row.
          toggle.style.visibility = (isTree || isCollapsed) && rows.hasChildren(listEntry) ? '' : 'hidden';
          setAttributes(toggle, {
            'aria-expanded': String(!isCollapsed),
            title: $translate.instant('GANTT_VIEW.TOGGLE_SUBENTRIES', { name }),
          });
          setNameLink(title, listEntry);
          // Passes the new record on to the checkbox, which was linked with this observable and is
          // not linked again.
          listEntry$.setValue(listEntry);
        });
      },
    };
  }

  // The primary column gets the title with toggle and checkbox, and other columns a plain value.
  // The kind is fixed for the life of the cell.
  function createCell({ listEntry, listElement }: Cell): Drawn<Cell> {
    const isNumber = ['Number', 'Formula'].includes(fields.getCategoryName(listElement));
    const node = drawElement('div', `${block}column ${isNumber ? `${block}column--number` : ''}`);
    setAttributes(node, { role: 'gridcell', 'list-element-uuid': listElement.uuid });
    const title = listElement.isPrimary ? createTitle(listEntry) : undefined;
    const value = drawElement('div', `${block}value`);
    // the input of a selected cell stays beside it
    node.append(title?.node ?? value);
    const ifChanged = makeGuard();
    return {
      node,
      destroy: title?.destroy,
      update({ listEntry, listElement, width, isSelected }) {
        node.style.width = `${width}px`;
        node.classList.toggle(`${block}column--selected`, isSelected);
        // Width and selection apply to both kinds of cell, so they are set before the title takes
        // over the rest.
        if (title) return title.update(listEntry);
        const unsaved = $injector.get('CellTexts').getUnsaved({ listElement, listEntry });
        const isPending = unsaved !== undefined && $injector.get('CellTexts').isPending({ listElement, listEntry });
        // The pending state is not passed to the drawing call, but a change of it must still cause
        // a redraw.
        ifChanged([listEntry, listElement, unsaved, isPending], () => {
          const content = $injector.get('drawCellValue')({ list, listElement, listEntry, unsaved });
          // a checkbox that is replaced while the mouse button is down gets no click
          if (value.firstChild) redraw(value.firstChild, content);
          else value.append(content);
        });
      },
    };
  }

  function createRow({ key }: Row): Drawn<Row> {
    const index = setAttributes(drawElement('span', `${block}index`), { 'aria-hidden': 'true' });
    const checkbox = setAttributes(drawElement('button', `tavrin-cell-checkbox ${block}select`), {
      type: 'button',
      role: 'checkbox',
      tabindex: '-1',
    });
    checkbox.title = $translate.instant('GANTT_VIEW.SELECT');
    const [cells, markerCell] = [
      drawElement('div', `${block}cells`),
      setAttributes(drawElement('div', `${block}cells`), { role: 'gridcell' }),
    ];
    const staticColumn = setAttributes(drawElement('div', `${block}static-column`, drawIcon('tvi tvi-drag'), index, checkbox), {
      role: 'gridcell',
    });
    // The fixed part holds the drag icon, number, checkbox and columns. The marker cell beside it
    // belongs to the timeline area.
    const node = drawElement('div', `${block}row`, drawElement('div', 'tavrin-time-axis__fixed', staticColumn, cells), markerCell);
    // Other code finds rows by these attributes: row dragging looks for the item attribute, and
    // both dragging and onClick read the entry uuid.
    setAttributes(node, { role: 'row', 'list-entry-uuid': key, 'selection-key': key, 'subentries-dnd-item': '' });
    const drawCells = makeLayer(cells, createCell);
    const ifMarkerChanged = makeGuard();
    return {
      node,
      // The cells have to go with the row, since the title among them owns an AngularJS scope.
      destroy: () => drawCells([]),
      update({ slot, listEntry, rowIndex }) {
        if (index.textContent !== String(rowIndex)) index.textContent = String(rowIndex);
        // Without a record only the row number is brought up to date. The arrival of records
        // triggers another drawing, which fills in the rest.
        if (!listEntry) return;
        const isSelected = selection.isListEntrySelected({ ...ofList, listEntryUuid: key });
        const taskData = fields.taskData$.getValue();
        node.classList.toggle(`${block}row--selected`, isSelected);
        node.classList.toggle(`${block}row--parent`, rows.hasChildren(listEntry));
        node.classList.toggle(`${block}row--done`, Boolean(taskData && isTaskDone(listEntry, taskData)));
        setAttributes(checkbox, { 'aria-checked': String(isSelected) });
        drawCells(
          timeline.columns$.getValue().map(({ listElement, width }) => ({
            key: [listElement.uuid, listElement.elementcategory, listElement.isPrimary, Boolean(taskData)].join(),
            listEntry,
            listElement,
            width,
            isSelected: isSelected && selection.isListElementSelected({ ...ofList, listElementUuid: listElement.uuid }),
          })),
        );

        const [span, visible] = [rows.entries$.getValue().dates.getOwn(slot), timeline.visibleDays$.getValue()];
        // Set only if the bar lies wholly outside the visible days. With days 10 to 20 in view, a
        // span of 3 to 8 gives left and 25 to 30 gives right, while 5 to 12 gives none because
        // part of it shows.
        const side = span && (span.end < visible.start ? 'left' : span.start > visible.end ? 'right' : undefined);
        // The record is compared on phones, where its name can be drawn in this cell.
        ifMarkerChanged([side, span, isOnMobilePhone && listEntry], () => {
          // Phones show no columns. Show the name in the row if there is no bar in view that names the entry.
          const isNameMissing = isOnMobilePhone && (!span || side);
          const names = isNameMissing ? [drawElement('a', `${block}row-name tavrin-one-line-ellipsis`)] : [];
          for (const link of names) setNameLink(link, listEntry);
          // With no dates, or with the bar in view, there is nothing to point to. The cell then
          // holds the name at most, and any former marker is removed.
          if (!span || !side) return markerCell.replaceChildren(...names);
          const title = $translate.instant('GANTT_VIEW.SHOW_ENTRY', { name: getName(listEntry) });
          const marker = drawMarker(side, title, () => timeline.showDate(span.start));
          markerCell.replaceChildren(...(side === 'left' ? [marker, ...names] : [...names, marker]));
        });
      },
    };
  }

  const drawRowNodes = makeLayer(container, createRow);
  // An empty range until the first drawing. It is kept between drawings so that a drag can extend
  // the range drawn last.
  let [first, last] = [1, 0];
  const sources = [
    rows.rows$,
    rows.arrivals$,
    rows.isOrderedBySubentriesAscending$,
    fields.taskData$,
    timeline.columns$,
    timeline.visibleDays$,
  ];
  const drawRowsInView = drawOnChange(scope, [...sources, firstRenderedRowIndex$, lastRenderedRowIndex$, tree.dndListEntry$], () => {
    // If rows 5 to 30 are drawn and a drag scrolls the view to 12 to 37, first stays 5 and last
    // becomes 37. Without a drag the range simply follows the view, but never starts before row 1.
    const dragged = tree.dndListEntry$.getValue();
    // During a drag, rows are only added, since the dragged row must stay in the page.
    first = Math.min(Math.max(1, firstRenderedRowIndex$.getValue()), dragged ? first : Number.POSITIVE_INFINITY);
    last = Math.max(lastRenderedRowIndex$.getValue(), dragged ? last : 0);
    const height = rows.rows$.getValue().length * ROW_HEIGHT;
    // The padding stands in for the rows above that are not drawn. With first at 11 it is ten row
    // heights, which puts row 11 in its proper place.
    Object.assign(container.style, { paddingTop: `${(first - 1) * ROW_HEIGHT}px`, height: `${height}px` });
    drawRowNodes(rows.getRows(first, last), dragged?.uuid);
  });
  // Selection and unsaved texts are not among the observed sources, so their events have to
  // request a drawing.
  onScopeEnd(
    scope,
    selection.onChange(drawRowsInView),
    $injector.get('$rootScope').$on('tavrin-unsaved-cell-text-changed', drawRowsInView),
  );

  // Reached only when the click neither toggled subentries nor opened an entry. An Alt-click on a
  // title also ends up here and toggles the selection of the row.
  function onRowClicked(event: MouseEvent, listEntry: ListEntry) {
    const target = event.target as Element;
    const cell = target.closest(`.${block}column`);
    if (target.closest(`.${block}select`) || (cell && event.altKey))
      return selection.toggleListEntrySelected({ ...ofList, listEntryUuid: listEntry.uuid });
    const listElement = fields.visibleListElements$.getValue().find(({ uuid }) => uuid === cell?.getAttribute('list-element-uuid'));
    // The task checkbox and links react to clicks themselves, so these must not select the cell or
    // start an edit.
    if (!cell || !listElement || target.closest('tavrin-ui-task-checkbox, a[href]')) return;
    selection.replaceElementSelection({ ...ofList, listElementUuids: [listElement.uuid] });
    selection.replaceSelection({ ...ofList, selectedUuids: [listEntry.uuid] });
    // Checked after selecting, so users without the right to edit can still select a cell.
    if (!fields.canUpdateListEntries$.getValue()) return;
    if (target.closest('.tavrin-cell-checkbox')) {
      // A value that was never set counts as unchecked, so the first click stores true.
      void rows.updateEntry(listEntry, { [entryValueKey(listElement, 'checked')]: !getEntryValue(listEntry, listElement, 'checked') });
    } else editCell();
  }

  function onClick(event: MouseEvent) {
    const events = $injector.get('TavrinGlobalEventService');
    const read = (name: string) => (event.target as Element).closest(`[${name}]`)?.getAttribute(name);
    const [entryAllId, toggledUuid] = [read('open-entry-on-click'), read('toggle-entry-collapsed-on-click')];
    // Returns before preventDefault, so that the browser opens the new tab from the link itself.
    if (entryAllId && events.didUserIntentToOpenContentInANewTab(event)) return;
    // Has to come before the movement check. Otherwise the browser would follow the link at the
    // end of a drag that began on a title.
    if (entryAllId || toggledUuid) event.preventDefault();
    // A click by keyboard has no pointer movement to check.
    if (event.detail > 0 && events.didCursorMoveDuringLastClick()) return;
    const listEntry = rows.findRow(read('list-entry-uuid'));
    // The toggle wins over everything else, and the title link over the row.
    if (toggledUuid) (rows.isListEntryCollapsed(toggledUuid) ? rows.openCollapsedListEntry : rows.collapseListEntry)(toggledUuid);
    else if (entryAllId && !event.altKey) void $injector.get('TavrinUrlService').goToEntryState({ entryAllId });
    else if (listEntry) onRowClicked(event, listEntry);
  }
  // A native listener runs outside AngularJS, so the handler is wrapped for its changes to reach
  // the bindings.
  element.addEventListener('click', (event) => inDigest(scope, () => onClick(event)));
}
