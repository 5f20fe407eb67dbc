/*
 * Splits a text into pieces and measures how deeply each is indented, from which wrappers for
 * nested entries are made. `split` chooses the method by strategy and returns pieces with their
 * leading spaces, because `getIndentation` needs them; only afterwards is the text trimmed. Pieces
 * that contain nothing but white space are dropped.
 */
import { v4 as createUuid } from 'uuid';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { MultilineTextService } from './contracts';

/** Matches "* ", "+ " or "- " at the start of a line. The spaces before it are the indentation. */
const listIndicator = /^\s*[*+-](?=\s|$)/;
const splittingStrategies = { newline: 'newline', doubleNewline: 'doubleNewline', listIndicator: 'listIndicator', auto: 'auto' } as const;

interface Piece {
  text: string;
  indentation: number;
}

/**
 * Leading tabs take precedence, one level each. Without tabs, four spaces make a level, rounded
 * down: 3 spaces give 0, 8 give 2.
 */
function getIndentation(line: string): number {
  const tabs = /^\t*/.exec(line)![0].length;
  return tabs || Math.floor(/^ */.exec(line)![0].length / 4);
}

/** Removes spaces at the end of lines, and empty lines. Spaces at the start of the next line are kept. */
const splitLines = (text: string) => text.split(/(?<![^\S\r\n])(?:[^\S\r\n]*\r?\n)+/);

function splitListItems(text: string): string[] {
  const items: string[] = [];
  for (const line of splitLines(text)) {
    const isItem = listIndicator.test(line);
    // Removes the indicator but keeps the spaces before it, so that `    + two` still has
    // indentation 1.
    const content = isItem ? line.replace(/^(\s*)[*+-]\s*/, '$1') : line;
    // A line without an indicator continues the item before it. Only at the start of the text does
    // it become an item of its own.
    if (isItem || items.length === 0) items.push(content);
    else items[items.length - 1] += `\n${content}`;
  }
  return items;
}

function split(text: string, strategy: string): string[] {
  switch (strategy) {
    case splittingStrategies.newline:
      return splitLines(text);
    case splittingStrategies.doubleNewline:
      return text.split(/(?<![^\S\r\n])(?:[^\S\r\n]*\r?\n){2,}/);
    case splittingStrategies.listIndicator:
      return splitListItems(text);
    case splittingStrategies.auto:
      // Only the start of the text decides. Since `\s*` also matches line breaks, `\n* one` counts
      // as a list.
      return split(text, listIndicator.test(text) ? splittingStrategies.listIndicator : splittingStrategies.doubleNewline);
    default:
      throw new Error(`splitTextIntoBlocks: Unknown strategy (${strategy})`);
  }
}

const isMultiline = (text: string) => /\r|\n/.test(text);

/** Splits multi-line text into pieces, from which entries or checklist items are created. */
module('kelbro.ui.controls').factory(
  'MultilineTextService',
  inject([], (): MultilineTextService => {
    const getTextAndIndentationPerLine: MultilineTextService['getTextAndIndentationPerLine'] = ({ text, splittingStrategy }): Piece[] =>
      split(text, typeof splittingStrategy === 'string' ? splittingStrategy : splittingStrategies.auto)
        .filter((piece) => piece.trim() !== '')
        .map((piece) => ({ text: piece.trim(), indentation: getIndentation(piece) }));

    return {
      splittingStrategies,
      isMultiline,
      // Unlike the splitting, this also accepts a lone `\r` as a line break.
      isMultilineWithListIndicators: (text) => isMultiline(text) && listIndicator.test(text.split(/\r\n|\r|\n/)[0]),
      startsWithListIndicator: (line) => listIndicator.test(line),
      getTextAndIndentationPerLine,

      convertTextToSubentryWrappers: ({ text, splittingStrategy, baseDepth, listId, primaryKey, connectedKey }) =>
        getTextAndIndentationPerLine({ text, splittingStrategy }).map((piece) => ({
          targetDepth: (Number.isFinite(baseDepth) ? baseDepth! : 0) + piece.indentation,
          entry: { listId, uuid: createUuid(), [primaryKey]: piece.text, [connectedKey]: true },
        })),
    };
  }),
);
