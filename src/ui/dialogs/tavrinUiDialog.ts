import { inDigest } from '../../binding/digest';
import { computed, onScopeEnd } from '../../binding/screen';
import { followTypedText } from '../../binding/utils/typedText';
import { angular } from '../../framework/angular';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { wait } from '../../shared/utils/wait';
import type { CloseReason, DialogConfig, DialogContainerController, DialogMode, DialogPage, DockSettings } from '../contracts';
import { describeView, makeAppearance, nameByHeading } from './appearance';
import { followClosingTriggers } from './closingTriggers';
import { makeHeightAnimation } from './detailsHeight';
import { coverPageBehind, makeDialogFocus } from './focus';
import { makePageStack } from './pageStack';
import { followPlace, followToggleElement } from './place';
import { followScrolling } from './scrolling';

const windowClass = 'tavrin-ui-dialog-window';
const slideClasses = { next: 'tavrin-ui-dialog--transition-to-next-page', previous: 'tavrin-ui-dialog--transition-to-previous-page' };

/** A page that comes with its container does not slide in. */
const withoutSlideMilliseconds = 500;
const longestTransition = 500;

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
        const isBoundToItsPlace = created.mode === 'inline' && Boolean(created.inlineContainer);
        const toggleElement = created.toggleElement && (angular.element(created.toggleElement as Element) as JQLite);

        const readTypedTexts = followTypedText(box[0]);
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
          hasTypedText: ({ id }) => readTypedTexts(box[0].querySelector(`[dialog-id="${id}"]`)).length > 0,
          slideTo,
          digest: () => inDigest($scope, () => {}),
          leave,
        });
        const { layout$, submitInProgress$, cancelInProgress$ } = stack;
        const follow = <Value>(read: (layout: ReturnType<typeof layout$.getValue>) => Value) => computed($scope, [layout$], read);
        const currentDialog$ = ObservableValue<DialogConfig | undefined>();
        onScopeEnd(
          $scope,
          layout$.stream(({ details }) => currentDialog$.setValue(details.at(-1))),
        );
        const masterDialog$ = follow(({ master }) => master);
        const previousDialog$ = follow(({ details }) => details.at(-2));

        const mode$ = ObservableValue<DialogMode | undefined>();
        const dockSettings$ = $scope.setupObservableValue<DockSettings>((settings$) =>
          TavrinUiDialogService.streamDockSettingsForKey(dockableAs, (settings) => settings$.setValue(settings)),
        );
        const docked$ = computed($scope, [dockSettings$], ({ dockMode }) => dockMode !== 'none');
        const { enabledDockModes$, updateDockSettings } = TavrinUiDialogService;
        const scrollTopMaster$ = ObservableValue(0);
        const scrollTopDetails$ = ObservableValue(0);

        const canBeDocked$ = computed(
          $scope,
          [previousDialog$],
          (previous) => Boolean(dockableAs) && created.mode !== 'modal' && !previous,
        );
        const showDockButton$ = computed(
          $scope,
          [canBeDocked$, docked$, enabledDockModes$],
          (canBeDocked, isDocked, enabled) => canBeDocked && !isDocked && enabled.includes(created.preferredDockMode!),
        );
        const showUndockButton$ = computed(
          $scope,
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
          getCurrentPage: () => layout$.getValue().details.at(-1),
        });

        /** Creates the `$dialog` handle through which a page's controller and template use the container. */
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
          isLeaving: () => stack.isLeaving() || (isBoundToItsPlace && !$element[0].isConnected),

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

        const view$ = computed(
          $scope,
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
          ({ dockSettings: { dockMode }, ...state }) => describeView(appearance, created, { ...state, dockMode }),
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
        setTimeout(() => windowElement.removeClass(`${windowClass}--enter-prepare`), 15);

        followPlace({ $injector, scope: $scope, element: $element, created, dockSettings$, mode$ });
        // the styles of the initial mode must apply before the box is drawn for the first time
        windowElement.addClass(`${windowClass}--${mode$.getValue()}`);
        if (toggleElement) followToggleElement({ $injector, scope: $scope, box, created, toggleElement, mode$ });
        followScrolling({ scope: $scope, box, page$: masterDialog$, scrollTop$: scrollTopMaster$ });
        followScrolling({ scope: $scope, box, page$: follow(({ details }) => details.at(-1)), scrollTop$: scrollTopDetails$ });

        if (!created.keepCurrentFocus) focus.enter({ isInline: mode$.getValue() === 'inline', isDocked: docked$.getValue() });
        let uncoverPage = () => {};
        const resumeFocus = () => {
          if (!stack.isLeaving()) focus.resume();
        };
        const animateHeight = makeHeightAnimation({ area: detailsArea[0], awaitTransition });
        const ends = [
          mode$.stream((mode) => {
            uncoverPage();
            const covers = mode === 'dropdown' ? tavrinIsOnMobilePhone : mode !== 'inline';
            uncoverPage = mode && covers ? coverPageBehind($element[0], mode) : () => {};
          }),
          ObservableValue.onChange([submitInProgress$, cancelInProgress$], (...ids) => {
            if (ids.flat().length > 0) focus.blurInside();
            else resumeFocus();
          }),
          layout$.stream(() => void setTimeout(nameByHeading, 0, box[0])),
          layout$.onChange(({ master, details }, last) => {
            // after the page has been drawn: a field of it may have taken the focus
            setTimeout(resumeFocus);
            const mode = mode$.getValue();
            if (details.length === 0 || master || mode === 'inline' || (mode === 'modal' && tavrinIsOnMobilePhone)) return;
            void animateHeight({ pagesWereRemoved: details.length < (last?.details.length ?? 0) });
          }),
        ];
        let hasEnded = false;
        onScopeEnd($scope, () => {
          hasEnded = true;
          for (const end of ends) end();
          uncoverPage();
          unregister();
        });
        if (!tavrinIsOnMobile) {
          import('./lostFocus/catchLostFocus').then(({ catchLostFocus }) => hasEnded || ends.push(catchLostFocus(box[0])), console.info);
        }
        const { onClickOutside, releaseKeys } = followClosingTriggers({
          $injector,
          scope: $scope,
          element: $element,
          created,
          controller: this,
        });
        Object.assign(this, { onClickOutside });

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
          if (tavrinIsOnMobile && TavrinMobileService.isKeyboardOpen()) await wait(300);
          const isInline = mode$.getValue() === 'inline';
          slideTo(null);
          uncoverPage();
          focus.leave(toggleElement?.[0]);
          // The keys go back with the focus: what is typed during the closing animation must not be lost.
          releaseKeys();
          // Nor may a delayed autofocus of the closing dialog take the focus from whoever types in the one beneath.
          // The window itself still catches clicks: the second one of a double click must not reach what lies beneath.
          box.prop('inert', true);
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
