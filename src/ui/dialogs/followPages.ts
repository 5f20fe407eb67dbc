/*
 * Keeps the surroundings of a dialog's pages in step with them: the cover over the page behind,
 * the focus, the accessible name and the height of the details area. Changes of the mode, of
 * running submits and cancels, and of the layout drive this until the scope ends. The function
 * that uncovers the page is shared state and is replaced with each new mode.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { DialogMode } from '../contracts';
import { nameByHeading } from './appearance';
import { makeHeightAnimation } from './detailsHeight';
import { coverPageBehind, type makeDialogFocus } from './focus';
import { awaitTransition } from './leaving';
import type { makePageStack } from './pageStack';

interface Needs {
  $injector: Injector;
  scope: angular.IScope;
  element: JQLite;
  box: HTMLElement;
  detailsArea: HTMLElement;
  mode$: ReadOnlyObservableValue<DialogMode | undefined>;
  stack: ReturnType<typeof makePageStack>;
  focus: ReturnType<typeof makeDialogFocus>;
}

/**
 * Updates the focus, the accessible name and the height of a container when its page changes. Returns a function that enables the
 * page behind it again.
 */
export function followPages({ $injector, scope, element, box, detailsArea, mode$, stack, focus }: Needs) {
  const isOnMobilePhone = $injector.get('tavrinIsOnMobilePhone');
  let uncoverPage = () => {};
  const resumeFocus = () => {
    if (!stack.isLeaving()) focus.resume();
  };
  const animateHeight = makeHeightAnimation({ area: detailsArea, awaitTransition: (area) => awaitTransition($injector, area) });

  const ends = [
    mode$.stream((mode) => {
      // Has to run before the variable is replaced, or the elements covered for the previous mode
      // would stay inert.
      uncoverPage();
      const covers = mode === 'dropdown' ? isOnMobilePhone : mode !== 'inline';
      uncoverPage = mode && covers ? coverPageBehind(element[0], mode) : () => {};
    }),
    ObservableValue.onChange([stack.submitInProgress$, stack.cancelInProgress$], (...ids) => {
      if (ids.flat().length > 0) focus.blurInside();
      else resumeFocus();
    }),
    stack.layout$.stream(() => void setTimeout(nameByHeading, 0, box)),
    stack.layout$.onChange(({ master, details }, last) => {
      // after rendering, because a field of the page may have received the focus
      setTimeout(resumeFocus);
      const mode = mode$.getValue();
      if (details.length === 0 || master || mode === 'inline' || (mode === 'modal' && isOnMobilePhone)) return;
      // Going from three details pages to two counts as a removal, but a change without a previous
      // layout does not.
      void animateHeight({ pagesWereRemoved: details.length < (last?.details.length ?? 0) });
    }),
  ];
  onScopeEnd(scope, () => {
    // These end first, so that a late change of mode cannot cover the page again.
    for (const end of ends) end();
    uncoverPage();
  });
  // Looks the function up at the time of the call, as it changes with the mode. The second call at
  // the end of the scope does nothing, since the first has emptied the cover's list of elements.
  return { uncoverPage: () => uncoverPage() };
}
