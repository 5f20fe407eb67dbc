import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { getFocused } from '../../binding/utils/focus';
import type { Injector } from '../../framework/injectables';
import type { List } from '../../shared/records';

/** What the user does himself needs no explanation. */
const ownRemoval = /^(DEPRECATE|DELETE)_(LIST|WORKSPACE)(_ACCESS)?$/;
/** So long the server and a synchronization may take to follow it. */
const OWN_REMOVAL_MS = 10_000;

/** So long before the list itself its entries may go, and with them the fields in which somebody types. */
const LOSS_MS = 5000;

const readText = (field: HTMLElement) => ('value' in field ? String(field.value) : field.innerText).trim();
const isTextField = (field: HTMLElement | null): field is HTMLElement =>
  Boolean(field?.matches(':read-write:not([type="search"], [type="password"])'));

/** Gives the text under the cursor, or that of the field which had the focus a moment ago. */
function followTypedText(scope: angular.IScope): () => string {
  let left = { text: '', at: 0 };
  // the text is still there, also when the field is being removed
  const onLeave = ({ target }: FocusEvent) => {
    if (isTextField(target as HTMLElement)) left = { text: readText(target as HTMLElement), at: Date.now() };
  };
  addEventListener('focusout', onLeave, true);
  onScopeEnd(scope, () => removeEventListener('focusout', onLeave, true));

  return () => {
    const focused = getFocused();
    if (isTextField(focused)) return readText(focused);
    return Date.now() - left.at < LOSS_MS ? left.text : '';
  };
}

/**
 * Goes to the home screen when somebody archives the list, or when the user's access ends, and says why. A dialog that is open stays
 * until the user closes it, and the page behind it too: what has been typed there can still be copied.
 */
export function followLossOfList($injector: Injector, scope: angular.IScope, list$: { getValue(): List }) {
  const { id } = list$.getValue();
  const { allListsById$ } = $injector.get('WorkspacesAndListsLiveCache');
  const { openDialogContainers$ } = $injector.get('TavrinUiDialogService');
  // a list that is public only was never among the user's own
  if (!allListsById$.getValue()[id]) return;
  const readTypedText = followTypedText(scope);
  let lastOwnRemoval = 0;

  async function leave() {
    const typed = readTypedText();
    // who was signed out is asked to sign in again, over what he was doing
    if (!$injector.get('AuthenticationService').isAuthenticated()) return;
    const goHome = () => void $injector.get('$state').go('index');
    if (Date.now() - lastOwnRemoval < OWN_REMOVAL_MS) return goHome();
    // without a connection the explanation may be missing
    await import('./lossOfList/explainLoss').then(({ explainLoss }) => explainLoss($injector, list$.getValue(), typed)).catch(console.warn);
    const isFree = () =>
      openDialogContainers$.getValue().every(({ controller }) => controller.mode$.getValue() === 'inline' || controller.docked$.getValue());
    onScopeEnd(scope, ObservableValue.when(openDialogContainers$, isFree, goHome));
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
