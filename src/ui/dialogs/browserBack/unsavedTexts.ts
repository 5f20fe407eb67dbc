import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { offerLostTexts, showLostTexts } from '../../../binding/texts/lostTexts';
import { withoutSecrets } from '../../../binding/texts/typedTexts';
import type { Injector } from '../../../framework/injectables';
import { formDraftKey } from '../../../shared/constants/texts';
import type { OpenDialogContainer } from '../../contracts';

type Containers = ReadOnlyObservableValue<readonly OpenDialogContainer[]>;
type FormTexts = { name: string; texts: string[] }[];

/** Returns what the user has typed into open forms that are not being saved. */
export function findUnsavedTexts(openDialogContainers$: Containers, fields?: string): FormTexts {
  return openDialogContainers$
    .getValue()
    .filter(({ controller }) => !controller.isLeaving() && !controller.submitInProgressDialogIds$.getValue().length)
    .map(({ controller }) => ({ name: controller.rootDialog$.getValue()?.title ?? '', texts: controller.getTypedTexts(fields) }))
    .filter(({ texts }) => texts.length > 0);
}

const offer = ($injector: Injector, forms: FormTexts) => {
  for (const { name, texts } of forms) offerLostTexts($injector, name, texts);
};

/**
 * Offers what was typed into forms that the next change of the page closes. Call this before a change that starts outside of them, such as
 * by a click on a toast.
 */
export function offerTextsOfClosedForms($injector: Injector) {
  const { openDialogContainers$ } = $injector.get('TavrinUiDialogService');
  const open = openDialogContainers$.getValue();
  const typed = open.map((container) => findUnsavedTexts({ ...openDialogContainers$, getValue: () => [container] }, withoutSecrets));
  const offerClosed = () => offer($injector, typed.filter((_, index) => open[index].controller.isLeaving()).flat());
  if (typed.flat().length > 0) setTimeout(() => $injector.get('TavrinUrlService').runAfterCurrentStateTransition(offerClosed));
}

/**
 * Phones end hidden pages without a warning, a page may be reloaded, and a session may end on another device. When the same user returns, the
 * next page lets them copy what was typed into an open form.
 */
export function keepTextsOfForms($injector: Injector, openDialogContainers$: Containers) {
  const { isAuthenticated, isAuthenticated$, isRegistered$ } = $injector.get('AuthenticationService');
  const TextDrafts = $injector.get('TextDrafts');

  function offerEarlier() {
    showLostTexts($injector);
    if (!isRegistered$.getValue()) return;
    for (let draft = TextDrafts.get(formDraftKey); draft; draft = TextDrafts.get(formDraftKey)) {
      offer($injector, JSON.parse(draft.text));
      TextDrafts.remove(formDraftKey);
    }
  }
  void TextDrafts.whenTabsAreKnown.then(() => isRegistered$.stream(offerEarlier));

  function keep() {
    const forms = findUnsavedTexts(openDialogContainers$, withoutSecrets);
    if (forms.length > 0) TextDrafts.set(formDraftKey, { text: JSON.stringify(forms) });
  }
  isAuthenticated$.onChange((hasSession) => !hasSession && isRegistered$.getValue() && keep());

  // before the drafts are stored
  document.addEventListener(
    'visibilitychange',
    () => {
      if (!isAuthenticated()) return;
      if (document.hidden) keep();
      else TextDrafts.remove(formDraftKey);
    },
    { capture: true },
  );
}
