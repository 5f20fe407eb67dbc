/** Suggestions of the formula editor, and how they are inserted. These functions depend only on the text on both sides of the caret. */
import type { FormulaBuildingBlock } from '../../shared/records';

/**
 * A building block can be offered as it is, so findSuggestions returns blocks from the context
 * unchanged. The four extra types exist for the operators below, which do not come from the
 * context.
 */
export interface Suggestion extends Omit<FormulaBuildingBlock, 'type'> {
  type: FormulaBuildingBlock['type'] | 'Addition' | 'Subtraction' | 'Division' | 'Multiplication';
  /**
   * Makes insertSuggestion append the operator after a typed word instead of replacing that word.
   */
  mathOperator?: true;
}

export interface FormulaContext {
  blocks: readonly FormulaBuildingBlock[];
  /** The name of the field that is being edited. */
  ownName: string;
  /** Set for a new field. The server does not know it yet, but it can be referenced through a Subentries field. */
  subentriesCategoryId?: number;
}

interface TextWithCaret {
  text: string;
  caret: number;
}

const mathOperators: Suggestion[] = [
  { mathOperator: true, type: 'Addition', name: '+' },
  { mathOperator: true, type: 'Subtraction', name: '-' },
  { mathOperator: true, type: 'Division', name: '/' },
  { mathOperator: true, type: 'Multiplication', name: '*' },
];
/**
 * Both lists hold lower-case names, since findLastFunction returns lower case. "avg", "min" and
 * "max" are in both, so "max(" offers references and fields, "sum(" only references and "sqrt("
 * only operands.
 */
const aggregatingFunctions = ['sum', 'count', 'avg', 'min', 'max'];
const functionsOfFields = ['avg', 'min', 'max', 'sqrt', 'abs', 'exp', 'power'];

const wordCharacter = /[\p{L}\p{N}_]/u;
/**
 * Reading before the start of a text gives undefined, which ends the loop in lastWordOf.
 */
const isWordCharacter = (character: string | undefined) => character !== undefined && wordCharacter.test(character);
const contains = (name: string, term: string) => name.toLowerCase().includes(term.toLowerCase());
const count = (text: string, character: string) => text.split(character).length - 1;
const isField = ({ type }: Suggestion) => type === 'Number' || type === 'Formula';
const isCall = ({ type }: Suggestion) => type === 'Function' || type === 'Aggregation';

function lastWordOf(text: string): string {
  let start = text.length;
  while (isWordCharacter(text[start - 1])) start -= 1;
  return text.slice(start);
}

/** Returns the text after an unclosed "{". */
function findOpenBrace(left: string): string | undefined {
  // In "{A} + {B:x" the last "{" is at 6 and the last "}" at 2, so the result is "B:x". Without
  // braces both are -1 and the result is undefined. Directly after "{" it is an empty string, so
  // callers must compare with undefined.
  const start = left.lastIndexOf('{');
  return start > left.lastIndexOf('}') ? left.slice(start + 1) : undefined;
}

/** Returns the name of the last function before the caret, in lower case. */
function findLastFunction(left: string): string | undefined {
  // Each part but the last ends right before a "(". Plain groups give an empty word and are
  // skipped, but closed calls count: "sum({A:b}) + (" still gives "sum".
  const names = left.split('(').slice(0, -1).map(lastWordOf);
  return names.findLast((name) => /^[a-z]+$/i.test(name))?.toLowerCase();
}

/** Returns the name before the innermost unclosed "(". */
function findOpenFunction(left: string): string | undefined {
  // Holds the positions of the parentheses that are still open. In "max(abs(1), " 3 and 7 are
  // pushed and 7 is popped, so the name before 3, "max", is returned. A plain group gives an empty
  // string.
  const open: number[] = [];
  for (let index = 0; index < left.length; index++) {
    if (left[index] === '(') open.push(index);
    else if (left[index] === ')') open.pop();
  }
  return open.length > 0 ? lastWordOf(left.slice(0, open.at(-1))).toLowerCase() : undefined;
}

function findFieldsOfReference(openBrace: string, { blocks, ownName, subentriesCategoryId }: FormulaContext): Suggestion[] {
  // "Orders: pr" becomes "Orders" and "pr". The reference must match exactly, while the field may
  // match in part and in any case. An empty second part matches every field, and a missing colon
  // gives no suggestions.
  const [referenceName, partialName] = openBrace.split(':').map((part) => part.trim());
  const reference = blocks.find(({ type, name }) => type === 'Reference' && name === referenceName);
  if (!reference || partialName === undefined) return [];
  const reachesOwnField = subentriesCategoryId !== undefined && reference.elementcategory === subentriesCategoryId;
  // The own field is added as a formula so that isField accepts it and textOf writes it like other
  // fields.
  const fields = [...(reference.formulaElements ?? []), ...(reachesOwnField ? [{ name: ownName, type: 'Formula' as const }] : [])];
  return fields.filter(({ name }) => contains(name, partialName));
}

/** Returns suggestions for the text before the caret. Undefined means that the current suggestions stay. */
export function findSuggestions(left: string, context: FormulaContext): Suggestion[] | undefined {
  const { blocks, ownName } = context;
  const fields = blocks.filter(isField);
  const references = blocks.filter(({ type }) => type === 'Reference');
  // Aggregations work on the fields of a reference, so they are offered only if there is one.
  const functions = blocks.filter(({ type }) => type === 'Function' || (type === 'Aggregation' && references.length > 0));
  const operands = [...fields, ...functions];

  const trimmed = left.trimEnd();
  const last = trimmed.at(-1);
  const openBrace = findOpenBrace(left);
  // At the start, and after an operator or a comma, a new operand has to follow.
  if (last === undefined || '+-*/,'.includes(last)) return operands;

  if (isWordCharacter(last)) {
    const word = lastWordOf(trimmed);
    // The blank decides whether a number is finished: "12 " offers operators, while "12" can still
    // be part of a name and is searched below.
    if (openBrace === undefined && trimmed !== left && /^\d+$/.test(word)) return mathOperators;
    if (openBrace?.includes(':')) return findFieldsOfReference(openBrace, context);
    // Only the last word is searched, so "Net pr" finds "Net price" through "pr". The field itself
    // is left out, as a formula must not refer to its own result.
    return blocks.filter(({ name }) => name && name !== ownName && contains(name, word));
  }

  // Outside of calls, the last character alone decides. From here on, at least one parenthesis is
  // open.
  if (count(left, '(') <= count(left, ')')) return { '}': mathOperators, ')': mathOperators, '{': fields, '(': operands }[last] ?? [];

  const name = findLastFunction(left);
  if (name === undefined) return undefined;
  const isAggregating = aggregatingFunctions.includes(name);
  if (last === '{') return isAggregating ? references : fields;
  if (last === ':') return isAggregating ? findFieldsOfReference(openBrace ?? '', context) : [];
  if (last !== '(') return [];
  // The names in both lists have at least three letters, so a shorter word before "(" means a
  // plain group, as in "sum((", where any operand can follow.
  if (lastWordOf(trimmed.slice(0, -1)).length < 3) return operands;
  return [...(isAggregating ? references : []), ...(functionsOfFields.includes(name) ? operands : [])];
}

function textOf(suggestion: Suggestion): string {
  const { name } = suggestion;
  // "Net price" needs braces and "Price" does not. \W knows only ASCII letters, so names with
  // umlauts get braces too.
  if (isField(suggestion)) return /\W/.test(name) ? `{${name}}` : name;
  // Drops the closing parenthesis, so "max()" becomes "max(" and the caret can stay inside the
  // call. replaceBracedName relies on this form.
  if (isCall(suggestion)) return name.slice(0, -1);
  // The brace stays open after the colon, so that findSuggestions offers the fields of the
  // reference next.
  return suggestion.type === 'Reference' ? `{${name}:` : name;
}

/**
 * Joins both parts with the caret between them. With `skips`, the caret moves past closing parentheses and blanks, to where the
 * user continues.
 */
const join = (left: string, right: string, skips: boolean): TextWithCaret => ({
  text: left + right,
  caret: left.length + (skips ? right.search(/[^) ]|$/) : 0),
});

const restOfFieldName = /^[\p{L}\p{N}_\- ]*\}/u;
const restOfBracedName = /^[\p{L}\p{N}_\- ]*[}:]/u;
const restOfWord = /^[\p{L}\p{N}_]*/u;
/**
 * Includes the "(", because the inserted call brings its own and there would be two otherwise.
 */
const restOfCallName = /^[\p{L}\p{N}_]*\(?/u;
const withBlank = (left: string, right: string) => (/^[),]/.test(right.trimStart()) ? left : `${left} `);

function insertFieldOfReference(left: string, right: string, { name }: Suggestion): TextWithCaret {
  const next = right.trimStart()[0];
  // True if no field name follows the colon yet. For "sum({Orders:" the field "price" then gives
  // "sum({Orders:price})" with the caret at the end. An existing ")" is reused.
  const isNew = left.trimEnd().endsWith(':') && !isWordCharacter(next) && next !== '}';
  const rest = isNew ? `${next === ')' ? '' : ')'}${right.trimStart()}` : right.replace(restOfFieldName, '').trimStart();
  return join(`${left.slice(0, left.lastIndexOf(':') + 1)}${name}}`, rest, true);
}

function replaceBracedName(left: string, right: string, suggestion: Suggestion, { blocks }: FormulaContext): TextWithCaret {
  const before = left.slice(0, left.lastIndexOf('{'));
  // Functions without a known count, and names outside of any call, are treated as taking one
  // parameter.
  const parametersCount = blocks.find((block) => isCall(block) && textOf(block) === `${findOpenFunction(before)}(`)?.parametersCount ?? 1;
  const takesMoreParameters = parametersCount === -1 || parametersCount > 1;
  // The caret passes the ")" only if the call can take no further parameter. Otherwise it stays
  // inside, where a comma can follow.
  return join(before + textOf(suggestion), right.replace(restOfBracedName, '').trimStart(), isField(suggestion) && !takesMoreParameters);
}

/** Removes the longest sequence of whole words at the end that the name contains. For "Net price", "2 * Net pr" becomes "2 * ". */
function withoutTypedName(left: string, name: string): string {
  // Starts with the longest possible match. For "2 * Net pr" and "Net price" it begins at 1 and
  // stops at 4, where "Net pr" is part of the name.
  for (let start = Math.max(0, left.length - name.length); start < left.length; start++) {
    // Without this check, "Get" would cut "budget" down to "bud".
    const isWordStart = isWordCharacter(left[start]) && !isWordCharacter(left[start - 1]);
    if (isWordStart && contains(name, left.slice(start))) return left.slice(0, start);
  }
  return `${left} `;
}

function replaceWord(left: string, right: string, suggestion: Suggestion): TextWithCaret {
  const inserted = withoutTypedName(left.trimEnd(), suggestion.name) + textOf(suggestion);
  if (isCall(suggestion)) return join(inserted, right.replace(restOfCallName, ''), false);
  const rest = right.replace(restOfWord, '').trimStart();
  return isField(suggestion) ? join(withBlank(inserted, rest), rest, true) : join(inserted, rest, false);
}

function append(left: string, right: string, suggestion: Suggestion): TextWithCaret {
  // Typing "Price" and choosing "+" gives "Price + ", while nothing is put between "max(" and its
  // first parameter.
  const inserted = `${left}${left === '' || /[ (]$/.test(left) ? '' : ' '}${textOf(suggestion)}`;
  const isComplete = isField(suggestion) || suggestion.mathOperator;
  return join(isComplete ? withBlank(inserted, right) : inserted, right, isField(suggestion));
}

/** Inserts a suggestion at the caret, and replaces the name that the user is typing there. */
export function insertSuggestion({ text, caret }: TextWithCaret, suggestion: Suggestion, context: FormulaContext): TextWithCaret {
  const [left, right] = [text.slice(0, caret), text.slice(caret)];
  const last = left.trimEnd().at(-1);
  const openBrace = findOpenBrace(left);
  if (openBrace !== undefined && (left.endsWith(' ') || isWordCharacter(last) || last === ':' || last === '{')) {
    return openBrace.includes(':') ? insertFieldOfReference(left, right, suggestion) : replaceBracedName(left, right, suggestion, context);
  }
  return isWordCharacter(last) && !suggestion.mathOperator ? replaceWord(left, right, suggestion) : append(left, right, suggestion);
}

/**
 * The group holds the field name after the colon, "Total" in "sum({Orders:Total})". matchAll
 * throws without the g flag.
 */
const aggregation = /(?:sum|avg|min|max|count)\( *\{[^{}:]*:([^{}]*)\} *\)/gi;

/** A field can aggregate its own values in the subentries only once. */
export const hasTooManySelfReferences = (formula: string, ownName: string) =>
  [...formula.matchAll(aggregation)].filter(([, field]) => field.trim().toLowerCase() === ownName.trim().toLowerCase()).length > 1;
