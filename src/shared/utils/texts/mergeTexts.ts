import { textTypes } from '../../constants/texts';
import type { TextType } from '../../records';
import { decodeEntities } from '../plainText';
import { type ChangedLines, compareLines } from './compareLines';
import { contentOfBlock, type HtmlContainer, joinHtml, openContainer, splitHtml } from './htmlBlocks';
import { linesToHtml } from './htmlToLines';

/** The value of a text field, which may be formatted. */
export interface TextValue {
  text: string;
  textType: TextType;
}

export interface MergedTexts {
  /** The paragraphs that both have changed, as each of them has left them. */
  conflicts: { mine: string; theirs: string }[];
  /** The merged text. For each conflict it has my version, theirs, or both, one below the other. */
  withMine: TextValue;
  withTheirs: TextValue;
  withBoth: TextValue;
}

/** A line of a plain or Markdown text, or a block of an HTML text. Parts with the same key are equal. */
interface Part {
  key: string;
  html?: string;
  isElement?: boolean;
}

const formats = {
  lines: {
    split: (text: string): Part[] => (text ? text.split('\n').map((key) => ({ key })) : []),
    join: (parts: readonly Part[]) => parts.map(({ key }) => key).join('\n'),
  },
  blocks: {
    split: (text: string): Part[] => splitHtml(text).map((block) => ({ key: contentOfBlock(block), ...block })),
    join: (parts: readonly Part[]) => joinHtml(parts.map(({ html = '', isElement = false }) => ({ html, isElement }))),
  },
};
const formatOf = (textType: TextType) => (textType === textTypes.HTML ? formats.blocks : formats.lines);

/** Divides changes of as many lines as before into changes of single lines, because each line is a paragraph. */
const divide = (changes: readonly ChangedLines[]): ChangedLines[] =>
  changes.flatMap((change) => {
    const { from, to, start, end } = change;
    if (to - from !== end - start) return change;
    return Array.from({ length: to - from }, (_, at) => ({ from: from + at, to: from + at + 1, start: start + at, end: start + at + 1 }));
  });

/** Returns the lines that a version has instead of the former lines `from` to `to`. `changes` are its changes of these lines. */
function versionOf(parts: readonly Part[], changes: readonly ChangedLines[], from: number, to: number, shift: number): readonly Part[] {
  const last = changes.at(-1);
  return parts.slice(from + shift, last ? last.end + to - last.to : to + shift);
}

const textOf = (parts: readonly Part[]) => parts.map(({ key }) => key).join('\n');

/** A text that was saved while it was being written is continued in the later version. */
const continues = (later: string, earlier: string, former: string) =>
  earlier !== '' && later.startsWith(earlier) && earlier.startsWith(former);

/** How deep lists, tables and other blocks are merged by their own parts. Deeper blocks count as one paragraph. */
const DEEPEST_LEVEL = 8;

interface MergedParts {
  conflicts: { mine: readonly Part[]; theirs: readonly Part[] }[];
  withMine: Part[];
  withTheirs: Part[];
  withBoth: Part[];
}
const versions = ['withMine', 'withTheirs', 'withBoth'] as const;

const toContainer = (part: Part) => openContainer({ html: part.html ?? '', isElement: part.isElement ?? false });

/** The cells of a row keep their columns, so they are merged by their place. Returns null if the rows have different columns. */
function mergeCells(former: readonly Part[], mine: readonly Part[], theirs: readonly Part[], level: number): MergedParts | null {
  if (mine.length !== former.length || theirs.length !== former.length) return null;
  const row: MergedParts = { conflicts: [], withMine: [], withTheirs: [], withBoth: [] };
  for (const [column, cell] of former.entries()) {
    const [own, others] = [mine[column], theirs[column]];
    const changed = own.key === cell.key ? others : own;
    const isMerged = own.key === cell.key || others.key === cell.key || own.key === others.key;
    const merged = isMerged ? null : mergeInside([cell], [own], [others], level);
    if (!isMerged && !merged) return null;
    row.conflicts.push(...(merged?.conflicts ?? []));
    for (const version of versions) row[version].push(...(merged?.[version] ?? [changed]));
  }
  return row;
}

/**
 * Merges a list, table or other block by its parts if both have changed it. New paragraphs before and behind it are kept. Returns null
 * for a simple paragraph.
 */
function mergeInside(former: readonly Part[], mine: readonly Part[], theirs: readonly Part[], level: number): MergedParts | null {
  const container = former.length === 1 && level < DEEPEST_LEVEL ? toContainer(former[0]) : null;
  if (!container) return null;
  const inners = [container.inner];
  const places: number[] = [];
  for (const parts of [mine, theirs]) {
    const found = parts.map(toContainer).flatMap((other, at) => (other?.start === container.start ? { at, inner: other.inner } : []));
    if (found.length !== 1) return null;
    places.push(found[0].at);
    inners.push(found[0].inner);
  }

  const contents = inners.map(formats.blocks.split);
  const isCell = container.name === 'td' || container.name === 'th';
  if (!isCell && contents.every((parts) => parts.length < 2 && !parts[0]?.isElement)) return null;
  const [before, own, others] = contents;
  const merged = (container.name === 'tr' ? mergeCells : mergeParts)(before, own, others, level + 1);
  if (!merged) return null;
  const around = (version: Part[]) => [
    ...theirs.slice(0, places[1]),
    ...mine.slice(0, places[0]),
    wrap(container, version),
    ...theirs.slice(places[1] + 1),
    ...mine.slice(places[0] + 1),
  ];
  const { conflicts, withMine, withTheirs, withBoth } = merged;
  return { conflicts, withMine: around(withMine), withTheirs: around(withTheirs), withBoth: around(withBoth) };
}

function wrap({ start, end }: HtmlContainer, parts: readonly Part[]): Part {
  const block = { html: start + formats.blocks.join(parts) + end, isElement: true };
  return { key: contentOfBlock(block), ...block };
}

function mergeParts(former: readonly Part[], mine: readonly Part[], theirs: readonly Part[], level = 0): MergedParts {
  const keys = [former, mine, theirs].map((parts) => parts.map(({ key }) => key));
  const changes = [divide(compareLines(keys[0], keys[1])), divide(compareLines(keys[0], keys[2]))] as const;
  const conflicts: MergedParts['conflicts'] = [];
  const merged = { withMine: [] as Part[], withTheirs: [] as Part[], withBoth: [] as Part[] };
  const add = (own: readonly Part[], others = own, both = own) => {
    for (const part of own) merged.withMine.push(part);
    for (const part of others) merged.withTheirs.push(part);
    for (const part of both) merged.withBoth.push(part);
  };

  /** The number of changes that were handled, and the distance of a former line from its place in each version. */
  const [next, shift] = [
    [0, 0],
    [0, 0],
  ];
  let at = 0;
  for (;;) {
    const waiting = [changes[0][next[0]], changes[1][next[1]]];
    const first = [0, 1]
      .filter((side) => waiting[side])
      // what was inserted before a line precedes a change of that line; at the same place, theirs precedes mine
      .sort((a, b) => waiting[a].from - waiting[b].from || waiting[a].to - waiting[b].to || b - a)[0];
    if (first === undefined) break;
    let { from, to } = waiting[first];
    add(mine.slice(at + shift[0], from + shift[0]));

    const group: [ChangedLines[], ChangedLines[]] = [[], []];
    const take = (side: number) => {
      const change = changes[side][next[side]++];
      group[side].push(change);
      to = Math.max(to, change.to);
    };
    take(first);
    const overlaps = (change?: ChangedLines) => change !== undefined && change.from < to && from < change.to;
    const isSamePlace = (change?: ChangedLines) => from === to && change?.from === from && change.to === to;
    // both have inserted something at the same place
    const hasBothInserted = isSamePlace(changes[1 - first][next[1 - first]]);
    if (hasBothInserted) take(1 - first);
    for (let side = 0; side < 2; side++) {
      if (!overlaps(changes[side][next[side]])) continue;
      take(side);
      side = -1;
    }

    const [own, others] = [mine, theirs].map((parts, side) => versionOf(parts, group[side], from, to, shift[side]));
    for (const side of [0, 1]) {
      const last = group[side].at(-1);
      if (last) shift[side] = last.end - last.to;
    }
    at = to;
    const [ownText, othersText, formerText] = [own, others, former.slice(from, to)].map(textOf);
    if (group[1].length === 0 || ownText === othersText || continues(ownText, othersText, formerText)) add(own);
    else if (group[0].length === 0) add(others);
    else if (hasBothInserted) add([...others, ...own]);
    else {
      const inside = mergeInside(former.slice(from, to), own, others, level);
      conflicts.push(...(inside?.conflicts ?? [{ mine: own, theirs: others }]));
      if (inside) add(inside.withMine, inside.withTheirs, inside.withBoth);
      else add(own, others, [...others, ...own]);
    }
  }
  add(mine.slice(at + shift[0]));
  return { conflicts, ...merged };
}

/** Converts a text roughly, so that it can stand in a text of another type. */
function convert({ text, textType }: TextValue, to: TextType): string {
  if (textType !== textTypes.HTML && to !== textTypes.HTML) return text;
  if (textType === to) return text;
  if (to === textTypes.HTML) return linesToHtml(text);
  const lines = splitHtml(text).map(({ html }) => decodeEntities(html.replace(/<br>/gi, '\n').replace(/<[^<>]*>/g, '')));
  return lines.join('\n');
}

/**
 * Merges two independent changes of a text, by lines or by the blocks of formatted texts. Items of lists and cells of tables are blocks
 * of their own. What both have written in different paragraphs is kept. New paragraphs at the same place are kept as well, theirs first.
 */
export function mergeTexts(former: TextValue, mine: TextValue, theirs: TextValue): MergedTexts {
  const isSame = (a: TextValue, b: TextValue) => a.text === b.text && a.textType === b.textType;
  const all = (text: TextValue): MergedTexts => ({ conflicts: [], withMine: text, withTheirs: text, withBoth: text });
  if (isSame(former, theirs) || isSame(mine, theirs)) return all(mine);
  if (isSame(former, mine)) return all(theirs);

  const { textType } = mine;
  if (textType !== theirs.textType || textType !== former.textType) {
    const both = [convert(theirs, textType), mine.text].filter(Boolean).join('\n');
    return {
      conflicts: [{ mine: mine.text, theirs: theirs.text }],
      withMine: mine,
      withTheirs: theirs,
      withBoth: { text: both, textType },
    };
  }
  const { split, join } = formatOf(textType);
  const { conflicts, ...merged } = mergeParts(split(former.text), split(mine.text), split(theirs.text));
  const toText = (parts: readonly Part[]): TextValue => ({ text: join(parts), textType });
  return {
    conflicts: conflicts.map((conflict) => ({ mine: join(conflict.mine), theirs: join(conflict.theirs) })),
    withMine: toText(merged.withMine),
    withTheirs: toText(merged.withTheirs),
    withBoth: toText(merged.withBoth),
  };
}
