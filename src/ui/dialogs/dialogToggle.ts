import { holdTextForDialog } from '../../binding/keys/typedTooEarly';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { isAttributeTruthy } from '../../binding/utils/attributes';
import { unlessLeft } from '../../binding/utils/unlessLeft';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import { secondPart } from '../../framework/secondPart';
import type { DialogHandle, DialogMode, DialogOptions, DialogPage, DockMode } from '../contracts';

type Fetched = DialogHandle | null | undefined;

export interface DialogToggleController {
  /** Provides the dialog instead of the attribute's expression. */
  setCustomDialogGetter(getDialog: () => Fetched | PromiseLike<Fetched>): void;
  /** Only clicks on this element open the dialog. */
  setToggleElement(element: JQLite): void;
  /** Positions a dropdown next to this element. */
  setAnchorElement(element: JQLite): void;
  submit(): void;
  cancel(): void;
  getMode(): DialogMode | undefined;
}

const isOpenClass = 'tavrin-ui-dialog-toggle--open';
const noRoomToDock = 'noRoomToDock';
const actionSheetWindow = '.tavrin-ui-action-sheet-window';
const leavingWindow = '.tavrin-ui-dialog-window--leave';
const windowsAboveOverlays = `:is(.tavrin-ui-dialog-window--modal, .tavrin-ui-dialog-window--dropdown):not(${leavingWindow})`;

/** Elements whose state screen readers can announce. */
const controls = 'button, a[href], [role]';

/** Opens a dialog on click, as a context menu, or because it was docked here the last time. */
module('tavrin.ui').directive(
  'tavrinUiDialogToggle',
  inject(
    [
      '$injector',
      '$q',
      '$rootScope',
      'TavrinControlsShared',
      'TavrinGlobalEventService',
      'TavrinUiDialogService',
      'tavrinIsOnMobile',
      'tavrinIsOnMobilePhone',
      'tavrinIsOnTablet',
    ],
    (
      $injector,
      $q,
      $rootScope,
      { reasonsToCloseDialog: reasonsToClose },
      TavrinGlobalEventService,
      TavrinUiDialogService,
      tavrinIsOnMobile,
      tavrinIsOnMobilePhone,
      tavrinIsOnTablet,
    ) => ({
      restrict: 'A',
      scope: true,
      controllerAs: 'dialogToggleController',
      controller: inject(
        ['$attrs', '$element', '$interpolate', '$scope'],
        function (this: angular.IController, $attrs, $element, $interpolate, $scope) {
          // expressions use the scope around the toggle, which continues to exist while the dialog is open
          const holder = $scope.$parent;
          const evaluate = (name: string, locals?: object) => holder.$eval($attrs[name], locals);
          const isSet = (name: string) => isAttributeTruthy($attrs, name);
          const isPresent = (name: string) => $attrs[name] !== undefined;

          const isContextMenu = isSet('contextMenu');
          const mode: DialogMode | undefined = isContextMenu
            ? 'dropdown'
            : (tavrinIsOnMobilePhone && $attrs.modeOnMobilePhone) ||
              (tavrinIsOnTablet && $attrs.modeOnTablet) ||
              (tavrinIsOnMobile && $attrs.modeOnMobile) ||
              $attrs.mode;
          const dockableAs: string | undefined = $attrs.dockableAs && $interpolate($attrs.dockableAs)(holder);
          const opensDetails = isSet('useAsDetails') || Boolean(($scope as { $dialog?: DialogPage }).$dialog?.isMaster);

          let getDialog: Parameters<DialogToggleController['setCustomDialogGetter']>[0] = () => evaluate('tavrinUiDialogToggle');
          let toggleElement = $element;
          let anchorElement = $element;
          let dialog: DialogHandle | undefined;
          let isOpening = false;
          let isRemoved = false;
          /** An action sheet is removed before the dialog of one of its rows opens. */
          let isInActionSheet = false;
          let release = () => {};
          let stopHolding = () => {};
          // if an observable is given, use that one, so that other code can open and close the dialog too
          const isOpen$ = ObservableValue<boolean>(evaluate('isOpen') ?? false);

          /** Creates an empty element at the pointer, and disables the browser's context menu while ours is open. */
          function placeAtPointer() {
            const body = jQuery(document.body) as JQLite;
            const block = jQuery('<div created-by="tavrinUiDialogToggle"></div>').css({
              position: 'absolute',
              top: `${(TavrinGlobalEventService.clientY$.getValue() ?? 0) - 10}px`,
              left: `${TavrinGlobalEventService.clientX$.getValue() ?? 0}px`,
            }) as JQLite;
            const keepOwnMenu = (event: JQuery.TriggeredEvent) => event.preventDefault();
            body.append(block).on('contextmenu', keepOwnMenu);
            release = () => {
              block.remove();
              body.off('contextmenu', keepOwnMenu);
            };
            return block;
          }

          const listOf = (name: string): string[] | undefined => {
            const names = evaluate(name);
            return names && !Array.isArray(names) ? [names] : names;
          };

          /** Whether an overlay that is opened by its shortcut would be behind another dialog. */
          const isOverlayCovered = () => mode === 'overlay' && !dockableAs && document.querySelector(windowsAboveOverlays) !== null;

          const readOptions = (): DialogOptions => ({
            mode: isOverlayCovered() ? 'modal' : mode,
            useAsMaster: isPresent('useAsMaster') ? isSet('useAsMaster') : undefined,
            containerKey: evaluate('containerKey'),
            preferredDockMode: $attrs.preferredDockMode as DockMode | undefined,
            dockableAs,
            alwaysDocked: isPresent('alwaysDocked') ? Boolean(evaluate('alwaysDocked')) : undefined,
            recyclableAs: $attrs.recyclableAs,
            useAsDetails: opensDetails || undefined,
            toggleElement: isContextMenu ? placeAtPointer() : anchorElement,
            windowClassNames: listOf('windowClassNames'),
            dialogClassNames: listOf('dialogClassNames'),
            preferredDropdownPositionX: $attrs.preferredDropdownPositionX,
            showDropdownArrow: isContextMenu ? false : undefined,
            shouldCloseOnClickOutsideInInlineMode: evaluate('shouldCloseOnClickOutsideInInlineMode'),
            isWithdrawn: isGone,
            onToggle({ isOpen }) {
              evaluate('onToggle', { isOpen });
              $rootScope.$applyAsync();
            },
          });

          /** The dialog around the toggle has closed, so it opens nothing any more. */
          const isGone = () => !isInActionSheet && (isRemoved || $element.closest(leavingWindow).length > 0);

          /** Passes the text typed from now on to the dialog. Inline and docked dialogs are part of the page, so the page keeps the keys. */
          function holdText() {
            const isDocked = dockableAs && TavrinUiDialogService.getDockSettingsForKey(dockableAs).dockMode !== 'none';
            const isMeant = !isOpening && !isContextMenu && !isDocked && mode !== 'inline';
            if (isMeant && !tavrinIsOnMobile) stopHolding = holdTextForDialog(isGone);
          }

          async function fetchDialog() {
            // the dialog may need the second part of the client
            const others = secondPart($injector);
            if (others) await others;
            return getDialog();
          }

          async function show(isClicked: boolean) {
            if (['', 'disabled', 'true'].includes($element.attr('disabled') ?? 'false')) throw 'Disabled';
            isInActionSheet ||= $element.closest(actionSheetWindow).length > 0;
            // a docked dialog that opens with its page stays, whatever the user does
            const fetched = await (isClicked ? unlessLeft({ $q, $rootScope }, fetchDialog()) : fetchDialog());
            if (fetched === undefined) {
              console.error("Dialog not found. If the dialog shouldn't be opened in this case, please use null instead of undefined.");
            }
            if (!fetched) throw 'Dialog not found';
            if (isGone()) throw 'Removed';

            dialog = fetched;
            $element.addClass(isOpenClass);
            if (toggleElement.is(controls)) toggleElement.attr(opensDetails ? 'aria-current' : 'aria-expanded', 'true');
            const result = fetched.open(readOptions());
            isOpen$.setValue(true);
            await result.then((value) => void evaluate('handleResult', { result: value }));
          }

          async function open(isClicked = false) {
            if (isOpening) return;
            isOpening = true;
            try {
              await show(isClicked);
            } catch (reason) {
              // closing the dialog is not an error, but invalid options are
              if (reason instanceof Error) console.error(reason);
            }
            stopHolding();
            isOpening = false;
            dialog = undefined;
            release();
            release = () => {};
            $element.removeClass(isOpenClass);
            toggleElement.removeAttr('aria-current');
            if (toggleElement.attr('aria-expanded')) toggleElement.attr('aria-expanded', 'false');
            isOpen$.setValue(false);
            if ($attrs.tvnItem !== undefined && document.activeElement === document.body) $element.trigger('focus');
          }

          /** Whether the event is for this toggle, and not for an element inside of it. */
          function isMeant(event: JQuery.TriggeredEvent) {
            const target = jQuery(event.target as Element) as JQLite;
            // clicks by keyboard have no pointer that could have moved
            const isDrag =
              event.type === 'click' &&
              (event.originalEvent as MouseEvent | undefined)?.detail !== 0 &&
              TavrinGlobalEventService.didCursorMoveDuringLastClick();
            return (
              !isDrag &&
              !event.isDefaultPrevented() &&
              target.closest('[tavrin-ui-dialog-toggle-ignore]').length === 0 &&
              target.closest('[tavrin-ui-dialog-toggle]')[0] === $element[0] &&
              toggleElement[0].contains(target[0])
            );
          }

          function onEvent(event: JQuery.TriggeredEvent) {
            if (!isMeant(event)) return;
            if (isContextMenu) event.preventDefault();
            if (!isOpening) {
              // in a busy browser, the sheet is removed before the timeout
              isInActionSheet = $element.closest(actionSheetWindow).length > 0;
              holdText();
              setTimeout(() => open(true));
            } else dialog?.submit(reasonsToClose.toggleButtonClicked);
          }

          const eventName = (tavrinIsOnMobile && $attrs.tavrinUiDialogToggleEventOnMobile) || $attrs.tavrinUiDialogToggleEvent || 'click';
          if (isContextMenu && !tavrinIsOnMobile) $element.on('contextmenu', onEvent);
          else if (!isContextMenu && eventName !== 'none') $element.on(eventName, onEvent);

          if (opensDetails) $element.addClass('tavrin-ui-dialog-toggle--parent-is-master');

          onScopeEnd($scope, () => {
            isRemoved = true;
            if (!isInActionSheet) dialog?.cancel(reasonsToClose.toggleButtonDestroyed);
          });

          Object.assign(this, {
            setCustomDialogGetter(getter) {
              getDialog = getter;
            },
            setToggleElement(element) {
              toggleElement = element;
            },
            setAnchorElement(element) {
              anchorElement = element;
            },
            submit: () => dialog?.submit(),
            cancel: () => dialog?.cancel(),
            getMode: () => mode || undefined,
          } satisfies DialogToggleController);

          // at this point, the directives inside have registered the dialog and its position
          this.$postLink = () => {
            const ends = [
              isOpen$.stream((isOpen) => {
                if (isOpen) {
                  holdText();
                  void open();
                } else if (dialog) {
                  // the dialog determines whether it can be closed
                  isOpen$.setValue(true);
                  dialog.submit(reasonsToClose.toggleButtonClicked);
                }
              }),
            ];
            if (dockableAs) ends.push(followDock(dockableAs));
            onScopeEnd($scope, () => {
              for (const end of ends) end();
            });

            const { initialDetailsDialog } = $attrs;
            const isInitial = initialDetailsDialog !== undefined && (initialDetailsDialog === '' || evaluate('initialDetailsDialog'));
            if (isInitial && opensDetails && TavrinUiDialogService.isThereEnoughSpaceForMasterAndDetails()) void open();
          };

          function followDock(key: string) {
            const { dockSettings$, enabledDockModes$, openDialogContainers$, getDockSettingsForKey } = TavrinUiDialogService;
            const { dockMode, isOpen } = getDockSettingsForKey(key);
            if (dockMode !== 'none' && isOpen) $scope.$applyAsync(() => void open());
            // a docked dialog is closed if its dock area is disabled, and opens again with it
            const endOfRoom = enabledDockModes$.onChange((enabled, before = []) => {
              const stored = dockSettings$.getValue()[key];
              const [hadRoom, hasRoom] = [before, enabled].map((modes) => modes.includes(stored?.dockMode as DockMode));
              if (hadRoom && !hasRoom) dialog?.cancel(noRoomToDock);
              else if (!hadRoom && hasRoom && stored?.isOpen) $scope.$applyAsync(() => void open());
            });
            if (isSet('showWhileDocked')) return endOfRoom;
            const endOfClass = ObservableValue.stream([openDialogContainers$, dockSettings$, enabledDockModes$], (containers) => {
              const isDocked = getDockSettingsForKey(key).dockMode !== 'none';
              const isShown = containers.some(({ controller }) => controller.dockableAs === key);
              $element.toggleClass('tavrin-ui-dialog-toggle--docked', isDocked && isShown);
            });
            return () => {
              endOfRoom();
              endOfClass();
            };
          }
        },
      ),
    }),
  ),
);

const partOfToggle = (name: string, link: (toggle: DialogToggleController, element: JQLite) => void) =>
  module('tavrin.ui').directive(
    name,
    inject([], () => ({
      restrict: 'A',
      require: '^^tavrinUiDialogToggle',
      link: (_scope: angular.IScope, element: JQLite, _attributes: angular.IAttributes, toggle: unknown) =>
        link(toggle as DialogToggleController, element),
    })),
  );
partOfToggle('tavrinUiDialogToggleElement', (toggle, element) => toggle.setToggleElement(element));
partOfToggle('tavrinUiDialogToggleAnchor', (toggle, element) => toggle.setAnchorElement(element));
