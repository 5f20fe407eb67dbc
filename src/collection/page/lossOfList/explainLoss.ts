import { hasAllLines, offerToCopy } from '../../../binding/offerLostText';
import type { Injector } from '../../../framework/injectables';
import type { List } from '../../../shared/records';
import type { QueuedAction } from '../../../shell/contracts';
import { readTyped } from '../readTyped';
import { closeDialogs } from './closeDialogs';
import { isGivenBack } from './givenBack';
import { findPlaceOfDraft } from './placeOfDraft';

const findDrafts = ($injector: Injector, { id }: List): string[] =>
  $injector
    .get('TextDrafts')
    .getKeys()
    .filter((key) => findPlaceOfDraft(key)?.listId === id);

/** An edit is sent when its field disappears, or when the user closes a dialog that is still open. */
const REFUSAL_MS = 10 * 60_000;

/** Discards refused edits whose texts are offered here, so that the user sees only one message. */
function dropRefusedEdits($injector: Injector, listId: number, texts: readonly string[]) {
  const TavrinStore = $injector.get('TavrinStore');
  const dropped = new Set<string>();

  function drop(queue: readonly QueuedAction[]) {
    for (const { action, error, formerValues, identifiers, payload, uuid } of queue) {
      const isOfList = action === 'UPDATE_LIST_ENTRY' && (identifiers as { listId?: number }).listId === listId;
      if (!error || !isOfList || dropped.has(uuid) || !isGivenBack(payload as object, texts, formerValues)) continue;
      dropped.add(uuid);
      void $injector.get('discardAction')(uuid).catch(console.warn);
    }
  }
  drop(TavrinStore.getQueue());
  setTimeout(TavrinStore.onQueueChange(drop), REFUSAL_MS);
}

/**
 * Closes the dialogs about a list that was lost, tells the user which one it was, and offers to copy text that may not have been saved.
 * `focused` is the text of the field that the user was in.
 */
export async function explainLoss($injector: Injector, list: List, focused: string) {
  const typed = [focused, ...(await closeDialogs($injector, list.id))];
  const { instant } = $injector.get('$translate');
  const ToastService = $injector.get('ToastService');
  const name = $injector.get('SharedAppLogic').getListName(list);
  // an open dialog may have offered the typed name or description already, and restored the stored one
  const unsaved = typed.filter((text) => text !== list.name && text !== list.description);
  const TextDrafts = $injector.get('TextDrafts');
  // the focused field has been read already, and others offer their texts themselves
  const unsent = findDrafts($injector, list).flatMap((key) => (key.startsWith('tavrin-') && TextDrafts.get(key)?.text.trim()) || []);
  let texts = [...new Set([...unsaved, ...unsent])].filter(Boolean);
  if (texts.length > 0) dropRefusedEdits($injector, list.id, texts);
  // An open dialog may have offered the same text already, because the right to save it has ended as well. It knows all its fields.
  for (const toast of ToastService.toasts$.getValue()) {
    const { message = '' } = toast;
    const others = texts.filter((offered) => !hasAllLines(message, offered));
    if (others.length === texts.length) continue;
    texts = [message, ...others];
    toast.dismiss();
  }
  const text = texts.join('\n\n');
  ToastService.create({
    type: ToastService.WARNING,
    title: instant('LIST_PAGE.LOST', { name }),
    showOkayButton: true,
    ...(text && offerToCopy($injector, text)),
    onClose() {
      for (const key of findDrafts($injector, list)) if (hasAllLines(text, readTyped(TextDrafts.get(key)))) TextDrafts.remove(key);
    },
  });
}
