import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import { withoutSecrets } from '../../binding/texts/secretFields';
import { getFocused } from '../../binding/utils/focus';
import { readText } from '../../binding/utils/typedText';
import type { Injector } from '../../framework/injectables';
import type { List } from '../../shared/records';

/** Actions by which users remove a list themselves, which need no explanation. */
const ownRemoval = /^(DEPRECATE|DELETE)_(LIST|WORKSPACE)(_ACCESS)?$/;
/** Maximum time until the server and the synchronization have processed the user's own removal. */
const OWN_REMOVAL_MS = 10_000;

/** The list's entries can disappear this long before the list does. Input in their fields is remembered until then. */
const LOSS_MS = 5000;

const isTextField = (field: HTMLElement | null): field is HTMLElement =>
  Boolean(field?.matches(`:read-write:not([type="search"])${withoutSecrets}`));

/**
 * Returns a function that reads the text of the focused field, or of the field that had the focus a moment ago. Empty if the user has not
 * changed it.
 */
function followTypedText(scope: angular.IScope): () => string {
  const before = new WeakMap<EventTarget, string>();
  const readTyped = (field: HTMLElement) => (readText(field) === before.get(field) ? '' : readText(field));
  let left = { text: '', at: 0 };
  const listeners = new AbortController();
  const options = { capture: true, signal: listeners.signal };
  const listen = (event: 'focusin' | 'focusout', read: (field: HTMLElement) => void) =>
    addEventListener(event, ({ target }) => isTextField(target as HTMLElement) && read(target as HTMLElement), options);
  listen('focusin', (field) => before.has(field) || before.set(field, readText(field)));
  // the text can still be read while the field is being removed
  listen('focusout', (field) => {
    left = { text: readTyped(field), at: Date.now() };
  });
  onScopeEnd(scope, () => listeners.abort());

  return () => {
    const focused = getFocused();
    if (isTextField(focused)) return readTyped(focused);
    return Date.now() - left.at < LOSS_MS ? left.text : '';
  };
}

/**
 * Opens the home screen and explains why, when somebody else archives the list or the user's access to it ends. Dialogs about the list
 * close. Any other stays with the page behind it until the user closes it, so that they can still copy what they have typed.
 */
export function followLossOfList($injector: Injector, scope: angular.IScope, list$: { getValue(): List }) {
  const { id } = list$.getValue();
  const { allListsById$ } = $injector.get('WorkspacesAndListsLiveCache');
  const { openDialogContainers$ } = $injector.get('TavrinUiDialogService');
  const readTypedText = followTypedText(scope);
  // A public list that the user has no access to was never in their lists. Guests with a password receive no pushes about theirs.
  if ($injector.get('AuthenticationService').isGuest() || !allListsById$.getValue()[id]) {
    import('./lossOfList/followVisit').then(({ followVisit }) => followVisit($injector, scope, list$, readTypedText), console.warn);
    return;
  }
  let lastOwnRemoval = 0;

  async function leave() {
    const typed = readTypedText();
    // after a sign-out, the user is asked to sign in again on the current page
    if (!$injector.get('AuthenticationService').isAuthenticated()) return;
    const goHome = (isListLost: boolean) => void $injector.get('$state').go('index', {}, { custom: { isListLost } });
    if (Date.now() - lastOwnRemoval < OWN_REMOVAL_MS) return goHome(false);
    // without a connection this may fail to load, and the dialogs then stay open
    await import('./lossOfList/explainLoss').then(({ explainLoss }) => explainLoss($injector, list$.getValue(), typed)).catch(console.warn);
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
