import { difference } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { offerLostText } from '../../../binding/offerLostText';
import { withoutSecrets } from '../../../binding/texts/secretFields';
import type { Injector } from '../../../framework/injectables';
import type { OpenDialogContainer } from '../../contracts';
import { formDraftKey } from './formDraftKey';

/** Returns the texts in open forms that are neither being saved nor in a draft. */
export function findUnsavedTexts(
  $injector: Injector,
  openDialogContainers$: ReadOnlyObservableValue<readonly OpenDialogContainer[]>,
  fields?: string,
): string[] {
  const TextDrafts = $injector.get('TextDrafts');
  const drafts = TextDrafts.getKeys().map((key) => TextDrafts.get(key)?.text);
  // drafts of forms hold several texts as JSON, with a backslash before each quotation mark
  const isKept = (line: string) => drafts.some((draft) => draft?.includes(line) || draft?.includes(JSON.stringify(line).slice(1, -1)));
  return openDialogContainers$
    .getValue()
    .filter(({ controller }) => !controller.isLeaving() && !controller.submitInProgressDialogIds$.getValue().length)
    .flatMap(({ controller }) => controller.getTypedTexts(fields))
    .filter((text) => !text.split('\n').every(isKept));
}

/**
 * Offers what was typed into forms that the next change of the page closes. Call this before a change that starts outside of them, such as
 * by a click on a toast.
 */
export function offerTextsOfClosedForms($injector: Injector) {
  const { openDialogContainers$ } = $injector.get('TavrinUiDialogService');
  const findTexts = () => findUnsavedTexts($injector, openDialogContainers$, withoutSecrets);
  const typed = findTexts();
  const offer = () => {
    const text = difference(typed, findTexts()).join('\n');
    if (text) offerLostText($injector, $injector.get('$translate').instant('TEXT_OF_ENDED_PAGE'), text);
  };
  if (typed.length > 0) setTimeout(() => $injector.get('TavrinUrlService').runAfterCurrentStateTransition(offer));
}

/**
 * Phones end hidden pages without a warning, a page may be reloaded, and a session may end on another device. When the same user returns, the
 * next page lets them copy what was typed into an open form.
 */
export function keepTextsOfForms($injector: Injector, openDialogContainers$: ReadOnlyObservableValue<readonly OpenDialogContainer[]>) {
  const { isAuthenticated, isAuthenticated$, isRegistered$ } = $injector.get('AuthenticationService');
  const TextDrafts = $injector.get('TextDrafts');

  /** Texts of an earlier page that the user has not copied yet. */
  let offered = '';
  function offer() {
    offered = (isRegistered$.getValue() && TextDrafts.get(formDraftKey)?.text) || '';
    if (!offered) return;
    const title = $injector.get('$translate').instant('TEXT_OF_ENDED_PAGE');
    const onClose = () => {
      offered = '';
      TextDrafts.remove(formDraftKey);
    };
    offerLostText($injector, title, offered, { uniqueKey: formDraftKey, onClose });
  }
  void TextDrafts.whenTabsAreKnown.then(() => isRegistered$.stream(offer));

  const findTexts = () => findUnsavedTexts($injector, openDialogContainers$, withoutSecrets);
  // an empty draft is removed
  const keep = (texts: string[]) => TextDrafts.set(formDraftKey, { text: [offered, ...texts].join('\n').trim() });
  let isKept = false;
  isAuthenticated$.onChange((hasSession) => {
    const texts = hasSession || !isRegistered$.getValue() ? [] : findTexts();
    if (texts.length > 0) keep(texts);
  });

  // before the drafts are stored
  const options = { capture: true };
  addEventListener(
    'visibilitychange',
    () => {
      if (!isAuthenticated()) return;
      if (isKept) keep([]);
      const texts = document.hidden ? findTexts() : [];
      isKept = texts.length > 0;
      if (isKept) keep(texts);
    },
    options,
  );
}
