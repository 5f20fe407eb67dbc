import type { Injector } from '../../framework/injectables';
import { textTypes } from '../../shared/constants/texts';
import type { TextKey } from '../../shared/utils/texts/textPlace';

/** Drafts are texts, so values such as a question of a form or an automation are kept as JSON. */
export const toDraftText = (value: object) => ({ text: JSON.stringify(value), textType: textTypes.PLAIN });

/** Returns what the user has edited in an earlier dialog and not saved, and the version that it is based on. */
export function readValueDraft<Value extends object>($injector: Injector, key: TextKey, stored: Value): Record<'former' | 'value', Value> {
  const draft = $injector.get('TextDrafts').get(key);
  return draft?.former ? { former: JSON.parse(draft.former.text), value: JSON.parse(draft.text) } : { former: stored, value: stored };
}

/** Removes the draft of a dialog that has closed. If it has closed because the session ended, the user continues after the next sign-in. */
export function removeDraft($injector: Injector, key: TextKey) {
  if ($injector.get('AuthenticationService').isAuthenticated()) $injector.get('TextDrafts').remove(key);
}
