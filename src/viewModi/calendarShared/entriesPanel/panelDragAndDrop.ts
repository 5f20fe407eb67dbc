/*
 * Turns the drop of a panel card into an update of the entry's date. The returned configuration
 * says which cards may be dragged and where they may land. On a drop, the stored date is read
 * first, then the target element determines the changes, and both together give the payload for
 * the store.
 */
import type { ListEntriesDndConfig } from '../../../entries/contracts';
import type { Injector } from '../../../framework/injectables';
import { internalDateFormat } from '../../../shared/constants/formats';
import { moment } from '../../../shared/dateTime';
import type { ListElement, ListEntry } from '../../../shared/records';
import { type DateChanges, getPanelDropChanges, readStoredDate, type StoredDate, toUpdate } from '../dateWrites';

/**
 * Permission, entry and date element are functions because they can change while the panel is
 * open; each is asked for when a drag or drop needs it.
 */
interface Panel {
  $injector: Injector;
  element: Element;
  mayUpdate(): boolean;
  findEntry(uuid: string | undefined): ListEntry | undefined;
  getDateElement(): ListElement | undefined;
}

const dayTarget = '[tavrin-calendar-view-undated-entries-drop-target]';
const panelContent = '.tavrin-calendar-view-entries-dialog__content';
const overClass = 'tavrin-calendar-view-undated-entries-drop-target--over';

/** Lets the user drag the cards of the panel onto the days of a calendar grid. */
export function makePanelDragAndDrop({ $injector, element, mayUpdate, findEntry, getDateElement }: Panel): ListEntriesDndConfig {
  const TavrinStore = $injector.get('TavrinStore');

  function getChanges(stored: StoredDate, target: Element): DateChanges {
    if (target.closest(panelContent)) return { date: null };
    const day = moment(target.closest('[tavrin-calendar-view-date]')?.getAttribute('tavrin-calendar-view-date'), internalDateFormat);
    const hourArea = target.closest('.calendar-time-grid__vertical-scroll');
    if (!hourArea) return getPanelDropChanges(stored, day);
    const y = $injector.get('TavrinGlobalEventService').clientY$.getValue() ?? 0;
    // Uses one pixel as one minute, so the hour area must be drawn at that scale. With the pointer
    // at 300, the area's top at 100 and 400 pixels scrolled away, the minute is 600, which is
    // 10:00.
    return getPanelDropChanges(stored, day, Math.floor(y - hourArea.getBoundingClientRect().top + hourArea.scrollTop));
  }

  let highlighted: Element | undefined;
  // Keeps at most one container marked, as the previous one is cleared first. A call without an
  // argument only clears.
  function highlight(container?: Element) {
    highlighted?.classList.remove(overClass);
    highlighted = container;
    highlighted?.classList.add(overClass);
  }

  return {
    containerSelector: `${panelContent} .virtual-scroller-canvas, ${dayTarget}`,
    listEntryElementSelector: '[virtual-scroller-index][list-entry-uuid]',
    dragConfig: {
      direction: 'horizontal',
      // drag a copy, because the row belongs to the virtual scroller, which removes it when the store reports the change
      copy: true,
      // The permission is checked anew for each drag, and cards outside this panel's element are
      // refused.
      moves: (item: Element) => mayUpdate() && element.contains(item),
      accepts: (_item: Element, target: Element, source: Element) => target !== source,
    },

    onDragInstanceReady({ dragInstance }) {
      dragInstance.on('drag', (_item: Element, source: Element) => highlight(source));
      dragInstance.on('over', (_item: Element, container: Element) => highlight(container));
      dragInstance.on('out', () => highlight());
      dragInstance.on('dragend', () => highlight());
    },

    drop({ listEntryIdentifier: uuid, listEntryElement, targetElement }) {
      // This is the dragged copy, not the scroller's row. It goes before the checks below, so that
      // it does not stay in the calendar if one of them throws.
      listEntryElement.remove();
      const [entry, dateElement] = [findEntry(uuid), getDateElement()];
      if (!entry) throw new Error(`Entry ${uuid} not found!`);
      if (!dateElement) throw new Error(`Entry ${uuid} date element not found!`);
      const stored = readStoredDate(entry, dateElement);
      const update = toUpdate(stored, getChanges(stored, targetElement), dateElement);
      // the store reports a failed update and reverts it
      TavrinStore.dispatch(TavrinStore.entry({ listId: entry.listId, uuid: entry.uuid }).update(update)).catch(() => {});
    },
  };
}
