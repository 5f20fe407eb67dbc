import { difference } from 'lodash-es';
import type { Injector } from '../../framework/injectables';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { textTypes } from '../../shared/constants/texts';
import type { TextKey } from '../../shared/utils/texts/textPlace';
import { textsIn } from '../../shared/utils/texts/textsIn';
import type { CloseRequest } from '../../ui/contracts';
import type { ReadOnlyObservableValue } from '../contracts';
import { onScopeEnd } from '../screen';
import { offerLostTexts } from './lostTexts';

/** Drafts are texts, so values such as a question of a form or an automation are kept as JSON. */
export const toDraftText = (value: object) => ({ text: JSON.stringify(value), textType: textTypes.PLAIN });

/** Returns what the user has edited in an earlier dialog and not saved, and the version that it is based on. */
export function readValueDraft<Value extends object>($injector: Injector, key: TextKey, stored: Value): Record<'former' | 'value', Value> {
  const draft = $injector.get('TextDrafts').get(key);
  return draft?.former ? { former: JSON.parse(draft.former.text), value: JSON.parse(draft.text) } : { former: stored, value: stored };
}

export interface ValueDraftOptions<Value> {
  $injector: Injector;
  scope: angular.IScope;
  key: TextKey;
  value$: ReadOnlyObservableValue<Value>;
  /** The stored value, which others may change meanwhile. */
  getFormer(): Value;
  /** What the user calls the edited record. */
  getName(): string;
  /** Whether the user has changed the value. */
  isChanged(): boolean;
  /** By default the value. */
  readLatest?(): Value;
}

const { backButtonClicked, clickOutside, escKeyPress, stateChange, swipeToDismiss } = reasonsToCloseDialog;
const accidentalReasons: unknown[] = [backButtonClicked, clickOutside, escKeyPress, swipeToDismiss];

/** Asks whether to save before Escape, Back, a swipe or a click outside closes a dialog with changes, since these happen by accident. */
export const askBeforeClosing = async ($injector: Injector, { reasonToClose }: CloseRequest, isChanged: boolean) =>
  accidentalReasons.includes(reasonToClose) && isChanged ? $injector.get('TavrinConfirmService').askToSave() : 'discard';

/** Keeps a draft of what the user edits in a dialog, until the dialog closes. The draft stays if the page or the session ends. */
export function keepValueDraft<Value extends object>({
  $injector,
  scope,
  key,
  value$,
  getFormer,
  getName,
  isChanged,
  readLatest = value$.getValue,
}: ValueDraftOptions<Value>) {
  const TextDrafts = $injector.get('TextDrafts');
  const remove = () => $injector.get('AuthenticationService').isAuthenticated() && TextDrafts.remove(key);
  const stop = value$.onChange((value) => {
    if (isChanged()) TextDrafts.set(key, { ...toDraftText(value), former: toDraftText(getFormer()) });
    else remove();
  });
  onScopeEnd(scope, stop);

  /** Call this when the value is saved. */
  function end() {
    stop();
    remove();
  }
  /** Closes the dialog. If the record or the right to change it is lost, the user can copy the texts. */
  function discard({ isLost, reasonToClose, rejectWithoutQuestion }: CloseRequest) {
    if (isLost && isChanged()) offerLostTexts($injector, getName(), difference(textsIn(readLatest()), textsIn(getFormer())));
    if (reasonToClose !== stateChange) end();
    rejectWithoutQuestion();
  }

  return {
    end,
    /** Handles a cancelled dialog. Resolves to true if the user wants to save the changes instead. */
    async cancel(request: CloseRequest): Promise<boolean> {
      const answer = await askBeforeClosing($injector, request, isChanged());
      if (answer === 'discard') discard(request);
      return answer === 'save';
    },
  };
}
