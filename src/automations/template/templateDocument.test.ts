/*
 * Checks that a template survives the way into an editor document and back, apart from the merging
 * of neighbouring texts, and that line breaks and unusable chips are converted as intended.
 */
import { expect, it } from 'vitest';
import { buildConstantExpression, buildTemplateExpression, expressionTypes } from '../../shared/automations/expressions';
import { convertDocumentToTemplateExpression, convertTemplateExpressionToDocument, createExpressionNode } from './templateDocument';

/**
 * Compared by identity in template below, so the cases must use this very object to get a chip
 * instead of a constant.
 */
const chip = { type: expressionTypes.FORMAT_TEXTFIELD_ELEMENT_VALUE };
const template = (pieces: unknown[]) =>
  buildTemplateExpression(pieces.map((piece) => (piece === chip ? chip : buildConstantExpression(piece))));

// The text 'a\n\nb\n' splits into 'a', '', 'b' and '', hence four paragraphs. In the last case the
// null adds no text and the number 7 becomes a character, so the constants merge into 'a7'.
it.each([
  [[], 1, []],
  [['x', chip, 'y\nz'], 2, ['x', chip, 'y\nz']],
  [['a\n\nb\n'], 4, ['a\n\nb\n']],
  [[chip, 'a', '', null, 7], 1, [chip, 'a7']],
])('a template of %j has %i paragraphs and comes back as %j', (given, paragraphs, expected) => {
  const document = convertTemplateExpressionToDocument(template(given));
  expect(document.content).toHaveLength(paragraphs);
  expect(convertDocumentToTemplateExpression(document)).toEqual(template(expected));
});

it('a line break becomes a line feed, and a chip without an expression is left out', () => {
  const content = [{ type: 'text', text: 'a' }, { type: 'hardBreak' }, createExpressionNode(null), createExpressionNode({ type: 'other' })];
  expect(convertDocumentToTemplateExpression({ type: 'doc', content: [{ type: 'paragraph', content }] })).toEqual(template(['a\n']));
});
