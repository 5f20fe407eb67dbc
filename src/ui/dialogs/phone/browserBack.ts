import { backSteps$ } from '../../../binding/backSteps';
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import type { Injectables } from '../../../framework/injectables';
import type { DialogConfig, OpenDialogContainer } from '../../contracts';

interface Options {
  $browser: Injectables['$browser'];
  openDialogContainers$: ReadOnlyObservableValue<readonly OpenDialogContainer[]>;
}

/**
 * On phones, the browser's Back button closes the topmost dialog or its current page, instead of leaving the page below. The dialog
 * of a state closes with its state. Without a dialog, Back ends a mode of the page (`endOnBack`). Returns the listener for `popstate`.
 */
export function closeDialogsOnBack({ $browser, openDialogContainers$ }: Options) {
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

  /**
   * Going back from the first page would leave the app, which a page cannot prevent. So a second history entry with the same URL is
   * added.
   */
  function stayInApp() {
    if (!entries?.currentEntry || !(findTop() || backSteps$.getValue().length)) return;
    const previous = entries.entries()[getIndex() - 1];
    if (!previous?.sameDocument) history.pushState(history.state, '', location.href);
  }
  openDialogContainers$.onChange(stayInApp);
  backSteps$.onChange(stayInApp);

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
    const endMode = controller ? undefined : backSteps$.getValue().at(-1);
    if (controller && page !== lastAsked && (pages.length > 1 || !page?.isOfState)) {
      event.stopImmediatePropagation();
      lastAsked = page;
      const { cancelButtonClicked, clickOutside } = controller.reasonsToClose;
      // Going back from an alert answers it with no. A form with input stays open.
      const reason = controller.mode$.getValue() === 'alert' ? cancelButtonClicked : clickOutside;
      returning = {
        index: left.index,
        close() {
          if (pages.length > 1) controller.onBackButtonClicked();
          else if (pages.length === 1) void controller.cancelDialog(pages[0], reason);
        },
      };
      history.go(steps);
    } else if (endMode) {
      event.stopImmediatePropagation();
      returning = { index: left.index, close: endMode };
      history.go(steps);
    } else if (left.url === location.href) {
      event.stopImmediatePropagation();
      history.back();
    }
  };
}
