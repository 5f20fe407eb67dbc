/*
 * Connects a drag instance to the rows inside an element and decides which of them may be moved at
 * the moment. The configuration is read once when the element is linked, and null turns the
 * directive off. From then on, the events of the drag instance drive everything: the start opens
 * the drop areas and claims the keyboard, the end undoes both, and a drop is described by its
 * neighbours and passed to the host. Listeners and styles that live outside the element are
 * removed when the scope ends.
 */
import { onScopeEnd } from '../../binding/scopeEnd';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import type { ListEntry } from '../../shared/records';
import { validateParameters } from '../../shared/utils/validateParameters';
import type { DragOptions, Drake, VirtualScrollerApi } from '../../ui/contracts';
import type { ListEntriesDndConfig, ListEntriesDropEvent } from '../contracts';

const optionalFunction = { type: ['function', 'undefined'] } as const;
/**
 * The defaults matter after validation: dragConfig and listEntryIdentifierAttribute are used below
 * without a check for undefined.
 */
const parameters = {
  containerSelector: { type: ['string', 'null'], default: null },
  listEntryElementSelector: { type: 'string' },
  listEntryElementHandleSelector: { type: ['string', 'undefined'] },
  listEntryIdentifierAttribute: { type: 'string', default: 'list-entry-uuid' },
  dragConfig: { type: 'object', default: {} },
  getMinDropzoneHeightDuringDragAndDrop: optionalFunction,
  onDragInstanceReady: optionalFunction,
  drop: optionalFunction,
} as const;

const namespace = 'tavrinListEntriesDnd';

/** Makes entry rows draggable. The host defines the drop targets and handles the drop. */
module('tavrin.viewModi').directive(
  'tavrinListEntriesDnd',
  inject(
    [
      '$rootScope',
      'EventKeyCodes',
      'TavrinBadgeEvents',
      'TavrinGlobalEventService',
      'TavrinMobileHapticFeedbackService',
      'TavrinUiDragAndDropInterface',
      'VirtualScroller',
      'makeDrake',
      'tavrinIsOnMobile',
      'tavrinIsOnTouchScreen',
      'utils',
    ],
    (
      $rootScope,
      { ESC },
      badgeEvents,
      TavrinGlobalEventService,
      haptic,
      { classes, events: dragEvents },
      VirtualScroller,
      makeDrake,
      tavrinIsOnMobile,
      tavrinIsOnTouchScreen,
      utils,
    ) => ({
      restrict: 'A',
      link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
        // Evaluated once and not watched, so a later change of the expression has no effect on
        // this element.
        const given: ListEntriesDndConfig | null | undefined = scope.$eval(attributes.tavrinListEntriesDnd);
        if (given === null) return;
        if (!given) {
          console.error('tavrinListEntriesDnd: Config could not be parsed. In order to disable this directive, pass null instead.');
          return;
        }
        element.addClass(classes.container);
        let config: ListEntriesDndConfig & { dragConfig: DragOptions; listEntryIdentifierAttribute: string };
        try {
          config = validateParameters(given, parameters);
        } catch (error) {
          console.error('tavrinListEntriesDnd:', error);
          return;
        }
        const { containerSelector, listEntryElementSelector, listEntryElementHandleSelector, dragConfig } = config;
        const { listEntryIdentifierAttribute, getMinDropzoneHeightDuringDragAndDrop, drop, onDragInstanceReady } = config;
        if (dragConfig.isContainer) console.warn('isContainer was overriden by tavrinListEntriesDnd');

        // Holds uuids instead of a flag because several entries can be edited at once. If A and B
        // are being edited and A is finished, one uuid is left and dragging stays blocked.
        const edited = new Set<string>();
        let pageIsLeaving = false;
        scope.$on(badgeEvents.editStatusChanged, (_event, isEdited: boolean, entry: ListEntry) => {
          if (isEdited) edited.add(entry.uuid);
          else edited.delete(entry.uuid);
        });

        // Without a selector, the element itself is the only container. With one, the match is not
        // limited to descendants of this element.
        const isContainer = (candidate: Element) => (containerSelector ? candidate.matches(containerSelector) : candidate === element[0]);
        // The order counts: the host's dragConfig can replace direction and animationDuration, but
        // not isContainer and moves, which come after it.
        const drake: Drake = makeDrake([], {
          direction: 'vertical',
          animationDuration: 200,
          ...dragConfig,
          isContainer,
          // All conditions must hold. The host's own moves function is asked last, so it can
          // forbid a drag but cannot allow one that was refused before. Without a handle selector,
          // the whole row serves as the handle.
          moves: (item, source, handle, sibling) =>
            !item.closest('.tavrin-ui-swipe-menu-container') &&
            !pageIsLeaving &&
            // people can be dragged out of the entry to assign them elsewhere
            (tavrinIsOnMobile || !handle.closest('.tavrin-user-dnd-source-container [user-id]')) &&
            edited.size === 0 &&
            item.matches(listEntryElementSelector) &&
            (!listEntryElementHandleSelector || handle.closest(listEntryElementHandleSelector) !== null) &&
            (dragConfig.moves?.(item, source, handle, sibling) ?? true),
        });

        // Reads the previous entry from the page, so the item must already be in its new place.
        // Siblings that are no entries are skipped: after a title, entry A and a divider, the
        // previous entry is A. The next element is taken as given, and its identifier is undefined
        // if there is none or it lacks the attribute.
        function describeDrop(item: Element, target: Element, source: Element, sibling: Element | null): ListEntriesDropEvent {
          let previous = item.previousElementSibling;
          while (previous && !previous.matches(listEntryElementSelector)) previous = previous.previousElementSibling;
          const identify = (row: Element | null) => row?.getAttribute(listEntryIdentifierAttribute) ?? undefined;
          return {
            listEntryIdentifier: identify(item),
            listEntryElement: item,
            previousListEntryIdentifier: identify(previous),
            previousListEntryElement: previous,
            nextListEntryIdentifier: identify(sibling),
            nextListEntryElement: sibling,
            targetElement: target,
            sourceElement: source,
          };
        }

        // keep a drop area in containers without entries
        const style = getMinDropzoneHeightDuringDragAndDrop && new CSSStyleSheet();
        // Each instance adds a sheet of its own to the document, which is why it has to be taken
        // out again at the end.
        if (style) document.adoptedStyleSheets = [...document.adoptedStyleSheets, style];
        // The height is asked for at each start of a drag, so it may depend on the current layout.
        // A result of 48 gives the containers a minimum height of 48px until dragend empties the
        // sheet.
        function openDropzones() {
          if (!style) return;
          if (!containerSelector) console.error('containerSelector is required when using getMinDropzoneHeightDuringDragAndDrop');
          else {
            const height = getMinDropzoneHeightDuringDragAndDrop!();
            style.replaceSync(`${containerSelector}{height: auto !important;min-height: ${height}px !important;}`);
          }
        }

        // Remembered from the start of the drag, so that dragend reports the same scroller even if
        // the item is elsewhere by then.
        let scrollerId: string | undefined;
        // Gives undefined for rows outside a virtual scroller, hence the optional calls below.
        const findGrid = (item: Element): VirtualScrollerApi | undefined =>
          angular
            .element(item as HTMLElement)
            .closest(`.${VirtualScroller.CLASSES.container}`)
            .data(VirtualScroller.DATA.API);
        const page = jQuery(window);
        // The scope's id makes the event name unique per instance, so that off removes only the
        // handler of this one.
        const keydown = `keydown.${namespace}${scope.$id}`;

        drake.on('drag', (item: Element, source: Element) => {
          openDropzones();
          const created = VirtualScroller.ATTRIBUTES.createdByScroller;
          scrollerId = item.closest(`[${created}]`)?.getAttribute(created) ?? undefined;
          $rootScope.$emit('tavrin-list-entries-dnd:drag', scrollerId, item, source);
          TavrinGlobalEventService.requestExclusiveKeyListenerAccess(namespace);
          page.on(keydown, (event: JQuery.TriggeredEvent) => {
            // Other keys pass through untouched, and ESC counts only while this directive holds
            // the key access.
            if (event.keyCode !== ESC || !TavrinGlobalEventService.hasKeyListenerAccess(namespace, event)) return;
            // Keeps ESC from also reaching handlers that were added to the window later, so that
            // one key press does not both cancel the drag and trigger something else.
            event.stopImmediatePropagation();
            drake.cancel(true);
          });
          if (tavrinIsOnTouchScreen) {
            jQuery(item as HTMLElement).trigger('tavrin-mobile-drag-and-drop:start');
            findGrid(item)?.disableManualScrolling();
          }
        });
        drake.on('dragend', (item: Element) => {
          style?.replaceSync('');
          $rootScope.$emit('tavrin-list-entries-dnd:dragend', scrollerId, item);
          scrollerId = undefined;
          // Counterpart to the start of the drag: the key handler and the exclusive access must
          // both go, or ESC and the other shortcuts would stay tied to a finished drag.
          page.off(keydown);
          TavrinGlobalEventService.releaseExclusiveKeyListenerAccess(namespace);
          if (tavrinIsOnTouchScreen) {
            TavrinGlobalEventService.releaseExclusiveKeyListenerAccess(dragEvents.namespace, { useTimeout: false });
            jQuery(item as HTMLElement).trigger('tavrin-mobile-drag-and-drop:end');
            findGrid(item)?.enableManualScrolling();
          }
        });
        if (drop) drake.on('drop', (item, target, source, sibling) => drop(describeDrop(item, target, source, sibling)));
        if (haptic.isSupported()) drake.on('shadow', () => haptic.triggerSelection());

        if (tavrinIsOnMobile) {
          // a long press starts the drag instead
          element.on('contextmenu', (event) => {
            // The menu for text is left alone, so that text can still be selected and copied.
            if (!utils.isTextContextMenuEvent(event)) event.preventDefault();
          });
        }

        const stay = () => {
          pageIsLeaving = false;
        };
        // These listeners sit on the root scope, which outlives this one. Their end functions are
        // collected so that they can be called below.
        const ends = [
          $rootScope.$on('$stateChangeStart', () => {
            pageIsLeaving = true;
          }),
          // if the navigation is rejected or cancelled, dragging is enabled again
          $rootScope.$on('$stateChangeError', stay),
          $rootScope.$on('$stateChangeCancel', stay),
          $rootScope.$on('$stateChangeSuccess', () => {
            stay();
            // wait until the router has finished its work
            setTimeout(() => drake.cancel(true));
          }),
        ];
        // The key handler is removed here as well, since the scope can end in the middle of a
        // drag. If no sheet was created, the filter matches nothing and leaves the list as it was.
        onScopeEnd(scope, () => {
          for (const end of ends) end();
          drake.destroy();
          page.off(keydown);
          document.adoptedStyleSheets = document.adoptedStyleSheets.filter((sheet) => sheet !== style);
        });
        // Comes last, so the host receives an instance whose listeners are already in place.
        onDragInstanceReady?.({ dragInstance: drake });
      },
    }),
  ),
);
