/** Lets the user move rows in the tree and reorder columns. */

import { compact, range } from 'lodash-es';
import { computed, onScopeEnd } from '../../binding/screen';
import { drawElement } from '../../binding/utils/drawElement';
import type { ListEntriesDndConfig, SubentriesDragAndDropParameters } from '../../entries/contracts';
import { jQuery } from '../../framework/jquery';
import type { ListElement } from '../../shared/records';
import { findPart } from './findPart';
import type { Gantt } from './timeline';

/**
 * Also the selector by which a former indicator is found and removed.
 */
const indicatorClass = 'tavrin-gantt-view-depth-indicator';

/**
 * Moves the dragged copy to its new inset and draws one strip per possible level. With a minimum
 * depth of 1, a maximum of 3 and a target of 2, the strips are 0 to 3: strip 0 is disabled and
 * strip 2 is active.
 */
const applyInsetToDomElementClone: SubentriesDragAndDropParameters['applyInsetToDomElementClone'] = (drag) => {
  const target = drag.clone.querySelector<HTMLElement>('[tavrin-subentries-dnd-transform-target]');
  if (!target) return;
  Object.assign(target.style, { marginLeft: '0', transform: `translateX(${drag.inset})` });
  const levels = range(drag.dndMaxTargetDepth + 1).map((depth) => {
    const level = drawElement('div', `${indicatorClass}__level`);
    level.classList.toggle(`${indicatorClass}__level--active`, depth === drag.dndTargetDepth);
    level.classList.toggle(`${indicatorClass}__level--disabled`, depth < drag.dndMinTargetDepth);
    level.style.width = `${drag.insetPerLevel}px`;
    return level;
  });
  // The copy may still hold the indicator of an earlier call, so that one goes before the new one
  // is added.
  drag.clone.querySelector(`.${indicatorClass}`)?.remove();
  target.after(drawElement('div', indicatorClass, ...levels));
};

export function makeSubentriesDragAndDrop({ $injector, scope, element, fields, rows, timeline }: Omit<Gantt, 'scroller'>) {
  const { start, end } = $injector.get('TavrinUiDragAndDropScrollInterface').events;
  // The logic gets at most one entry, the record of row 1. The list is empty while that record is
  // not loaded, because compact drops the undefined value.
  const logic = $injector.get('SubentriesDragAndDropLogic')({
    listEntries$: computed(scope, [rows.rows$], () => compact([rows.getRecordOfRow(1)])),
    subentriesElement$: fields.subentriesElement$,
    availableWidth$: computed(
      scope,
      [timeline.columns$],
      (columns) => columns.find(({ listElement }) => listElement.isPrimary)?.width ?? 0,
    ),
    getListEntryForDomElement: (row) => rows.findRow(row.getAttribute('list-entry-uuid')),
    applyInsetToDomElementClone,
    isListEntryCollapsed: rows.isListEntryCollapsed,
    collapseListEntry: rows.collapseListEntry,
    openCollapsedListEntry: rows.openCollapsedListEntry,
  });
  onScopeEnd(scope, logic.destroy);

  const config: ListEntriesDndConfig = {
    containerSelector: '[subentries-dnd-container]',
    listEntryElementSelector: '[subentries-dnd-item]',
    listEntryElementHandleSelector: '.tavrin-time-axis__fixed',
    dragConfig: {
      direction: 'vertical',
      axis: 'y',
      // Both values are read at the time of the attempt, so a change of rights or order counts at
      // once. Rows stay put in any order but the ascending subentry order.
      moves: () => fields.canUpdateListEntries$.getValue() && rows.isOrderedBySubentriesAscending$.getValue(),
    },
    onDragInstanceReady({ dragInstance }) {
      // Looked up at each event, because this function is given no scroller.
      const getScroller = () => jQuery(findPart(element, 'scroller'));
      dragInstance.on('drag', () => getScroller().trigger(start, [{ direction: 'y' }])).on('dragend', () => getScroller().trigger(end));
      logic.onDragInstanceReady({ dragInstance });
    },
  };
  return { logic, config };
}

/**
 * The library moves the header nodes itself, so the new order is read from the page on drop, the
 * nodes are put back on dragend, and only then is the order stored in the view.
 */
export function startReorderingColumns({ $injector, scope, view, element, fields }: Gantt) {
  const drake = $injector.get('makeDrake')([findPart(element, 'column-headers')], {
    // A column can be dragged by its menu only, and only with the right to update views.
    moves: (_column, _source, handle) =>
      fields.canUpdateListViews$.getValue() && handle.closest('.tavrin-gantt-view__column-menu') !== null,
    invalid: () => false,
    direction: 'horizontal',
    axis: 'x',
    mirrorContainer: document.body,
  });
  $injector.get('handleEscDuringDragAndDrop')(drake);
  onScopeEnd(scope, () => drake.destroy());

  let formerNext: Node | null = null;
  // Set by a drop alone. After a cancelled drag it is still undefined, so dragend saves nothing.
  let order: ListElement[] | undefined;
  drake
    .on('drag', (column: Element) => {
      formerNext = column.nextSibling;
    })
    .on('drop', (_column: Element, target: Element) => {
      const elements = fields.visibleListElements$.getValue();
      // Follows the order of the nodes in the page. A node whose uuid matches no visible element
      // adds nothing.
      order = [...target.children].flatMap((node) => elements.filter(({ uuid }) => uuid === node.getAttribute('list-element-uuid')));
    })
    .on('dragend', (column: Element) => {
      // Put the column back, since the template owns these nodes and expects them in their old places.
      formerNext?.parentNode?.insertBefore(column, formerNext);
      if (!order) return;
      view.setElementOrder(order);
      order = undefined;
      fields.saveView();
    });
}
