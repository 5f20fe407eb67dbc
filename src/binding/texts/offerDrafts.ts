import { difference } from 'lodash-es';
import type { Injector } from '../../framework/injectables';
import { textTypes } from '../../shared/constants/texts';
import type { TextPlace } from '../../shared/utils/texts/textPlace';
import { textsIn } from '../../shared/utils/texts/textsIn';
import type { TextDraft } from '../../ui/contracts';
import { offerLostTexts } from './lostTexts';

/** The dialogs of a form keep their values as JSON, with texts that the user has not changed. */
function readTexts({ text, textType = textTypes.PLAIN }: Pick<TextDraft, 'text' | 'textType'>): string[] {
  try {
    const value = JSON.parse(text);
    if (value && typeof value === 'object') return textsIn(value);
  } catch {
    // a text
  }
  return textsIn({ text, textType });
}

/** Returns what the user has typed, without formatting. If a text was being saved, the data SDK has it. */
export const readTyped = (draft: TextDraft | null): string =>
  draft && !draft.isSent ? difference(readTexts(draft), draft.former ? readTexts(draft.former) : []).join('\n') : '';

/** Lets the user copy the drafts whose place is gone. `name` is what the user calls the record that they belong to. */
export function offerDrafts($injector: Injector, isGone: (place: TextPlace) => boolean, name: string, record?: string) {
  const { get, getKeys, remove } = $injector.get('TextDrafts');
  const lost = getKeys().filter((key) => typeof key !== 'string' && isGone(key));
  offerLostTexts(
    $injector,
    name,
    lost.map((key) => readTyped(get(key))),
    record,
  );
  for (const key of lost) remove(key);
}
