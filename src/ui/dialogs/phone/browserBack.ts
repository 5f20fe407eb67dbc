import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import type { OpenDialogContainer } from '../../contracts';

/**
 * On phones the browser's Back closes the dialog on top, or its top page, instead of leaving the page beneath. The dialog of a
 * state closes with its state.
 */
export function closeDialogsOnBack(openDialogContainers$: ReadOnlyObservableValue<readonly OpenDialogContainer[]>) {
  // Without the Navigation API the direction is unknown. It is nearly always back by one.
  const entries = window.navigation;
  let stepsBack = 1;
  let lastUrl: string | null = null;
  entries?.addEventListener('currententrychange', ({ from }) => {
    stepsBack = from.index - (entries.currentEntry?.index ?? 0);
    lastUrl = from.url;
  });

  const findTop = () => openDialogContainers$.getValue().findLast(({ controller }) => controller.mode$.getValue() !== 'inline')?.controller;

  /** Back from the first page of the app would leave the app, which no page can prevent. A second entry for the same URL takes it. */
  openDialogContainers$.onChange(() => {
    if (!entries?.currentEntry || !findTop()) return;
    const previous = entries.entries()[entries.currentEntry.index - 1];
    if (!previous?.sameDocument) history.pushState(history.state, '', location.href);
  });

  /** The browser has left the page's URL already. The dialog closes once it is back, so that the router sees no change. */
  let closeAfterReturn: (() => void) | null = null;

  function onBack(event: PopStateEvent) {
    if (closeAfterReturn) {
      event.stopImmediatePropagation();
      closeAfterReturn();
      closeAfterReturn = null;
      return;
    }
    if (stepsBack < 1) return;
    const controller = findTop();
    const pages = controller?.allDialogs$.getValue() ?? [];
    if (controller && (pages.length > 1 || !pages[0]?.isOfState)) {
      event.stopImmediatePropagation();
      closeAfterReturn = () => {
        if (pages.length > 1) controller.onBackButtonClicked();
        else if (pages.length === 1) void controller.cancelDialog(pages[0], controller.reasonsToClose.clickOutside);
      };
      history.go(stepsBack);
    } else if (lastUrl === location.href) {
      event.stopImmediatePropagation();
      history.back();
    }
  }
  window.addEventListener('popstate', onBack, { capture: true });
}
