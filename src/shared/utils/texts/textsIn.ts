import { getConstantExpressionValue, getTemplateValues, isTemplateExpression } from '../../automations/expressions';
import { textTypes } from '../../constants/texts';
import { htmlToLines } from './htmlToLines';

const isKeyOfText = (key: string) =>
  /(^|_)(text|link|name|title|description|placeholder|message|patternErrorMessage|itemName(Plural)?)$|ButtonText$/.test(key);

/**
 * Returns all texts that users have typed into a value, such as a record or the settings of a form, and the numbers of an entry's fields.
 * The conditions of filters are not included. In the messages of automations, "[…]" stands for a placeholder.
 */
export function textsIn(value: unknown): string[] {
  if (!value || typeof value !== 'object') return [];
  if (isTemplateExpression(value)) {
    const text = getTemplateValues(value)
      .map((part) => getConstantExpressionValue<string>(part) ?? '[…]')
      .join('');
    return text ? [text] : [];
  }
  return Object.entries(value).flatMap(([key, part]) => {
    if (typeof part === 'number' && key.endsWith('_number')) return String(part);
    if (typeof part !== 'string') return key === 'TERMS' ? [] : textsIn(part);
    if (!isKeyOfText(key) || !part.trim()) return [];
    return Reflect.get(value, `${key}Type`) === textTypes.HTML ? htmlToLines(part) : part;
  });
}
