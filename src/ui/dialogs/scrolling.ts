import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import { onScopeEnd } from '../../binding/screen';
import type { DialogConfig } from '../contracts';

interface Needs {
  scope: angular.IScope;
  box: JQLite;
  page$: ReadOnlyObservableValue<DialogConfig | undefined>;
  scrollTop$: ObservableValue<number>;
}

const scrollEvent = 'scroll.tavrinUiDialogFloatingHeadersOnScroll';

/** Tracks the scroll position of a page once its content has rendered, so that the header can show a shadow. */
export function followScrolling({ scope, box, page$, scrollTop$ }: Needs) {
  let pane: JQLite | undefined;
  let timer = 0;
  const update = () => scrollTop$.setValue(pane?.scrollTop() ?? 0);
  // the browser resets the scroll position when a dialog is docked or undocked, without a scroll event
  const endOfResize = scope.$root.$on('tavrin-resize', update);
  const unsubscribe = page$.stream((page, lastPage) => {
    if (page === lastPage) return;
    clearTimeout(timer);
    timer = window.setTimeout(() => {
      pane?.off(scrollEvent);
      pane = page && box.find(`[dialog-id="${page.id}"] [tavrin-ui-scrollpane]`).first();
      pane?.on(scrollEvent, update);
      update();
    }, 500);
  });
  onScopeEnd(scope, () => {
    unsubscribe();
    endOfResize();
    clearTimeout(timer);
    pane?.off(scrollEvent);
  });
}
