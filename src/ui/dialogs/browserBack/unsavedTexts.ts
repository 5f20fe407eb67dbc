import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { offerLostText } from '../../../binding/offerLostText';
import type { Injector } from '../../../framework/injectables';
import type { OpenDialogContainer } from '../../contracts';

const draftKey = 'tavrin-texts-of-open-forms';
const withoutSecrets = ':not([type="password"], [autocomplete*="password"], [autocomplete="one-time-code"])';

/** Returns the texts in open forms that are neither being saved nor in a draft. */
export function findUnsavedTexts(
  $injector: Injector,
  openDialogContainers$: ReadOnlyObservableValue<readonly OpenDialogContainer[]>,
  fields?: string,
): string[] {
  if (!$injector.get('AuthenticationService').isAuthenticated()) return [];
  const TextDrafts = $injector.get('TextDrafts');
  // drafts of forms hold several texts
  const drafts = TextDrafts.getKeys().map((key) => TextDrafts.get(key)?.text);
  const isKept = (line: string) => drafts.some((draft) => draft?.includes(line));
  return openDialogContainers$
    .getValue()
    .filter(({ controller }) => !controller.isLeaving() && !controller.submitInProgressDialogIds$.getValue().length)
    .flatMap(({ controller }) => controller.getTypedTexts(fields))
    .filter((text) => !text.split('\n').every(isKept));
}

/** Phones end hidden pages without a warning. The next page lets the user copy what was typed into an open form. */
export function keepTextsOfHiddenForms(
  $injector: Injector,
  openDialogContainers$: ReadOnlyObservableValue<readonly OpenDialogContainer[]>,
) {
  const { isRegistered$ } = $injector.get('AuthenticationService');
  const TextDrafts = $injector.get('TextDrafts');

  /** Texts of an earlier page that the user has not copied yet. */
  let offered = '';
  function offer() {
    offered = (isRegistered$.getValue() && TextDrafts.get(draftKey)?.text) || '';
    if (!offered) return;
    const title = $injector.get('$translate').instant('TEXT_OF_ENDED_PAGE');
    const onClose = () => {
      offered = '';
      TextDrafts.remove(draftKey);
    };
    offerLostText($injector, title, offered, { uniqueKey: draftKey, onClose });
  }
  isRegistered$.stream(offer);

  let isKept = false;
  // before the drafts are stored
  const options = { capture: true };
  addEventListener(
    'visibilitychange',
    () => {
      // an empty draft is removed
      const keep = (texts: string[]) => TextDrafts.set(draftKey, { text: [offered, ...texts].join('\n').trim() });
      if (isKept) keep([]);
      const texts = document.hidden ? findUnsavedTexts($injector, openDialogContainers$, withoutSecrets) : [];
      isKept = texts.length > 0;
      if (isKept) keep(texts);
    },
    options,
  );
}
