import { isEqual } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../../binding/contracts';
import { onScopeEnd } from '../../../binding/screen';
import { offerLostTexts } from '../../../binding/texts/lostTexts';
import { readTyped } from '../../../binding/texts/offerDrafts';
import { removeDraft, toDraftText } from '../../../binding/texts/valueDraft';
import type { Injector } from '../../../framework/injectables';
import type { TextKey } from '../../../shared/utils/texts/textPlace';
import type { CloseRequest, DialogPage } from '../../../ui/contracts';

/** Opens the dialog of a question or page by its button, if the page has ended while the user was typing there. */
export function resumeDialog($injector: Injector, key: TextKey, stored: object, findButton: () => HTMLElement | null) {
  $injector.get('TextEditing').resume(key, toDraftText(stored), () => findButton()?.click());
}

interface Options<Value> {
  $injector: Injector;
  scope: angular.IScope;
  dialog: DialogPage;
  element: JQLite;
  /** What the user calls the question or page. */
  name: string;
  key: TextKey;
  former: Value;
  value$: ReadOnlyObservableValue<Value>;
}

/** Keeps a draft of what the user types in the dialog, and asks before Escape, Back or a swipe discards it. */
export function keepDialogDraft<Value extends object>({ $injector, scope, dialog, element, name, key, former, value$ }: Options<Value>) {
  const TextDrafts = $injector.get('TextDrafts');
  const { backButtonClicked, escKeyPress, listLost, stateChange, swipeToDismiss, toggleButtonDestroyed } = dialog.reasonsToClose;
  const asksBefore: (string | undefined)[] = [backButtonClicked, escKeyPress, swipeToDismiss];
  // The settings complete the value when they open, which is no change by the user.
  let untouched = TextDrafts.get(key) ? former : undefined;
  const isChanged = () => untouched !== undefined && !isEqual(value$.getValue(), untouched);
  const noteInput = () => {
    untouched ??= value$.getValue();
  };
  element[0].addEventListener('input', noteInput, { capture: true });
  const remove = () => removeDraft($injector, key);
  const stop = value$.onChange((value) =>
    isChanged() ? TextDrafts.set(key, { ...toDraftText(value), former: toDraftText(former) }) : remove(),
  );
  onScopeEnd(scope, stop);

  return {
    /** Call this when the value is saved. */
    end() {
      stop();
      remove();
    },
    /** Handles a cancelled dialog. Resolves to true if the user wants to save it instead. */
    async cancel({ reasonToClose, rejectWithoutQuestion }: CloseRequest): Promise<boolean> {
      if (asksBefore.includes(reasonToClose) && isChanged()) {
        const answer = await $injector.get('TavrinConfirmService').askToSave();
        if (answer !== 'discard') return answer === 'save';
      }
      // somebody else has removed the question or page, or the user may no longer change the form
      if ([listLost, toggleButtonDestroyed].includes(reasonToClose!)) offerLostTexts($injector, name, readTyped(TextDrafts.get(key)));
      if (reasonToClose !== stateChange) remove();
      rejectWithoutQuestion();
      return false;
    },
  };
}
