import { detectBrowser } from '../../binding/browser';
import { inDigest } from '../../binding/digest';
import { isReleaseOfGesture } from '../../binding/directives/press';
import { hasRight } from '../../binding/followRight';
import { onMessage } from '../../binding/keys/dialogKeys';
import { holdKeysDuring } from '../../binding/keys/typeAhead';
import { onScopeEnd } from '../../binding/scopeEnd';
import { offerLostTexts } from '../../binding/texts/lostTexts';
import { followTyping } from '../../binding/texts/typedTexts';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { lazyModule } from '../../framework/modules';
import type { List, ListElement, ListEntry } from '../../shared/records';
import type { ValueControlScope } from '../contracts';

type Control = ValueControlScope & {
  listEntry$: { getValue(): ListEntry };
  list$: { getValue(): List };
  listElement$: { getValue(): ListElement };
};

/** Checkboxes of fields and checklist items, and that of the entry itself. A click beside the box of a field ticks it as well. */
const ticks = '.tavrin-checkboxes, .tavrin-control-checkbox';

/** Scroll bars, and the edges of panels and columns. The browser reports no movement on its own scroll bars. */
const frame = [
  '.virtual-scroller-scrollbar-rail-x, .virtual-scroller-scrollbar-rail-y, .tavrin-custom-scrollbar',
  '.tavrin-draggable-edge, .tavrin-gantt-view__resize-fixed-column-handle',
].join();

const isOnIos = () => detectBrowser().system === 'iOS';

/**
 * The row of the details that was clicked last, and its position before the click. In the blank between rows, this is the element around
 * them. Undefined if the click was elsewhere.
 */
let clicked: { details: Element; row: Element; top: number; bottom: number } | undefined;

function ignore(event: Event) {
  event.preventDefault();
  event.stopPropagation();
}

/**
 * The first click of a double click may open the details, or close an editor further up. Then the rows move up, and the second click hits
 * another one, or something that the first click has opened, such as the list of persons. There it must do nothing.
 */
function stopMisdirectedClick(event: MouseEvent) {
  // a click on the title or a checklist item replaces its element by an editor
  const toRow = (hit: Element | null) => hit?.closest('.tavrin-control') ?? hit?.closest('[tavrin-inline-edit]')?.parentElement ?? hit;
  const target = event.target as Element;
  const row = toRow(target)!;
  const details = row.closest('[entry-event-handling]');
  if (event.detail < 2) {
    const { top, bottom } = row.getBoundingClientRect();
    if (event.type === 'mousedown') clicked = details ? { details, row, top, bottom } : undefined;
    return;
  }
  if (details && details !== clicked?.details) {
    // quick clicks on the arrows above the details lead through several entries
    if (!clicked || !target.closest('tavrin-entry-details-dialog-header')) ignore(event);
    return;
  }
  if (!clicked?.row.isConnected) return;
  const isClicked = row === clicked.row;
  const { top, bottom } = clicked.row.getBoundingClientRect();
  // an element around the closed editor stays where it is, but becomes shorter
  const distance = !isClicked && clicked.row.contains(row) ? bottom - clicked.bottom : top - clicked.top;
  // The second click would close the dialog that the first one has opened. An empty date would become the present day.
  const isDialogOpen = isClicked && row.querySelector('.tavrin-ui-dialog-toggle--open') !== null;
  if (!distance && !isDialogOpen) return;
  const intended = document.elementFromPoint(event.clientX, event.clientY + distance);
  if (!isDialogOpen && (isClicked ? intended === target : toRow(intended) === row)) return;
  ignore(event);
  // the usual result of a double click on a number
  clicked.row.querySelector<HTMLInputElement>('.tavrin-control-number input')?.select();
}

for (const type of ['mousedown', 'click'] as const) document.body.addEventListener(type, stopMisdirectedClick, true);

/**
 * Turns clicks and keys in the entry details into the modes of the value controls. Only one control is edited at a time. Leaving it
 * or pressing Enter saves the value, and Escape discards it.
 */
lazyModule('tavrin.dialogs').directive(
  'entryEventHandling',
  inject(
    [
      '$injector',
      '$q',
      'EntryServiceArrowNavigation',
      'TavrinGlobalEventService',
      'TavrinShortcutLogic',
      'TavrinStore',
      'tavrinIsOnMobile',
      'utils',
    ],
    ($injector, $q, controls, TavrinGlobalEventService, TavrinShortcutLogic, TavrinStore, tavrinIsOnMobile, utils) => ({
      restrict: 'A',
      link(scope: angular.IScope, element: JQLite) {
        const { READ, SELECTED, EDIT } = controls.ControlModi;
        const name = utils.getNamespaceEventsFn(`entryArrowNavigation${scope.$id}`);
        const page = jQuery(window);
        const body = jQuery(document.body);

        const scopeOf = (control?: JQLite | null): Control | undefined => control?.data(controls.DATA_SCOPE);
        const readTypedTexts = followTyping(element[0]);
        let hasEnded = false;
        const updateScrollbar = () =>
          setTimeout(() =>
            element.find('.tavrin-entry-detail-popup-body').addBack('.tavrin-entry-detail-popup-body').trigger('tavrin-resize'),
          );

        const keys = TavrinShortcutLogic(
          `control-in-details-view-shortcuts-${scope.$id}`,
          () => 'controlsInDetailsViewScope',
          () => false,
          (action, event) => {
            const control = scopeOf(controls.selectedControl);
            if (!control) return;
            if (action.type === 'CLOSE') void discardEdit(controls.selectedControl!, event);
            if (action.type === 'ACCEPT_CONTROL') {
              const { handlesEnter } = control.controlOptions;
              if ((typeof handlesEnter === 'function' ? handlesEnter(event) : handlesEnter) !== false) return;
              void setToRead(controls.selectedControl);
              scope.$applyAsync();
            }
          },
        );

        /** The last edit, while it is being saved. */
        let ending: { selected: Element; isSaved: Promise<void> } | undefined;
        /** The control that was clicked in the meantime, to be edited next. */
        let next: JQLite | undefined;

        async function setToRead(selected?: JQLite | null) {
          if (!selected) return;
          // clicking beside the details may end the edit and close the details as well, so make sure to save only once
          if (ending?.selected === selected[0]) return void (await ending.isSaved);
          const current = { selected: selected[0], isSaved: saveAndClose(selected) };
          ending = current;
          await current.isSaved;
          if (ending === current) ending = undefined;
        }

        /** Saves the edit before the control returns to read mode, so that it never shows unsaved input as if it were stored. */
        async function saveAndClose(selected: JQLite) {
          const control = scopeOf(selected);
          if (!control) return;
          // the next keys are already for what the user has clicked
          keys.releaseExclusiveKeyAccess();
          if (control.controlMode$.getValue() === EDIT || !control.controlOptions.hasEditMode) {
            // The control reports its own failures. After a question, the user may go on typing, and `$q` would wait for a pause.
            const isSaved = await (async () => control.update?.())().catch(() => {});
            if (isSaved === false && !scope.$$destroyed) {
              // the user continues to write, also if a click elsewhere has taken the focus
              keys.requestExclusiveKeyAccess();
              if (!selected[0].contains(document.activeElement)) control.focusMe?.();
              scope.$applyAsync();
              return;
            }
          }
          // a click may follow at once, so the row shows its value before it counts as closed
          inDigest(scope, () => control.controlMode$.setValue(READ));
          forget(selected);
          updateScrollbar();
        }

        function forget(selected: JQLite) {
          if (controls.selectedControl?.[0] !== selected[0]) return;
          controls.selectedControl = null;
          keys.releaseExclusiveKeyAccess();
        }

        /** Offers the unsaved input of a control whose field or entry somebody else has removed. */
        function offerUnsavedInput(selected: JQLite, name: string) {
          const isEdited = scopeOf(selected)?.controlMode$.getValue() === EDIT && ending?.selected !== selected[0];
          if (isEdited) offerLostTexts($injector, name, readTypedTexts(selected[0]).join('\n'));
        }

        async function discardEdit(selected: JQLite, event: unknown) {
          const control = scopeOf(selected)!;
          if (control.controlMode$.getValue() === EDIT) {
            const hasEnded = await $q.when($q((resolve) => resolve(control.reset?.(event)))).catch(() => {});
            if (hasEnded === false) return;
          }
          await setToRead(selected);
          scope.$applyAsync();
        }

        async function setToEdit(chosen: JQLite) {
          const control = scopeOf(chosen);
          if (!control || control.listEntry$.getValue()?.deprecated_at || control.controlMode$.getValue() === EDIT) return;
          if (!control.controlOptions.hasEditMode) return void (await endFormerEdit(chosen));
          // the next keys are for the editor, unless a question about the former value comes first
          const ended = new AbortController();
          const asked = new Promise<false>((resolve) => onMessage(ended.signal, () => resolve(false)));
          const start = async () => (await endFormerEdit(chosen)) && startEdit(chosen, control);
          holdKeysDuring(() => Promise.race([start(), asked]).finally(() => ended.abort()));
        }

        /** Resolves with false if that edit goes on, or if yet another control was clicked in the meantime. */
        async function endFormerEdit(chosen: JQLite): Promise<boolean> {
          const { selectedControl } = controls;
          if (!selectedControl) return true;
          next = chosen;
          await setToRead(selectedControl);
          if (next !== chosen || scope.$$destroyed || scopeOf(selectedControl)?.controlMode$.getValue() === EDIT) return false;
          next = undefined;
          return true;
        }

        async function startEdit(chosen: JQLite, control: Control) {
          const mayEdit = await hasRight(TavrinStore, control.list$.getValue(), 'updateListEntries');
          if (!mayEdit || scope.$$destroyed) return;

          // another click may have selected a control in the meantime
          if (controls.selectedControl && controls.selectedControl[0] !== chosen[0]) void setToRead(controls.selectedControl);
          controls.selectedControl = chosen;
          keys.requestExclusiveKeyAccess();
          // if somebody else removes the field, its edit must not keep the keys and the next click
          onScopeEnd(control, () => {
            if (!hasEnded && controls.selectedControl?.[0] === chosen[0]) offerUnsavedInput(chosen, control.listElement$.getValue().name);
            forget(chosen);
          });
          control.controlMode$.setValue(SELECTED);
          utils.scrollIntoView({ element: chosen });
          inDigest(scope, () => control.controlMode$.setValue(EDIT));
          control.focusMe?.();
          updateScrollbar();
        }

        /** Whether something else than the edited control was clicked. The clicked item of a checklist may already be gone. */
        function isOnOther({ originalEvent }: JQuery.TriggeredEvent, selector: string) {
          const path = (originalEvent?.composedPath() ?? []) as Element[];
          if (controls.selectedControl && path.includes(controls.selectedControl[0])) return false;
          const inDetails = path.slice(0, Math.max(path.indexOf(element[0]), 0));
          return inDetails.some((node) => node.matches(selector));
        }

        function onClick(event: JQuery.TriggeredEvent) {
          if (isReleaseOfGesture(event, TavrinGlobalEventService)) {
            event.preventDefault();
            return;
          }
          // checkboxes and checklists prevent the default action of their clicks
          if (isOnOther(event, ticks)) return onTick();
          if (isOnOther(event, '.tavrin-entry-details-checklist')) return inDigest(scope, leaveControl);
          const target = event.target as Element;
          const dialog = target.closest('.tavrin-ui-dialog-window');
          if ((dialog && !dialog.contains(element[0])) || !target.isConnected) return;
          const link = target.closest('a');
          // The card of this entry is a link as well, but the details stay open.
          if (link && !element[0].contains(link)) return inDigest(scope, leaveControl);
          if (link || event.isDefaultPrevented()) return;
          inDigest(scope, () => {
            const control = target.closest('.tavrin-control');
            if (!control) void setToRead(controls.selectedControl);
            else if (control !== controls.selectedControl?.[0]) void setToEdit(jQuery(control as HTMLElement));
          });
        }

        /** Colleagues get the text with the tick. Ending the edit would move the next boxes away from under the pointer. */
        function saveSoFar() {
          const control = scopeOf(controls.selectedControl);
          if (control?.saveSoFar) control.saveSoFar();
          else leaveControl();
        }

        function onTick() {
          inDigest(scope, saveSoFar);
          // the focus is still in the text, whose editor would take back what was typed before
          if (!scopeOf(controls.selectedControl)?.saveSoFar) return;
          $injector.get('TextEditing').onUndo(() => void TavrinStore.undo().catch(console.warn));
        }

        const leaveControl = () => void setToRead(controls.selectedControl);

        /** Tab saves the value and moves on to the next field. Editors that accept tabs keep the focus. */
        function onTab(event: JQuery.TriggeredEvent) {
          const selected = controls.selectedControl?.[0];
          if (event.key !== 'Tab' || !selected?.contains(event.target)) return;
          setTimeout(() => {
            if (controls.selectedControl?.[0] === selected && !selected.contains(document.activeElement)) inDigest(scope, leaveControl);
          });
        }
        body.on(name('click'), onClick);
        /** Whether the mouse was pressed beside the details, and has not moved yet. */
        let isBeside = false;
        body.on(name('mousedown'), ({ target }: JQuery.TriggeredEvent) => {
          isBeside = !target.closest('.tavrin-ui-dialog-window')?.contains(element[0]) && !target.closest(frame);
        });
        page.on(name('mousemove'), () => {
          if (!isBeside || !TavrinGlobalEventService.didCursorMoveDuringLastClick()) return;
          isBeside = false;
          // A drag ends without a click. The value is saved first, so that an undo takes back the drag. Texts and labels stay open.
          const control = scopeOf(controls.selectedControl);
          if (control && !control.saveSoFar) inDigest(scope, leaveControl);
        });
        element.on(name('mousedown'), ticks, (event: JQuery.TriggeredEvent) => {
          if (!scopeOf(controls.selectedControl)?.saveSoFar || !isOnOther(event, ticks)) return;
          // the caret stays in the text that is being written
          event.preventDefault();
          // the text is saved before the tick, which is then the first to be undone
          inDigest(scope, saveSoFar);
        });
        element.on(name('mousedown'), '[details-view-dnd-item-handle]', () => inDigest(scope, leaveControl));
        page.on(name('keydown'), (event: JQuery.TriggeredEvent) => {
          keys.handleKey(event);
          onTab(event);
        });
        page.on(name('beforeunload'), leaveControl);
        if (tavrinIsOnMobile) {
          // phones may close pages in the background without notice, so save now
          onScopeEnd(
            scope,
            TavrinGlobalEventService.documentIsVisible$.onChange((isVisible) => isVisible || leaveControl()),
          );
        }
        if (isOnIos()) {
          page.on(name('keyboardWillHide'), () => {
            if (scopeOf(controls.selectedControl)?.controlOptions.setToReadWhenKeyboardWillHideOnIOS) leaveControl();
          });
        }
        scope.$on('tavrin-entry-arrow-navigation-set-selected-to-read', leaveControl);
        scope.$on('tavrin-entry-arrow-navigation-set-control-to-edit', (_event, place: JQLite) => {
          void setToEdit(place.find('.tavrin-control').addBack('.tavrin-control').first());
        });

        scope.$on('tavrin-entry-details-entry-deleted', (_event, { displayString }: ListEntry) => {
          const selected = controls.selectedControl;
          if (!selected) return;
          offerUnsavedInput(selected, displayString ?? '');
          // there is no entry or field left to save the value in
          scopeOf(selected)?.controlMode$.setValue(READ);
          forget(selected);
        });

        onScopeEnd(scope, () => {
          hasEnded = true;
          leaveControl();
          body.off(name());
          page.off(name());
          element.off(name());
          controls.selectedControl = null;
          keys.releaseExclusiveKeyAccess();
        });
      },
    }),
  ),
);
