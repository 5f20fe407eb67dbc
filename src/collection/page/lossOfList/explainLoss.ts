import { offerToCopy } from '../../../binding/offerLostText';
import type { Injector } from '../../../framework/injectables';
import type { List } from '../../../shared/records';
import type { QueuedAction } from '../../../shell/contracts';
import { readTyped } from '../readTyped';
import { hasAllLines, isGivenBack } from './givenBack';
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

/** Tells the user which list was lost, and offers to copy text that may not have been saved. */
export function explainLoss($injector: Injector, list: List, typed: string) {
  const { instant } = $injector.get('$translate');
  const ToastService = $injector.get('ToastService');
  const name = $injector.get('SharedAppLogic').getListName(list);
  // an open dialog may have offered the typed name or description already, and restored the stored one
  const isStored = typed === list.name || typed === list.description;
  const TextDrafts = $injector.get('TextDrafts');
  // the focused field has been read already, and others offer their texts themselves
  const unsent = findDrafts($injector, list).flatMap((key) => (key.startsWith('tavrin-') && TextDrafts.get(key)?.text.trim()) || []);
  const texts = [...new Set([isStored ? '' : typed, ...unsent])].filter(Boolean);
  if (texts.length > 0) dropRefusedEdits($injector, list.id, texts);
  // An open dialog may have offered the same text already, because the right to save it has ended as well. It knows all its fields.
  for (const toast of ToastService.toasts$.getValue()) {
    const at = texts.findIndex((offered) => hasAllLines(toast.message ?? '', offered));
    if (at < 0) continue;
    texts[at] = toast.message!;
    toast.dismiss();
  }
  const text = texts.join('\n\n');
  return ToastService.create({
    type: ToastService.WARNING,
    title: instant('LIST_PAGE.LOST', { name }),
    showOkayButton: true,
    ...(text && offerToCopy($injector, text)),
    onClose() {
      for (const key of findDrafts($injector, list)) if (hasAllLines(text, readTyped(TextDrafts.get(key)))) TextDrafts.remove(key);
    },
  });
}
