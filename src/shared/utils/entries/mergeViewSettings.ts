import { isPlainObject, mapValues, pick, pickBy } from 'lodash-es';
import { textTypes } from '../../constants/texts';
import type { TextType } from '../../records';
import { type MergedTexts, mergeTexts } from '../texts/mergeTexts';
import { mergeSettings } from './mergeChanges';

type Values = Readonly<Record<string, unknown>>;

/** A part of a view that may have a text of several lines. Those without a type are Markdown. */
interface Part {
  text?: string | null;
  textType?: TextType;
}

/** The start page of a wiki, and what users write for a form beside its pages. */
const partsOfView = ['mainTextData', 'successPage', 'confirmationEmailTemplate'];

const isPart = (value: unknown): value is Part => isPlainObject(value);

/** Merges the text of a part by its paragraphs, if both have changed it. */
export function mergePartTexts(former: Part, mine: Part, theirs: Part): MergedTexts | null {
  const texts = [former, mine, theirs].map(({ text, textType = theirs.textType ?? textTypes.MARKDOWN }) => ({
    text: text ?? '',
    textType,
  }));
  const [before, own, others] = texts;
  return new Set(texts.map(({ text }) => text)).size < 3 ? null : mergeTexts(before, own, others);
}

/** Replaces the parts, and the pages and questions of a form, which are found by their keys. */
function mapParts<Settings extends Values>(settings: Settings, change: (part: unknown, key: string) => unknown): Settings {
  const changeItems = (items: unknown, changeItem: (item: Values) => unknown) =>
    Array.isArray(items) ? items.map((item) => (isPart(item) ? changeItem(item as Values) : item)) : items;
  const changeItem = (item: Values) => change(item, String(item.key)) as Values;
  return {
    ...settings,
    ...mapValues(pickBy(pick(settings, partsOfView), isPart), change),
    ...('pages' in settings && {
      pages: changeItems(settings.pages, (page) => ({ ...changeItem(page), controls: changeItems(page.controls, changeItem) })),
    }),
  };
}

function findParts(settings: unknown): Map<string, Part> {
  const parts = new Map<string, Part>();
  mapParts(isPart(settings) ? (settings as Values) : {}, (part, key) => {
    parts.set(key, part as Part);
    return part;
  });
  return parts;
}

/**
 * Merges the changes of two users to a view. If both have changed the same paragraph of a text, it has both versions, one below the other,
 * unless `version` is another one.
 */
export function mergeViewSettings<Settings extends object>(
  former: unknown,
  mine: Settings,
  theirs: Settings,
  version: 'withBoth' | 'withMine' = 'withBoth',
): { settings: Settings; hasTextsOfBoth: boolean } {
  const merged = mergeSettings(former, mine, theirs);
  if (!isPart(former)) return { settings: merged, hasTextsOfBoth: false };
  const [before, own, others] = [former, mine, theirs].map(findParts);
  let hasTextsOfBoth = false;
  const settings = mapParts(merged as Values, (part, key) => {
    const [ownPart, othersPart] = [own.get(key), others.get(key)];
    // a question without a former version is the same as mine: see `reduceSettings`
    const texts = ownPart && othersPart && mergePartTexts(before.get(key) ?? ownPart, ownPart, othersPart);
    if (!texts) return part;
    hasTextsOfBoth ||= texts.conflicts.some((conflict) => conflict.mine && conflict.theirs);
    const { text, textType } = texts[version];
    return { ...(part as Part), text, ...('textType' in (part as Part) && { textType }) };
  });
  return { settings: settings as Settings, hasTextsOfBoth };
}
