import { onScopeEnd } from '../../binding/screen';
import { offerLostTexts } from '../../binding/texts/lostTexts';
import { isTextField } from '../../binding/utils/focus';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { reasonsToCloseDialog } from '../../shared/constants/dialogs';
import { textTypes } from '../../shared/constants/texts';
import type { ListEntry, View } from '../../shared/records';
import type { TextValue } from '../../shared/utils/texts/mergeTexts';
import { isTextOf, type TextKey } from '../../shared/utils/texts/textPlace';
import type { TextEditing } from '../contracts';

/** Time in milliseconds after which an editor has loaded and has the focus. */
const timeToOpen = 2000;

interface State {
  /** The stored text that the user's text is based on. */
  former: TextValue;
  current: TextValue;
}

const toTextValue = (text: TextValue | string): TextValue => (typeof text === 'string' ? { text, textType: textTypes.PLAIN } : text);
const isSame = (a: TextValue, b: TextValue) => a.text === b.text && a.textType === b.textType;

/** Loaded with the first editor, because few visits to a list need it. */
let merging: typeof import('../../shared/utils/texts/mergeTexts') | undefined;
const loadMerging = async () => (merging ??= await import('../../shared/utils/texts/mergeTexts'));

/**
 * Adds the changes of others, unless they are in the same paragraph as the user's own. Then the user chooses at the end. Until merging
 * has loaded, a text that both have changed stays as it is.
 */
function takeChanges({ former, current }: State, stored: TextValue): State {
  if (isSame(former, stored)) return { former, current };
  if (isSame(former, current) || isSame(current, stored)) return { former: stored, current: stored };
  if (!merging) return { former, current };
  const { conflicts, withMine } = merging.mergeTexts(former, current, stored);
  return conflicts.length === 0 ? { former: stored, current: withMine } : { former, current };
}

module('tavrin.ui').factory(
  'TextEditing',
  inject(['$injector', 'ShortcutService', 'TextDrafts'], ($injector, ShortcutService, TextDrafts): TextEditing => {
    function hasDraft(key: TextKey, given: TextValue | string, isOneLine = false): boolean {
      const { former, current } = open(key, toTextValue(given), isOneLine);
      return !isSame(former, current);
    }

    let resumedUntil = 0;

    /** Calls back if the next key undoes the last action. */
    function onUndo(callback: () => void) {
      const ended = new AbortController();
      const options = { capture: true, signal: ended.signal };
      addEventListener('pointerdown', () => ended.abort(), options);
      addEventListener(
        'keydown',
        (event) => {
          if (['Alt', 'Control', 'Meta', 'Shift'].includes(event.key)) return;
          ended.abort();
          if (!ShortcutService.isUndo(event)) return;
          event.preventDefault();
          event.stopImmediatePropagation();
          callback();
        },
        options,
      );
    }

    function offerText(name: string, { text, textType }: TextValue, record?: string) {
      const { convertRichText } = $injector.get('TextfieldControlService');
      const plain = textType === textTypes.HTML ? convertRichText(text, textType, textTypes.PLAIN) : text;
      offerLostTexts($injector, name, plain, record);
    }
    /** Somebody else has changed the value since the user has typed the draft, maybe days ago. */
    function offerDraft(key: TextKey, stored: TextValue, text: TextValue) {
      offerText(stored.text, text);
      TextDrafts.remove(key);
    }

    /** Resolves to true if the user's own version is to be kept. Rejects if the user continues writing. */
    async function chooseVersion(own: TextValue, present: TextValue): Promise<boolean> {
      const makeDialog = $injector.get('tavrinLazyLoad').makeDialog('tavrin.dialogs', 'ChangedTextDialog');
      const ask = async () => (await makeDialog({ own, present })).open({ mode: 'modal' });
      try {
        return await ask();
      } catch (reason) {
        // a click beside the details of an entry ends the edit, and closes the details with all dialogs
        if (reason !== reasonsToCloseDialog.stateChange) throw reason;
        return ask();
      }
    }

    /** Returns the stored text, or the user's draft of it. */
    function open(key: TextKey, stored: TextValue, isOneLine = false): State {
      const draft = TextDrafts.get(key);
      if (!draft) return { former: stored, current: stored };
      const { former = stored, text, textType = former.textType, isSent } = draft;
      const state = { former, current: { text, textType } };
      const isChanged = !isSame(former, stored);
      // it has been saved, and others may have changed it since
      if ((isSent && isChanged) || isSame(state.current, stored)) TextDrafts.remove(key);
      else if (!isOneLine) return takeChanges(state, stored);
      else if (!isChanged) return state;
      // a formatted title is only continued in the editor for formatted texts
      else if (former.textType === stored.textType) offerDraft(key, stored, state.current);
      return { former: stored, current: stored };
    }

    return {
      hasDraft,
      offerLostText: offerText,
      onUndo,
      resume(key, stored, openEditor, isOneLine) {
        if (!hasDraft(key, stored, isOneLine)) return;
        // the place may still have to be linked
        setTimeout(() => {
          // opening a second editor would end the first one
          if (Date.now() < resumedUntil || (document.activeElement && isTextField(document.activeElement))) return;
          resumedUntil = Date.now() + timeToOpen;
          openEditor();
        });
      },
      start(scope, { key, stored$, isOneLine = false, save, show, reopen }) {
        const getStored = () => toTextValue(stored$.getValue());
        let { former, current } = open(key, getStored(), isOneLine);
        const isChanged = () => !isSame(current, former);
        const isResumed = isChanged();
        /**
         * The edit is `ending` while the text is being saved, or the user is asked about it. Then it has `ended`, or is `open` again. While
         * it is `saving`, the user goes on writing.
         */
        let phase: 'open' | 'saving' | 'ending' | 'ended' = 'open';
        /** Resolves to whether the edit has ended. */
        let ending = Promise.resolve(true);
        let isComposing = false;
        const listeners = new AbortController();
        const { signal } = listeners;

        function keepDraft(isSent = false) {
          if (isChanged()) TextDrafts.set(key, { ...current, former, ...(isSent && { isSent }) });
          else TextDrafts.remove(key);
        }

        /** Shows the changes of others. */
        function follow() {
          if (phase !== 'open' || isComposing || (isOneLine && isChanged())) return;
          const state = takeChanges({ former, current }, getStored());
          if (!isSame(state.current, current) && show(state.current) === false) return;
          ({ former, current } = state);
          keepDraft();
        }

        /** All ways to end the edit lead to this one. */
        function discard() {
          phase = 'ended';
          ending = Promise.resolve(true);
          current = former;
          listeners.abort();
          TextDrafts.remove(key);
        }

        /** Tries to end the edit. Meanwhile, nothing else saves the text, not even another entry that is opened. */
        function endBy(attempt: () => Promise<boolean>): Promise<boolean> {
          if (phase === 'open' && !isChanged()) discard();
          // the text is already being saved, and so is what was typed since
          if (phase === 'saving') phase = 'ending';
          return phase === 'open' ? run('ending', attempt) : ending;
        }

        function run(nextPhase: 'saving' | 'ending', attempt: () => Promise<boolean>): Promise<boolean> {
          // The stored text may change before there is a promise. It has the user's own text, which is not merged with itself.
          phase = nextPhase;
          ending = attempt().finally(() => {
            if (phase !== 'ended') phase = 'open';
            follow();
          });
          return ending;
        }

        /** Adds the changes of others to a text that is about to be saved. Rejects if the user continues writing instead of choosing a version. */
        async function mergeWith(stored: TextValue, typed: TextValue): Promise<TextValue> {
          const { mergeTexts } = await loadMerging();
          const { conflicts, withMine, withTheirs } = mergeTexts(former, typed, stored);
          return conflicts.length === 0 || (await chooseVersion(withMine, withTheirs)) ? withMine : withTheirs;
        }

        async function saveText(): Promise<boolean> {
          let stored = getStored();
          // the newer value may have arrived after the editor has opened
          if (isOneLine && isResumed && !isSame(former, stored) && !isSame(current, stored)) {
            offerDraft(key, stored, current);
            former = stored;
            current = stored;
          }
          try {
            while (isChanged()) {
              const typed = current;
              const text = isOneLine || isSame(former, stored) ? typed : await mergeWith(stored, typed);
              // if the page ends now, the data SDK still saves the text
              keepDraft(true);
              if (!isSame(text, stored)) await save(text, stored);
              // the user may have gone on typing, or a picture may have arrived, while the text was being saved
              ({ former, current } = takeChanges({ former: typed, current }, text));
              stored = text;
            }
          } catch {
            // The store reports a failure, or the user has decided to continue. The text stays in the editor.
            keepDraft();
            return false;
          }
          if (phase === 'saving') phase = 'open';
          else discard();
          return true;
        }

        /** Escape in a text of several lines. */
        async function askToSave(): Promise<boolean> {
          const answer = await $injector.get('TavrinConfirmService').askToSave();
          if (answer === 'save') return saveText();
          if (answer === 'discard') discard();
          return answer === 'discard';
        }

        /** Escape in a value of one line. The next key can undo it. */
        async function restore(): Promise<boolean> {
          const draft = { ...current, former: getStored() };
          discard();
          if (reopen) {
            onUndo(() => {
              TextDrafts.set(key, draft);
              reopen();
            });
          }
          return true;
        }

        /** There is no entry or view left to save the text in, also if it is edited in a window of its own. */
        function endWithoutPlace({ uuid }: Pick<ListEntry, 'uuid'>, name = '') {
          if (isChanged()) offerText(name, current, uuid);
          discard();
        }
        scope.$on('tavrin-entry-details-entry-deleted', (_event, entry: ListEntry) => endWithoutPlace(entry, entry.displayString));
        scope.$on('tavrin-view-deleted', (_event, view: View) => isTextOf(key, view.uuid) && endWithoutPlace(view, view.name));

        addEventListener('compositionstart', () => (isComposing = true), { signal });
        addEventListener(
          'compositionend',
          () => {
            isComposing = false;
            // the editor handles the composed text first
            setTimeout(follow);
          },
          { signal },
        );
        // visitors have no drafts, and neither has a user whose storage is full
        addEventListener('beforeunload', (event) => isChanged() && !TextDrafts.get(key) && event.preventDefault(), { signal });
        signal.addEventListener('abort', stored$.onChange(follow));
        // the owner may still save the text
        onScopeEnd(scope, () => listeners.abort());
        // a failure is reported when the text is saved
        if (!isOneLine && !merging) loadMerging().then(follow, console.info);

        return {
          getText: () => current,
          getFormer: () => former,
          setText(change) {
            if (phase === 'ended') return;
            current = { ...current, ...change };
            keepDraft();
          },
          isChanged,
          hasConflict: () => !isOneLine && Boolean(merging?.mergeTexts(former, current, getStored()).conflicts.length),
          saveSoFar() {
            if (phase === 'open' && isChanged() && isSame(former, getStored())) void run('saving', saveText);
          },
          end: () => endBy(saveText),
          escape: () => endBy(isOneLine ? restore : askToSave),
          discard,
        };
      },
    };
  }),
);
