import { onScopeEnd } from '../../binding/screen';
import { controlsWithEnter, findTabStops, getFocused, isForInputMethod, isTextField } from '../../binding/utils/focus';
import type { Injector } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import type { DialogConfig, DialogContainerController, StateChange } from '../contracts';
import { makeConfirmDiscard } from './confirmDiscard';

interface Needs {
  $injector: Injector;
  scope: angular.IScope;
  element: JQLite;
  created: DialogConfig;
  controller: DialogContainerController;
}

/** The time in ms after opening during which clicks outside are ignored, because they may belong to the click that opened the dialog. */
const deafMilliseconds = 500;

/** Whether the key moves the text cursor or changes the value. An arrow key leaves a line of text at its start or end. */
function isKeyOfField(field: HTMLElement, key: string) {
  if (!(field instanceof HTMLInputElement)) return isTextField(field) || field.matches('select');
  if (field.type === 'checkbox') return false;
  const edges: Record<string, number> = { ArrowUp: 0, ArrowDown: field.value.length };
  return field.selectionStart !== edges[key];
}

/** Closes a dialog page by page on Escape, clicks outside and similar user actions, if its pages allow it. */
export function followClosingTriggers({ $injector, scope, element, created, controller }: Needs) {
  const TavrinGlobalEventService = $injector.get('TavrinGlobalEventService');
  const TavrinUiDialogService = $injector.get('TavrinUiDialogService');
  const ShortcutService = $injector.get('ShortcutService');
  const EventKeyCodes = $injector.get('EventKeyCodes');
  const isOnPhone = $injector.get('tavrinIsOnMobilePhone');
  const { reasonsToClose } = controller;
  const startedAt = performance.now();
  const namespace = `.tavrin-ui-dialog-${scope.$id}`;
  const $window = jQuery(window);
  const confirmDiscard = makeConfirmDiscard($injector);

  const isInline = () => controller.mode$.getValue() === 'inline';
  const isOnTop = () => TavrinUiDialogService.isDialogContainerOnTopOfTheStack(controller);
  const getTop = () => controller.allDialogs$.getValue().at(-1);
  const cancelFirst = (reason: string, confirmDiscard?: () => PromiseLike<boolean>) => {
    const first = controller.rootDialog$.getValue();
    if (first) void controller.cancelDialog(first, reason, confirmDiscard);
  };

  // An open dialog handles all keys except global shortcuts.
  const keys = $injector.get('TavrinShortcutLogic')(
    `tavrin-ui-dialog-${scope.$id}`,
    () => 'modalScope',
    (event) => isInline() || ShortcutService.isGlobalShortcut(event),
    ({ type }, event) => {
      const top = getTop();
      if (type !== 'CLOSE' || !top) return;
      event.preventDefault();
      // a value of one line is quickly typed again
      void controller.cancelDialog(top, reasonsToClose.escKeyPress, controller.hasLongText(top) ? confirmDiscard : undefined);
    },
  );

  /**
   * The page behind a dropdown is not inert, so keep the Tab order inside of the dropdown. The arrow keys, Home and End follow it too, but
   * leave out the buttons of the header.
   */
  function moveInDropdown(event: JQuery.TriggeredEvent) {
    const { key, shiftKey, ctrlKey, metaKey, altKey } = event;
    const focused = getFocused();
    const isUsed = event.isDefaultPrevented() || isForInputMethod(event);
    if (controller.mode$.getValue() !== 'dropdown' || isUsed || !focused || !element[0].contains(focused)) return;
    const isTab = key === 'Tab';
    if (!isTab && (shiftKey || ctrlKey || metaKey || altKey || isKeyOfField(focused, key!))) return;
    const isBackward = isTab ? shiftKey : key === 'ArrowUp';
    const stops = findTabStops(isTab ? element[0] : element.find('.tavrin-ui-dialog__body')[0]);
    const side = isBackward ? Node.DOCUMENT_POSITION_PRECEDING : Node.DOCUMENT_POSITION_FOLLOWING;
    const ahead = key === 'Home' || key === 'End' ? [] : stops.filter((stop) => focused.compareDocumentPosition(stop) & side);
    // the browser moves the focus
    if (isTab && ahead.length) return;
    const next = ahead.at(isBackward ? -1 : 0) ?? stops.at(isBackward || key === 'End' ? -1 : 0);
    // without it, the keys scroll
    if (!next) return;
    event.preventDefault();
    next.focus();
  }

  /** Whether the dialog is a question that is still fading in. The key was pressed before the user could read it. */
  const isUnread = () =>
    controller.mode$.getValue() === 'alert' && Number(getComputedStyle(element.find('.tavrin-ui-dialog')[0]).opacity) < 1;

  function onKeyDown(event: JQuery.TriggeredEvent) {
    if (['Tab', 'ArrowUp', 'ArrowDown', 'Home', 'End'].includes(event.key!)) moveInDropdown(event);
    if (!keys.hasKeyListenerAccess(event)) return;
    if ((event.keyCode ?? event.which) !== EventKeyCodes.Enter) {
      keys.handleKey(event);
      return;
    }
    const top = getTop();
    const target = event.target as Element;
    // the key that opened the dialog may still be pressed
    const isHeld = (event.originalEvent as KeyboardEvent | undefined)?.repeat;
    const isForOther = event.isDefaultPrevented() || (element[0].contains(target) && target.closest?.(controlsWithEnter));
    if (!top?.submitOnEnter || isHeld || isForOther || (isUnread() && !isTextField(target))) return;
    event.preventDefault();
    void controller.submitDialog(top, reasonsToClose.submitShortcut);
  }

  function releaseKeys() {
    keys.releaseExclusiveKeyAccess();
    $window.off(`keydown${namespace}`);
  }
  const endOfMode = controller.mode$.stream(() => {
    releaseKeys();
    if (isInline()) return;
    keys.requestExclusiveKeyAccess();
    if (!isOnPhone) $window.on(`keydown${namespace}`, onKeyDown);
  });

  const endOfStates = $injector
    .get('$rootScope')
    .$on('$stateChangeStart', (_event, toState, toStateParams, fromState, fromStateParams, options) => {
      if (options?.custom?.keepsDialogsOpen) return;
      const change: StateChange = { toState, toStateParams, fromState, fromStateParams };
      if (!isInline() && controller.rootDialog$.getValue()?.shouldCloseOnStateChange?.(change)) cancelFirst(reasonsToClose.stateChange);
    });

  // A link to the present page changes no state, but the user wants to see that page.
  element.on('click', 'a[href]', (event: JQuery.TriggeredEvent) => {
    const link = event.currentTarget as HTMLAnchorElement;
    if (isInline() || link.href !== location.href || TavrinGlobalEventService.didUserIntentToOpenContentInANewTab(event)) return;
    const { current, params } = $injector.get('$state');
    const state = { ...current, name: current.name ?? '' };
    const change: StateChange = { toState: state, toStateParams: params, fromState: state, fromStateParams: params };
    if (controller.rootDialog$.getValue()?.shouldCloseOnStateChange?.(change)) cancelFirst(reasonsToClose.stateChange);
  });

  const endOfBackButton = TavrinGlobalEventService.registerAndroidBackbuttonHandler(() => {
    const isOurs = isOnTop() && ['dropdown', 'modal'].includes(controller.mode$.getValue()!);
    if (isOurs && controller.allDialogs$.getValue().length > 1) controller.onBackButtonClicked(confirmDiscard);
    else if (isOurs) cancelFirst(reasonsToClose.cancelButtonClicked, confirmDiscard);
    return isOurs;
  });

  $window.on(`statusTap${namespace}`, () => {
    if (isOnTop()) for (const pane of element.find('[tavrin-ui-scrollpane]')) pane.scrollTo({ top: 0, behavior: 'smooth' });
  });

  onScopeEnd(scope, () => {
    for (const end of [endOfMode, endOfStates, endOfBackButton, releaseKeys]) end();
    $window.off(namespace);
  });

  return {
    releaseKeys,
    onClickOutside(event: Event | JQuery.TriggeredEvent) {
      const target = event.target as Element;
      if (target.closest('[keep-dialogs-open-on-click]') || performance.now() - startedAt < deafMilliseconds) return;
      const shouldClose = created.shouldCloseOnClickOutsideInInlineMode as (click: object) => boolean;
      if (isInline() ? !shouldClose({ event }) : !isOnTop()) return;
      const toggle = controller.toggleElement?.[0];
      if (controller.mode$.getValue() === 'dropdown' && toggle?.contains(target)) return;
      cancelFirst(reasonsToClose.clickOutside);
    },
  };
}
