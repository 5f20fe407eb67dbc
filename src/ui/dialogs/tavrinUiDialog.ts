import { throttle } from 'lodash-es';
import { angular } from '../../framework/angular';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { CloseReason, DialogConfig, DialogContainerController, DialogMode, DialogPage, DockSettings } from '../contracts';
import { makeAppearance } from './appearance';
import { followClosingTriggers } from './closingTriggers';
import { makeHeightAnimation } from './detailsHeight';
import { coverPageBehind, makeDialogFocus } from './focus';
import { makePageStack } from './pageStack';

const windowClass = 'tavrin-ui-dialog-window';
const slideClasses = { next: 'tavrin-ui-dialog--transition-to-next-page', previous: 'tavrin-ui-dialog--transition-to-previous-page' };
const dropdownStyles = { left: '', right: '', top: '', bottom: '', maxHeight: '', maxWidth: '' };
const scrollEvent = 'scroll.tavrinUiDialogFloatingHeadersOnScroll';

/** A page that comes with its container does not slide in. */
const withoutSlideMilliseconds = 500;
const longestTransition = 500;

/** What a screen reader calls a dialog without a title: like the button that opened it. */
const nameOf = (toggle: Element | undefined) =>
  toggle && (toggle.getAttribute('aria-label') || toggle.getAttribute('title') || toggle.textContent?.trim().slice(0, 100));

/**
 * A container shows a dialog and all dialogs that open with the same key, as pages of one stack. Its element moves between
 * the page's body and a dock area with all that it holds.
 */
module('tavrin.ui').directive(
  'tavrinUiDialog',
  inject(['$templateCache'], ($templateCache) => ({
    restrict: 'E',
    // from the cache, so that the elements are there when the controller starts
    template: () => $templateCache.get<string>('/templates/tavrinUi/tavrin-ui-dialog')!,
    controllerAs: 'dialogContainerController',
    controller: inject(
      [
        '$attrs',
        '$controller',
        '$element',
        '$injector',
        '$q',
        '$rootScope',
        '$scope',
        'ObservableValue',
        'TavrinControlsShared',
        'TavrinGlobalEventService',
        'TavrinMobileService',
        'TavrinUiDialogService',
        'tavrinIsOnMobile',
        'tavrinIsOnMobilePhone',
      ],
      function (
        this: DialogContainerController,
        $attrs,
        $controller,
        $element,
        $injector,
        $q,
        $rootScope,
        $scope,
        ObservableValue,
        { reasonsToCloseDialog: reasonsToClose },
        TavrinGlobalEventService,
        TavrinMobileService,
        TavrinUiDialogService,
        tavrinIsOnMobile,
        tavrinIsOnMobilePhone,
      ) {
        const created: DialogConfig = $scope.$eval($attrs.dialogConfig);
        const startedAt = performance.now();
        const { dockableAs } = created;
        const windowElement = $element.children(`.${windowClass}`);
        const box = windowElement.children('.tavrin-ui-dialog');
        const detailsArea = box.find('.tavrin-ui-dialog__details');
        const toggleElement = created.toggleElement && (angular.element(created.toggleElement as Element) as JQLite);
        const isInsideThePage = created.mode === 'inline' && Boolean(created.inlineContainer);

        let beforeLeaving = () => {};
        let unregister = () => {};

        const slideTo = (page: keyof typeof slideClasses | null) => {
          box.removeClass(Object.values(slideClasses));
          if (page) box.addClass(slideClasses[page]);
        };

        const stack = makePageStack({
          $q,
          ObservableValue,
          first: created,
          reasons: reasonsToClose,
          hasRoomForMasterAndDetails: TavrinUiDialogService.isThereEnoughSpaceForMasterAndDetails,
          slideTo,
          leave,
        });
        const { layout$, submitInProgress$, cancelInProgress$ } = stack;
        const follow = <Value>(read: (layout: ReturnType<typeof layout$.getValue>) => Value) =>
          $scope.ComputedObservableValue([layout$], read);
        const currentDialog$ = ObservableValue<DialogConfig | undefined>();
        $scope.$on(
          '$destroy',
          layout$.stream(({ details }) => currentDialog$.setValue(details.at(-1))),
        );
        const masterDialog$ = follow(({ master }) => master);
        const previousDialog$ = follow(({ details }) => details.at(-2));

        const mode$ = ObservableValue<DialogMode | undefined>();
        const dockSettings$ = $scope.setupObservableValue<DockSettings>((settings$) =>
          TavrinUiDialogService.streamDockSettingsForKey(dockableAs, (settings) => settings$.setValue(settings)),
        );
        const docked$ = $scope.ComputedObservableValue([dockSettings$], ({ dockMode }) => dockMode !== 'none');
        const { enabledDockModes$, updateDockSettings } = TavrinUiDialogService;
        const scrollTopMaster$ = ObservableValue(0);
        const scrollTopDetails$ = ObservableValue(0);

        const canBeDocked$ = $scope.ComputedObservableValue(
          [previousDialog$],
          (previous) => Boolean(dockableAs) && created.mode !== 'modal' && !previous,
        );
        const showDockButton$ = $scope.ComputedObservableValue(
          [canBeDocked$, docked$, enabledDockModes$],
          (canBeDocked, isDocked, enabled) => canBeDocked && !isDocked && enabled.includes(created.preferredDockMode!),
        );
        const showUndockButton$ = $scope.ComputedObservableValue(
          [canBeDocked$, docked$],
          (canBeDocked, isDocked) => canBeDocked && isDocked && !created.alwaysDocked,
        );

        function dock() {
          if (dockableAs) updateDockSettings({ key: dockableAs, dockMode: created.preferredDockMode, isOpen: true });
        }
        function undock() {
          if (dockableAs && docked$.getValue()) updateDockSettings({ key: dockableAs, dockMode: 'none', isOpen: true });
        }

        const appearance = makeAppearance(created);
        const focus = makeDialogFocus({
          container: $element[0],
          box: box[0],
          isOnMobile: tavrinIsOnMobile,
          getCurrentPage: () => currentDialog$.getValue(),
        });

        /** How a page's controller and template talk to the container. */
        const makePageHandle = (page: DialogConfig): DialogPage => ({
          id: page.id,
          mode: page.mode,
          containerKey: page.containerKey,
          isMaster: masterDialog$.getValue() === page,
          windowClassNames: page.windowClassNames!,
          dialogClassNames: page.dialogClassNames!,
          docked$: docked$,
          dockableAs: page.dockableAs,
          reasonsToClose,
          submit: (reason) => void stack.submit(page, reason),
          cancel: (reason) => void stack.cancel(page, reason),
          setCloseHandler(handler) {
            page.closeHandler = handler;
          },
          setHeaderVisibility(showHeader) {
            const current = currentDialog$.getValue();
            if (current) currentDialog$.setValue({ ...current, showHeader });
          },
          dock: () => void setTimeout(dock),
          undock: () => void setTimeout(undock),
          updateScrollbar: () => void $scope.$broadcast('tavrin-ui-scrollpane-update'),
        });

        Object.assign(this, {
          layout$,
          allDialogs$: follow(({ all }) => all),
          masterDialog$,
          detailsDialogs$: follow(({ details }) => details),
          rootDialog$: follow(({ all }) => all[0]),
          currentDialog$: currentDialog$.readOnly(),
          previousDialog$,
          mode$: mode$.readOnly(),
          dockSettings$,
          docked$,
          submitInProgressDialogIds$: submitInProgress$,
          cancelInProgressDialogIds$: cancelInProgress$,
          scrollTopMaster$: scrollTopMaster$.readOnly(),
          scrollTopDetails$: scrollTopDetails$.readOnly(),
          showDockButton$,
          showUndockButton$,
          enabledDockModes$,
          accessoryBarIsVisible$: TavrinMobileService.accessoryBarIsVisible$,
          dockableAs,
          toggleElement,
          reasonsToClose,
          swipeToDismiss: Boolean(
            created.swipeToDismiss && (created.mode === 'modal' || (tavrinIsOnMobilePhone && created.mode === 'dropdown')),
          ),
          dialogScopes: {},
          isLeaving: stack.isLeaving,

          handleAdditionalDialog(page: DialogConfig) {
            focus.blurInside();
            return $q.resolve(stack.add(page, () => performance.now() - startedAt > withoutSlideMilliseconds));
          },
          async recycleDialogController(page: DialogConfig) {
            await stack.recycle(page);
            if (stack.isLeaving()) return;
            unregister();
            register(page);
          },
          submitDialog: (page: DialogConfig, reason?: CloseReason) => $q.resolve(stack.submit(page, reason)),
          cancelDialog: (page: DialogConfig, reason?: CloseReason) => $q.resolve(stack.cancel(page, reason)),

          initDialogController: (page: DialogConfig, scope: angular.IScope & Record<string, any>, getElement: () => JQLite) => {
            scope.$dialog = makePageHandle(page);
            scope[page.controllerAs!] = $controller(page.controller as any, {
              $scope: scope,
              $dialog: scope.$dialog,
              $element: getElement(),
              ...page.resolveResults,
            });
            this.dialogScopes[page.id] = scope;
          },

          onBackButtonClicked() {
            const page = layout$.getValue().details.at(-1);
            if (page) stack[page.isWizard ? 'cancel' : 'submit'](page, reasonsToClose.backButtonClicked);
          },
          onSubmitButtonClicked() {
            const page = layout$.getValue().all.at(-1);
            if (page) stack.submit(page, reasonsToClose.submitButtonClicked);
          },
          onCancelButtonClicked() {
            const [page] = layout$.getValue().all;
            if (page) stack.cancel(page, reasonsToClose.cancelButtonClicked);
          },
          onDockButtonClicked: dock,
          onUndockButtonClicked: undock,
          ...appearance,
        });

        const view$ = $scope.ComputedObservableValue(
          {
            currentDialog: currentDialog$,
            masterDialog: masterDialog$,
            previousDialog: previousDialog$,
            submitInProgressDialogIds: submitInProgress$,
            cancelInProgressDialogIds: cancelInProgress$,
            mode: mode$,
            dockSettings: dockSettings$,
            accessoryBarIsVisible: TavrinMobileService.accessoryBarIsVisible$,
            scrollTopMaster: scrollTopMaster$,
            scrollTopDetails: scrollTopDetails$,
          },
          ({ dockSettings: { dockMode }, ...state }) => {
            const { masterDialog, currentDialog, previousDialog, mode } = state;
            const hasHeader = appearance.shouldHeaderBeVisible(state);
            return {
              hasHeader,
              windowClassNames: appearance.getWindowClassNames(state),
              boxClassNames: appearance.getContainerClassNames(state),
              role: mode === 'alert' ? 'alertdialog' : mode === 'inline' ? 'region' : 'dialog',
              isModal: mode !== 'inline' && mode !== 'dropdown',
              label: (masterDialog ?? currentDialog)?.title || nameOf(toggleElement?.[0]),
              hasMaster: Boolean(masterDialog),
              masterTitle: masterDialog?.title,
              title: currentDialog?.title,
              canGoBack: Boolean(previousDialog),
              isGoingBack: appearance.shouldBackButtonSubmitSpinnerBeVisible(state),
              canCancel: appearance.shouldCancelButtonBeVisible(state),
              canCloseLeft: appearance.shouldCancelIconBeVisibleOnTheLeft({ ...state, dockMode }),
              canCloseRight: appearance.shouldCancelIconBeVisibleOnTheRight({ ...state, dockMode }),
              isForm: Boolean(created.isForm),
              canSubmit: appearance.shouldSubmitButtonBeVisible(state),
              isSubmitting: appearance.shouldSubmitSpinnerBeVisible(state),
              dockIcon: appearance.getDockIconClassNames(state),
              undockIcon: appearance.getUndockIconClassNames({ ...state, dockMode }),
            };
          },
        );
        Object.assign(this, { view$ });

        const register = ({ id, containerKey, recyclableAs }: DialogConfig) => {
          unregister = TavrinUiDialogService.registerDialogContainerController({ id, containerKey, recyclableAs, controller: this });
        };

        if (dockableAs) {
          $element.attr('dockable-as', dockableAs);
          updateDockSettings({ key: dockableAs, isOpen: true });
          if (created.alwaysDocked && !docked$.getValue() && !tavrinIsOnMobilePhone) dock();
        }
        register(created);
        $scope.$on('$destroy', () => unregister());
        setTimeout(() => windowElement.removeClass(`${windowClass}--enter-prepare`), 15);

        followPlace();
        followDropdown();
        followFocus();
        followHeight();
        followScrolling(masterDialog$, scrollTopMaster$);
        followScrolling(
          follow(({ details }) => details.at(-1)),
          scrollTopDetails$,
        );
        Object.assign(this, followClosingTriggers({ $injector, scope: $scope, element: $element, created, controller: this }));

        function followPlace() {
          if (isInsideThePage) {
            $element.appendTo(created.inlineContainer as Element);
            mode$.setValue('inline');
          } else {
            let last: DockSettings | undefined;
            const unsubscribe = dockSettings$.stream((settings) => {
              const { dockMode, sortOrder } = settings;
              const hasOtherMode = dockMode !== last?.dockMode;
              const hasMoved = hasOtherMode || sortOrder !== last?.sortOrder;
              last = settings;
              if (dockMode === 'none') {
                if (!hasOtherMode) return;
                $element.appendTo(document.body);
                mode$.setValue(created.mode);
              } else if (hasMoved) {
                const anchor = TavrinUiDialogService.getAnchorForDockedDialog(settings);
                if (anchor.length > 0) anchor.after($element);
                mode$.setValue('inline');
                if (hasOtherMode) TavrinGlobalEventService.triggerResize();
              }
            });
            $scope.$on('$destroy', unsubscribe);
          }
          // what the first mode needs must stand before the box is drawn for the first time
          windowElement.addClass(`${windowClass}--${mode$.getValue()}`);
          if (!created.keepCurrentFocus) focus.enter(mode$.getValue() !== 'inline');
        }

        function followDropdown() {
          const reposition = () => {
            if (mode$.getValue() !== 'dropdown' || !toggleElement) return;
            $injector.get('tavrinUiDialogDropdownPositioning')({
              toggleElement,
              dropdownElement: box,
              maxHeightInDropdownMode: created.maxHeightInDropdownMode!,
              maxWidthInDropdownMode: created.maxWidthInDropdownMode!,
              preferredDropdownPositionX: created.preferredDropdownPositionX,
              preferredDropdownPositionY: created.preferredDropdownPositionY,
              coverUpToggleElement: created.coverUpToggleElement!,
              showDropdownArrow: created.showDropdownArrow!,
            });
          };
          const onResize = throttle(reposition, 100);
          const ends = [
            mode$.stream((mode, lastMode) => {
              if (mode === 'dropdown') requestAnimationFrame(reposition);
              else if (lastMode === 'dropdown') $scope.$applyAsync(() => box.css(dropdownStyles));
            }),
            $rootScope.$on('tavrin-resize', onResize),
            onResize.cancel,
          ];
          $scope.$on('$destroy', () => {
            for (const end of ends) end();
          });
        }

        function followFocus() {
          let uncover = () => {};
          const resume = () => {
            if (!stack.isLeaving()) focus.resume();
          };
          const ends = [
            mode$.stream((mode) => {
              uncover();
              const covers = mode === 'dropdown' ? tavrinIsOnMobilePhone : mode !== 'inline';
              uncover = covers ? coverPageBehind($element[0]) : () => {};
            }),
            ObservableValue.onChange([submitInProgress$, cancelInProgress$], (...ids) => {
              if (ids.flat().length > 0) focus.blurInside();
              else resume();
            }),
            // after the page has been drawn: a field of it may have taken the focus
            layout$.onChange(() => setTimeout(resume)),
          ];
          $scope.$on('$destroy', () => {
            for (const end of ends) end();
            uncover();
          });
          beforeLeaving = () => {
            uncover();
            focus.leave(toggleElement?.[0]);
          };
        }

        function followHeight() {
          const animate = makeHeightAnimation({ area: detailsArea[0], awaitTransition: (element) => awaitTransition(element) });
          const unsubscribe = layout$.onChange(({ master, details }, last) => {
            const mode = mode$.getValue();
            if (details.length === 0 || master || mode === 'inline' || (mode === 'modal' && tavrinIsOnMobilePhone)) return;
            animate({ pagesWereRemoved: details.length < (last?.details.length ?? 0) });
          });
          $scope.$on('$destroy', unsubscribe);
        }

        /** Once the page stands, the header above it shows whether it is scrolled. */
        function followScrolling(page$: typeof masterDialog$, scrollTop$: typeof scrollTopMaster$) {
          let pane = angular.element() as JQLite;
          let timer = 0;
          const unsubscribe = page$.stream((page, lastPage) => {
            if (page === lastPage) return;
            clearTimeout(timer);
            timer = window.setTimeout(() => {
              pane.off(scrollEvent);
              pane = (page ? box.find(`[dialog-id="${page.id}"] [tavrin-ui-scrollpane]`).first() : angular.element()) as JQLite;
              const update = () => scrollTop$.setValue(pane.scrollTop() ?? 0);
              pane.on(scrollEvent, update);
              update();
            }, 500);
          });
          $scope.$on('$destroy', () => {
            unsubscribe();
            clearTimeout(timer);
            pane.off(scrollEvent);
          });
        }

        function awaitTransition(element: HTMLElement) {
          const isStill = getComputedStyle(element)
            .transitionDuration.split(',')
            .every((duration) => Number.parseFloat(duration) === 0);
          if (isStill) return $q.resolve();
          return TavrinGlobalEventService.awaitTransitionEnd({
            element: angular.element(element) as JQLite,
            eventFilter: ({ target }) => target === element,
            maxTransitionTime: longestTransition,
          });
        }

        async function leave(pages: readonly DialogConfig[], reason: CloseReason | undefined) {
          // the page beneath moves when the keyboard goes
          if (tavrinIsOnMobile && TavrinMobileService.isKeyboardOpen()) await new Promise((resolve) => setTimeout(resolve, 300));
          const isInline = mode$.getValue() === 'inline';
          slideTo(null);
          beforeLeaving();
          windowElement.addClass(`${windowClass}--leave`);
          if (!isInline) await awaitTransition(box[0]);

          stack.clear();
          created.onBeforeDestroy?.();
          $scope.$destroy();
          $element.remove();
          for (const page of pages) page.onClosingAnimationComplete?.(reason);
          if (isInline) TavrinGlobalEventService.triggerResize();
          const closedByTheUser = [
            reasonsToClose.submitButtonClicked,
            reasonsToClose.submitShortcut,
            reasonsToClose.cancelButtonClicked,
            reasonsToClose.clickOutside,
            reasonsToClose.escKeyPress,
            reasonsToClose.toggleButtonClicked,
          ] as (string | undefined)[];
          // for any other reason the dialog comes back with its screen
          if (dockableAs && closedByTheUser.includes(reason)) updateDockSettings({ key: dockableAs, isOpen: false });
        }
      },
    ),
  })),
);
