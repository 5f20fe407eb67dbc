import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { computed } from '../../binding/screen';
import type { CloseReason, DialogConfig, DockSettings, TavrinUiDialogService } from '../contracts';

interface Needs {
  scope: angular.IScope;
  element: JQLite;
  /** The first page of the container. */
  created: DialogConfig;
  previousDialog$: ReadOnlyObservableValue<DialogConfig | undefined>;
  service: TavrinUiDialogService;
  isOnMobilePhone: boolean;
}

/**
 * Manages whether a container is in a dock area, and the buttons that dock and undock it. Only dialogs with a `dockableAs` key can be
 * docked.
 */
export function makeDocking({ scope, element, created, previousDialog$, service, isOnMobilePhone }: Needs) {
  const { dockableAs: key, preferredDockMode } = created;
  const { enabledDockModes$, updateDockSettings } = service;
  const dockSettings$ = scope.setupObservableValue<DockSettings>((settings$) =>
    service.streamDockSettingsForKey(key, (settings) => settings$.setValue(settings)),
  );
  const docked$ = computed(scope, [dockSettings$], ({ dockMode }) => dockMode !== 'none');
  const canBeDocked$ = computed(scope, [previousDialog$], (previous) => Boolean(key) && created.mode !== 'modal' && !previous);

  function dock() {
    if (key) updateDockSettings({ key, dockMode: preferredDockMode, isOpen: true });
  }
  function undock() {
    if (key && docked$.getValue()) updateDockSettings({ key, dockMode: 'none', isOpen: true });
  }

  return {
    dockSettings$,
    docked$,
    enabledDockModes$,
    showDockButton$: computed(
      scope,
      [canBeDocked$, docked$, enabledDockModes$],
      (canBeDocked, isDocked, enabled) => canBeDocked && !isDocked && enabled.includes(preferredDockMode!),
    ),
    showUndockButton$: computed(
      scope,
      [canBeDocked$, docked$],
      (canBeDocked, isDocked) => canBeDocked && isDocked && !created.alwaysDocked,
    ),
    dock,
    undock,
    noteOpened() {
      if (!key) return;
      element.attr('dockable-as', key);
      updateDockSettings({ key, isOpen: true });
      if (created.alwaysDocked && !docked$.getValue() && !isOnMobilePhone) dock();
    },
    /** A docked dialog opens again with its screen, unless the user has closed it. */
    noteClosed(reason: CloseReason | undefined, reasonsOfUser: readonly (CloseReason | undefined)[]) {
      if (key && reasonsOfUser.includes(reason)) updateDockSettings({ key, isOpen: false });
    },
  };
}
