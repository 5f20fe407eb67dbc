/*
 * Binds one container's stack, header state and docking functions to a page, so that the page's
 * code can close or retitle it without passing its config. Identity, mode and `isMaster` are read
 * once at creation, while header changes replace the value of `currentDialog$` with a new object.
 */
import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import type { DialogConfig, DialogContainerController, DialogPage } from '../contracts';
import type { makePageStack } from './pageStack';

interface Needs {
  scope: angular.IScope;
  stack: Pick<ReturnType<typeof makePageStack>, 'submit' | 'cancel' | 'closeDropdown'>;
  masterDialog$: ReadOnlyObservableValue<DialogConfig | undefined>;
  currentDialog$: ObservableValue<DialogConfig | undefined>;
  docking: { docked$: DialogPage['docked$']; dock(): void; undock(): void };
  reasonsToClose: DialogContainerController['reasonsToClose'];
}

/** Creates the `$dialog` objects through which controllers and templates use their container. */
export const makePageHandles =
  ({ scope, stack, masterDialog$, currentDialog$, docking, reasonsToClose }: Needs) =>
  (page: DialogConfig): DialogPage => ({
    id: page.id,
    mode: page.mode,
    containerKey: page.containerKey,
    isMaster: masterDialog$.getValue() === page,
    windowClassNames: page.windowClassNames!,
    dialogClassNames: page.dialogClassNames!,
    docked$: docking.docked$,
    dockableAs: page.dockableAs,
    reasonsToClose,
    // The promise is dropped, so the caller does not learn here whether the page has closed or its
    // close handler has kept it open.
    submit: (reason) => void stack.submit(page, reason),
    cancel: (reason) => void stack.cancel(page, reason),
    closeDropdown: stack.closeDropdown,
    setCloseHandler(handler) {
      page.closeHandler = handler;
    },
    setHeaderVisibility(showHeader) {
      const current = currentDialog$.getValue();
      if (current) currentDialog$.setValue({ ...current, showHeader });
    },
    // The page keeps the new title even while another one is current. Ids are compared, not
    // objects, because an earlier header change may have put a copy of `page` into
    // `currentDialog$`.
    setTitle(title) {
      if (page.title === title) return;
      page.title = title;
      const current = currentDialog$.getValue();
      if (current?.id === page.id) currentDialog$.setValue({ ...current, title });
    },
    // Runs after the calling code has finished, so the container has not moved yet when this
    // returns.
    dock: () => void setTimeout(docking.dock),
    undock: () => void setTimeout(docking.undock),
    updateScrollbar: () => void scope.$broadcast('tavrin-ui-scrollpane-update'),
  });
