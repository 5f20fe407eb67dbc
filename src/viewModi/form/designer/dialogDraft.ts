import { isEqual } from 'lodash-es';
import { keepValueDraft, toDraftText, type ValueDraftOptions } from '../../../binding/texts/valueDraft';
import type { Injector } from '../../../framework/injectables';
import type { TextKey } from '../../../shared/utils/texts/textPlace';

/** Opens the dialog of a question or page by its button, if the page has ended while the user was typing there. */
export function resumeDialog($injector: Injector, key: TextKey, stored: object, findButton: () => HTMLElement | null) {
  $injector.get('TextEditing').resume(key, toDraftText(stored), () => findButton()?.click());
}

type Options<Value> = Omit<ValueDraftOptions<Value>, 'getFormer' | 'isChanged'> & { element: JQLite; former: Value };

/** Keeps a draft of what the user types in the dialog of a question or page. */
export function keepDialogDraft<Value extends object>({ element, former, ...options }: Options<Value>) {
  const { $injector, key, value$ } = options;
  // The settings complete the value when they open, which is no change by the user.
  let untouched = $injector.get('TextDrafts').get(key) ? former : undefined;
  const noteInput = () => {
    untouched ??= value$.getValue();
  };
  element[0].addEventListener('input', noteInput, { capture: true });
  const isChanged = () => untouched !== undefined && !isEqual(value$.getValue(), untouched);
  return keepValueDraft({ ...options, getFormer: () => former, isChanged });
}
