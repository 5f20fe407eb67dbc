import { pick } from 'lodash-es';
import { textTypes } from '../../src/shared/constants/texts';
import type { TextsOfBoth } from '../../src/shared/records';
import { mergeTexts, type TextValue } from '../../src/shared/utils/texts/mergeTexts';

interface Described {
  id: number;
  description?: string | null;
}

const plain = (text: string | null = ''): TextValue => ({ text: text ?? '', textType: textTypes.PLAIN });

/**
 * Changes a list or workspace. If the sender includes the former description, the lines that others have changed since are kept, as in
 * texts of entries.
 */
export function changeDescribed<Stored extends Described, Given extends Partial<Described>>(
  stored: Stored,
  given: Given,
  { description: former }: Readonly<Record<string, unknown>>,
  change: (values: Given) => Stored,
): Stored & { textsOfBoth?: TextsOfBoth } {
  if (given.description === undefined || typeof former !== 'string') return change(given);
  const { conflicts, withBoth } = mergeTexts(plain(former), plain(given.description), plain(stored.description));
  const changed = change({ ...given, description: withBoth.text });
  if (!conflicts.some(({ mine, theirs }) => mine && theirs)) return changed;
  return { ...changed, textsOfBoth: { [stored.id]: { before: pick(stored, 'description'), saved: pick(changed, 'description') } } };
}
