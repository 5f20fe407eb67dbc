import { backSteps$ } from '../../../binding/backSteps';
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import type { Injector } from '../../../framework/injectables';
import type { DialogConfig, DialogContainerController, OpenDialogContainer } from '../../contracts';
import { makeConfirmDiscard } from '../confirmDiscard';
import { findUnsavedTexts, keepTextsOfForms } from './unsavedTexts';

interface Options {
  $injector: Injector;
  openDialogContainers$: ReadOnlyObservableValue<readonly OpenDialogContainer[]>;
}

/**
 * The browser's Back button asks before it discards a half-filled form. It closes an alert like Escape, which chooses none of its
 * answers. On phones, it closes the topmost dialog or its current page, instead of leaving the page below. The dialog of a state
 * closes with its state. Without a dialog, Back ends a mode of the page (`endOnBack`). While there is such a mode, this also holds for
 * desktops. Returns the listener for `popstate`.
 */
export function closeDialogsOnBack({ $injector, openDialogContainers$ }: Options) {
  const $browser = $injector.get('$browser');
  const isOnPhone = $injector.get('tavrinIsOnMobilePhone');
  const confirmDiscard = makeConfirmDiscard($injector);
  // Without the Navigation API, the direction is unknown. It is almost always one step back.
  const entries = window.navigation;
  const getIndex = () => entries?.currentEntry?.index ?? 0;
  let left: Pick<NavigationHistoryEntry, 'index' | 'url'> = { index: 1, url: null };
  entries?.addEventListener('currententrychange', ({ from }) => {
    left = { index: from.index, url: from.url };
  });

  const findTop = () =>
    openDialogContainers$.getValue().findLast(({ controller }) => controller.mode$.getValue() !== 'inline' && !controller.isLeaving())
      ?.controller;

  const closesDialogs = () => isOnPhone || backSteps$.getValue().length > 0;

  /**
   * Going back from the first page would leave the app, which a page cannot prevent. So a second history entry with the same URL is
   * added. Not while Back is being undone, because that would remove the entry to return to.
   */
  function stayInApp() {
    if (returning || !entries?.currentEntry || !(backSteps$.getValue().length || (isOnPhone && findTop()))) return;
    const previous = entries.entries()[getIndex() - 1];
    if (!previous?.sameDocument) history.pushState(history.state, '', location.href);
  }
  openDialogContainers$.onChange(stayInApp);
  backSteps$.onChange(stayInApp);

  /** Leaves the first page, whose second history entry has the same URL. */
  function skipSecondEntry(event: PopStateEvent) {
    if (left.url !== location.href) return;
    event.stopImmediatePropagation();
    history.back();
  }

  // Back also leaves the page if the previous history entry is from before a reload.
  const { isAuthenticated } = $injector.get('AuthenticationService');
  const hasUnsavedTexts = () => isAuthenticated() && findUnsavedTexts(openDialogContainers$).length > 0;
  addEventListener('beforeunload', (event) => hasUnsavedTexts() && event.preventDefault());
  keepTextsOfForms($injector, openDialogContainers$);

  /** Closes a page. If it ignores clicks outside, its top page is closed as by Escape, so that Back always has an effect. */
  async function closePage(controller: DialogContainerController, page: DialogConfig, reason: string) {
    let hasAsked = false;
    const stop = openDialogContainers$.onChange(() => {
      hasAsked ||= findTop() !== controller;
    });
    await controller.cancelDialog(page, reason, confirmDiscard);
    stop();
    const top = controller.allDialogs$.getValue().at(-1);
    if (!page.isClosed && !hasAsked && top) await controller.cancelDialog(top, controller.reasonsToClose.escKeyPress, confirmDiscard);
  }

  /** Goes on to the previous page if the user discards or saves the form. */
  async function leaveForm(controller: DialogContainerController) {
    const pages = controller.allDialogs$.getValue();
    const [root] = pages;
    if (!root) return;
    await closePage(controller, root, controller.reasonsToClose.clickOutside);
    if (root.isClosed) history.back();
    else if (pages.at(-1)?.isClosed) await leaveForm(controller);
  }

  /**
   * The browser has already changed the URL. The dialog closes after the URL was restored, so that the router does not notice the
   * change.
   */
  let returning: { index: number; close(): void } | null = null;
  const { $$checkUrlChange } = $browser;
  /** AngularJS also compares the URL in each digest. */
  $browser.$$checkUrlChange = () => returning || $$checkUrlChange();

  /** If a page has refused to close, the next press of the Back button is not prevented again. */
  let lastAsked: DialogConfig | undefined;

  return (event: PopStateEvent) => {
    if (returning) {
      event.stopImmediatePropagation();
      const steps = entries ? returning.index - getIndex() : 0;
      // Back was pressed again in the meantime.
      if (steps !== 0) return history.go(steps);
      const { close } = returning;
      returning = null;
      return close();
    }
    const steps = left.index - getIndex();
    if (steps < 1) return;
    const controller = findTop();
    const pages = controller?.allDialogs$.getValue() ?? [];
    const page = pages.at(-1);
    const isHalfFilled = Boolean(controller?.isHalfFilled());
    const isAlert = controller?.mode$.getValue() === 'alert';
    if (!closesDialogs()) {
      const isQuestion = isAlert && page !== undefined && page !== lastAsked;
      if (!controller || !(isQuestion || isHalfFilled)) return skipSecondEntry(event);
      event.stopImmediatePropagation();
      lastAsked = page;
      returning = {
        index: left.index,
        close: () => void (isQuestion ? closePage(controller, page, controller.reasonsToClose.escKeyPress) : leaveForm(controller)),
      };
      history.go(steps);
      return;
    }
    const endMode = controller ? undefined : backSteps$.getValue().at(-1);
    if (controller && (page !== lastAsked || isHalfFilled) && (pages.length > 1 || !page?.isOfState)) {
      event.stopImmediatePropagation();
      const hasRefused = page === lastAsked;
      lastAsked = page;
      const { escKeyPress, clickOutside } = controller.reasonsToClose;
      const reason = isAlert ? escKeyPress : clickOutside;
      returning = {
        index: left.index,
        close() {
          if (pages.length > 1 && !hasRefused) controller.onBackButtonClicked(confirmDiscard);
          else if (page) void closePage(controller, page, reason);
        },
      };
      history.go(steps);
    } else if (endMode) {
      event.stopImmediatePropagation();
      returning = { index: left.index, close: endMode };
      history.go(steps);
    } else skipSecondEntry(event);
  };
}
