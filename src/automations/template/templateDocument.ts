/** Converts between template expressions and the editor's document. Lines become paragraphs, and other expressions become chips. */
import {
  buildConstantExpression,
  buildTemplateExpression,
  getTemplateValues,
  isConstantExpession,
  isTemplateExpression,
  isValidExpression,
} from '../../shared/automations/expressions';
import type { AutomationExpression } from '../../shared/records';

/**
 * Also the node name in the editor's schema and the data-type of its HTML, so the three cannot
 * drift apart.
 */
export const placeholderNodeType = 'template-placeholder';

export interface DocumentNode {
  type: string;
  text?: string;
  attrs?: { model: unknown };
  content?: DocumentNode[];
}

export const createExpressionNode = (model: unknown): DocumentNode => ({ type: placeholderNodeType, attrs: { model } });

export function convertTemplateExpressionToDocument(expression: unknown): DocumentNode {
  // Anything but a template gives a document without paragraphs, for which createEditor starts
  // with an empty one of its own.
  if (!isTemplateExpression(expression)) return { type: 'doc', content: [] };
  let line: DocumentNode[] = [];
  const lines = [line];
  for (const value of getTemplateValues(expression)) {
    if (!isConstantExpession(value)) {
      line.push(createExpressionNode(value));
      continue;
    }
    for (const [index, text] of String(value.value ?? '')
      .split('\n')
      .entries()) {
      // Both adds the new line and makes it the current one, so later values continue there. For
      // 'x', a chip and 'y\nz', the lines are x, chip, y and then z.
      if (index > 0) lines.push((line = []));
      // ProseMirror does not allow empty text nodes, so an empty line stays a paragraph without
      // content.
      if (text) line.push({ type: 'text', text });
    }
  }
  return { type: 'doc', content: lines.map((content) => ({ type: 'paragraph', ...(content.length > 0 && { content }) })) };
}

export function convertDocumentToTemplateExpression(document: DocumentNode): AutomationExpression {
  const values: AutomationExpression[] = [];

  function addText(text: string) {
    // Takes a preceding constant off the list and puts it back with the text appended, so
    // neighbouring texts end up as one constant. After a chip, or at the start, a new constant
    // begins.
    const before = isConstantExpession(values.at(-1)) ? values.pop()?.value : '';
    values.push(buildConstantExpression(`${before ?? ''}${text}`));
  }

  function addNode(node: DocumentNode) {
    const model = node.attrs?.model;
    if (node.type === 'text') addText(node.text ?? '');
    else if (node.type === 'hardBreak') addText('\n');
    else if (node.type !== placeholderNodeType) console.error('Unsupported node type:', node);
    // A chip that was pasted from elsewhere can contain anything.
    else if (isValidExpression(model)) values.push(model);
  }

  for (const [index, paragraph] of (document.content ?? []).entries()) {
    // Line feeds go between paragraphs, not after each: three paragraphs give two. This reverses
    // the split above and keeps a trailing empty line.
    if (index > 0) addText('\n');
    paragraph.content?.forEach(addNode);
  }
  return buildTemplateExpression(values);
}
