import { difference } from 'lodash-es';
import { textTypes } from '../../shared/constants/texts';
import { textsIn } from '../../shared/utils/texts/textsIn';
import type { TextDraft } from '../../ui/contracts';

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

/** Returns what the user has typed, without formatting. */
export const readTyped = (draft: TextDraft | null): string =>
  draft ? difference(readTexts(draft), draft.former ? readTexts(draft.former) : []).join('\n') : '';
