import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import type { List } from '../../shared/records';

/** Actions by which users remove a list themselves, which need no explanation. */
const ownRemoval = /^(DEPRECATE|DELETE)_(LIST|WORKSPACE)(_ACCESS)?$/;
/** Maximum time until the server and the synchronization have processed the user's own removal. */
const OWN_REMOVAL_MS = 10_000;

/**
 * Opens the home screen and explains why, when somebody else archives the list or the user's access to it ends. Dialogs about the list
 * close. Any other stays with the page behind it until the user closes it, so that they can still copy what they have typed.
 */
export function followLossOfList($injector: Injector, scope: angular.IScope, list$: { getValue(): List }) {
  const { id } = list$.getValue();
  const { allListsById$ } = $injector.get('WorkspacesAndListsLiveCache');
  const { openDialogContainers$ } = $injector.get('TavrinUiDialogService');
  // A public list that the user has no access to was never in their lists. Guests with a password receive no pushes about theirs.
  if ($injector.get('AuthenticationService').isGuest() || !allListsById$.getValue()[id]) {
    import('./lossOfList/followVisit').then(({ followVisit }) => followVisit($injector, scope, list$), console.warn);
    return;
  }
  let lastOwnRemoval = 0;

  async function leave() {
    // after a sign-out, the user is asked to sign in again on the current page
    if (!$injector.get('AuthenticationService').isAuthenticated()) return;
    const goHome = (isListLost: boolean) => void $injector.get('$state').go('index', {}, { custom: { isListLost } });
    if (Date.now() - lastOwnRemoval < OWN_REMOVAL_MS) return goHome(false);
    // without a connection this may fail to load, and the dialogs then stay open
    await import('./lossOfList/explainLoss').then(({ explainLoss }) => explainLoss($injector, list$.getValue())).catch(console.warn);
    const isFree = () =>
      openDialogContainers$.getValue().every(({ controller }) => controller.mode$.getValue() === 'inline' || controller.docked$.getValue());
    onScopeEnd(
      scope,
      ObservableValue.when(openDialogContainers$, isFree, () => goHome(true)),
    );
  }

  onScopeEnd(
    scope,
    $injector.get('TavrinStore').onQueueChange((queue) => {
      if (queue.some(({ action }) => ownRemoval.test(action))) lastOwnRemoval = Date.now();
    }),
    ObservableValue.whenNot(
      allListsById$,
      (lists) => lists[id],
      () => void leave(),
    ),
  );
}
