import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import { offerLostTexts } from '../../binding/texts/lostTexts';
import { followTyping } from '../../binding/texts/typedTexts';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import type { CloseReason, DialogConfig, DialogContainerController, DialogMode } from '../contracts';
import { describeView, makeAppearance } from './appearance';
import { followClosingTriggers } from './closingTriggers';
import { makeDocking } from './docking';
import { makeDialogFocus } from './focus';
import { followPages } from './followPages';
import { makeLeaving } from './leaving';
import { closeDropdownOf } from './openDropdown';
import { makePageHandles } from './pageHandle';
import { makePageStack } from './pageStack';
import { followPlace, followToggleElement } from './place';
import { followScrolling } from './scrolling';

const windowClass = 'tavrin-ui-dialog-window';
const slideClasses = { next: 'tavrin-ui-dialog--transition-to-next-page', previous: 'tavrin-ui-dialog--transition-to-previous-page' };

/** The time in ms after the container was opened during which pages appear without a transition. */
const withoutSlideMilliseconds = 500;

/**
 * Shows a dialog and all dialogs with the same container key, as pages of one stack. The element moves between the body and a dock
 * area with all its content.
 */
module('tavrin.ui').directive(
  'tavrinUiDialog',
  inject(['$templateCache'], ($templateCache) => ({
    restrict: 'E',
    // read from the cache, so that the elements exist when the controller starts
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
        'TavrinControlsShared',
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
        { reasonsToCloseDialog: reasonsToClose },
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
        const isBoundToItsPlace = created.mode === 'inline' && Boolean(created.inlineContainer);
        const toggleElement = created.toggleElement && (jQuery(created.toggleElement as Element) as JQLite);

        const readTypedTexts = followTyping(box[0]);
        let unregister = () => {};

        const slideTo = (page: keyof typeof slideClasses | null) => {
          box.removeClass(Object.values(slideClasses));
          if (page) box.addClass(slideClasses[page]);
        };

        const stack = makePageStack({
          $q,
          first: created,
          reasons: reasonsToClose,
          hasRoomForMasterAndDetails: TavrinUiDialogService.isThereEnoughSpaceForMasterAndDetails,
          readTypedTexts: ({ id }, fields) => readTypedTexts(box[0].querySelector(`[dialog-id="${id}"]`), fields),
          offerTexts: ({ title = '' }, texts) => void offerLostTexts($injector, title, texts),
          slideTo,
          digest: () => inDigest($scope, () => {}),
          leave: (pages, reason) => void leave(pages, reason),
          closeDropdown: () => closeDropdownOf($element[0], $injector),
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
        const docking = makeDocking({
          scope: $scope,
          element: $element,
          created,
          previousDialog$,
          service: TavrinUiDialogService,
          isOnMobilePhone: tavrinIsOnMobilePhone,
        });
        const { dockSettings$, docked$ } = docking;
        const scrollTopMaster$ = ObservableValue(0);
        const scrollTopDetails$ = ObservableValue(0);

        const appearance = makeAppearance(created);
        const focus = makeDialogFocus({
          container: $element[0],
          box: box[0],
          isOnMobile: tavrinIsOnMobile,
          getCurrentPage: () => layout$.getValue().details.at(-1),
        });

        const makePageHandle = makePageHandles({ scope: $scope, stack, masterDialog$, currentDialog$, docking, reasonsToClose });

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
          showDockButton$: docking.showDockButton$,
          showUndockButton$: docking.showUndockButton$,
          enabledDockModes$: docking.enabledDockModes$,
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
          cancelDialog: (...parameters: Parameters<typeof stack.cancel>) => $q.resolve(stack.cancel(...parameters)),
          getTypedTexts: stack.getTypedTexts,
          isHalfFilled: stack.isHalfFilled,
          hasLongText: stack.hasLongText,

          initDialogController: (page: DialogConfig, scope: angular.IScope & Record<string, unknown>, getElement: () => JQLite) => {
            scope.$dialog = makePageHandle(page);
            // the type definitions of AngularJS only accept the name of a controller here, not a function
            scope[page.controllerAs!] = $controller(page.controller as string, {
              $scope: scope,
              $dialog: scope.$dialog,
              $element: getElement(),
              ...page.resolveResults,
            });
            this.dialogScopes[page.id] = scope;
          },

          onBackButtonClicked(confirmDiscard?: () => PromiseLike<boolean>) {
            const page = layout$.getValue().details.at(-1);
            if (page?.isWizard) void stack.cancel(page, reasonsToClose.backButtonClicked, confirmDiscard);
            else if (page) void stack.submit(page, reasonsToClose.backButtonClicked);
          },
          onSubmitButtonClicked() {
            const page = layout$.getValue().all.at(-1);
            if (page) void stack.submit(page, reasonsToClose.submitButtonClicked);
          },
          onCancelButtonClicked() {
            const [page] = layout$.getValue().all;
            if (page) void stack.cancel(page, reasonsToClose.cancelButtonClicked);
          },
          onDockButtonClicked: docking.dock,
          onUndockButtonClicked: docking.undock,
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

        docking.noteOpened();
        register(created);
        setTimeout(() => windowElement.removeClass(`${windowClass}--enter-prepare`), 15);

        followPlace({ $injector, scope: $scope, element: $element, created, dockSettings$, mode$ });
        // the styles of the initial mode must be applied before the first rendering
        windowElement.addClass(`${windowClass}--${mode$.getValue()}`);
        if (toggleElement) followToggleElement({ $injector, scope: $scope, box, created, toggleElement, mode$ });
        followScrolling({ scope: $scope, box, page$: masterDialog$, scrollTop$: scrollTopMaster$ });
        followScrolling({ scope: $scope, box, page$: follow(({ details }) => details.at(-1)), scrollTop$: scrollTopDetails$ });

        if (!created.keepCurrentFocus) focus.enter({ isInline: mode$.getValue() === 'inline', isDocked: docked$.getValue() });
        const { uncoverPage } = followPages({
          $injector,
          scope: $scope,
          element: $element,
          box: box[0],
          detailsArea: box.find('.tavrin-ui-dialog__details')[0],
          mode$,
          stack,
          focus,
        });
        onScopeEnd($scope, () => unregister());
        const { onClickOutside, releaseKeys } = followClosingTriggers({
          $injector,
          scope: $scope,
          element: $element,
          created,
          controller: this,
        });
        Object.assign(this, { onClickOutside });

        const leave = makeLeaving({
          $injector,
          scope: $scope,
          element: $element,
          windowElement,
          leaveClass: `${windowClass}--leave`,
          box,
          created,
          mode$,
          docking,
          giveBackPage() {
            slideTo(null);
            uncoverPage();
            focus.leave(toggleElement?.[0]);
            releaseKeys();
          },
          onHidden: stack.clear,
        });
      },
    ),
  })),
);
