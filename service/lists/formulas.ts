import { type ErrorCodeKey, TavrinErrorCodes } from '../../src/shared/errorCodes';
import type { Uuid } from '../../src/shared/records';
import { notANumber } from '../../src/shared/utils/entries/formulaErrors';
import { roundResult, sumUp } from '../../src/shared/utils/sums';
import { describedFailure, Failure, type Refusal } from '../http/errors';

/**
 * Formulas of fields. Users write names, `Hours * {Net price} + sum({Tasks:Effort})`. They are stored as uuids, so that formulas still
 * work after a field is renamed.
 */

export type Formula =
  | { kind: 'number'; value: number }
  | { kind: 'field'; uuid: Uuid }
  | { kind: 'aggregation'; name: Aggregation; reference: Uuid; field: Uuid }
  | { kind: 'call'; name: FunctionName; parameters: Formula[] }
  | { kind: 'sign'; operand: Formula }
  | { kind: 'operation'; sign: string; left: Formula; right: Formula };

const average = (values: number[]) => (values.length ? sumUp(values) / values.length : 0);
const choose = (better: (...values: number[]) => number) => (values: number[]) => (values.length ? better(...values) : 0);

/** Aggregate functions over the filled values of referenced entries. */
const aggregations = {
  sum: sumUp,
  avg: average,
  min: (values: number[]) => values.reduce((best, value) => Math.min(best, value), values[0] ?? 0),
  max: (values: number[]) => values.reduce((best, value) => Math.max(best, value), values[0] ?? 0),
  count: (values: number[]) => values.length,
};
type Aggregation = keyof typeof aggregations;

/** Functions with their number of parameters; -1 means any number. */
const functions = {
  avg: { count: -1, compute: average },
  min: { count: -1, compute: choose(Math.min) },
  max: { count: -1, compute: choose(Math.max) },
  sqrt: { count: 1, compute: ([value]: number[]) => Math.sqrt(value) },
  abs: { count: 1, compute: ([value]: number[]) => Math.abs(value) },
  exp: { count: 1, compute: ([value]: number[]) => Math.exp(value) },
  power: { count: 2, compute: ([base, exponent]: number[]) => base ** exponent },
};
type FunctionName = keyof typeof functions;

/** Functions that the formula editor can suggest. */
export const functionBlocks = [
  ...Object.entries(functions).map(([name, { count }]) => ({ name: `${name}()`, type: 'Function' as const, parametersCount: count })),
  ...['sum', 'count'].map((name) => ({ name: `${name}()`, type: 'Aggregation' as const, parametersCount: 1 })),
];

/** Fills in `$1` and `$2` in the error text. */
export function formulaFailure(key: ErrorCodeKey, ...details: (string | number)[]): Failure {
  const record = TavrinErrorCodes[key];
  const description = details.reduce<string>(
    (text, detail, index) => text.replaceAll(`$${index + 1}`, () => String(detail)),
    record.description,
  );
  const descriptionId = `ERRORS.FORMULA_${key.slice('FORMULA_'.length)}` as Refusal;
  const descriptionValues = Object.fromEntries(details.map((detail, index) => [`detail${index + 1}`, detail]));
  return new Failure({ ...record, description }, description, { descriptionId, descriptionValues });
}

/* ------------------------------------------------------------------ parsing */

interface Token {
  kind: 'number' | 'name' | 'sign';
  text: string;
  start: number;
  end: number;
}

const patterns: [Token['kind'], RegExp][] = [
  // a uuid may begin with digits
  ['name', /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/iy],
  ['name', /\{[^{}]*\}/y],
  ['number', /\d+(?:\.\d+)?|\.\d+/y],
  ['name', /[\p{L}\p{M}_][\p{L}\p{M}\p{N}_]*/uy],
  ['sign', /[-+*/(),:]/y],
];

function tokenize(text: string): Token[] {
  const tokens: Token[] = [];
  for (let start = 0; start < text.length; ) {
    if (/\s/.test(text[start])) {
      start++;
      continue;
    }
    const found = patterns.flatMap(([kind, pattern]) => {
      pattern.lastIndex = start;
      const [match] = pattern.exec(text) ?? [];
      return match ? [{ kind, text: match, start, end: start + match.length }] : [];
    })[0];
    if (!found) throw formulaFailure('FORMULA_UNKNOWN_CHARACTER', start + 1, text[start]);
    tokens.push(found);
    start = found.end;
  }
  return tokens;
}

/** Resolves names to fields. In stored formulas, the names are already uuids. */
export interface Names {
  field(name: string): Uuid;
  reference(name: string): Uuid;
  fieldOf(reference: Uuid, name: string): Uuid;
}

const MAXIMAL_LENGTH = 10_000;
const MAXIMAL_DEPTH = 100;

const unbraced = (text: string) => text.replace(/^\{|\}$/g, '').trim();

/** Parses a formula, and returns it also as text with the uuids of its fields. */
export function parseFormula(text: string, names: Names): { formula: Formula; withIds: string } {
  if (text.length > MAXIMAL_LENGTH) throw formulaFailure('FORMULA_UNKNOWN_CHARACTER', MAXIMAL_LENGTH + 1, text[MAXIMAL_LENGTH]);
  const tokens = tokenize(text);
  const replacements: { start: number; end: number; text: string }[] = [];
  let index = 0;
  let depth = 0;

  const unexpected = () => {
    const token = tokens[index];
    return token
      ? formulaFailure('FORMULA_UNKNOWN_CHARACTER', token.start + 1, token.text[0])
      : describedFailure('FORMULA_UNKNOWN_CHARACTER', 'ERRORS.FORMULA_INCOMPLETE');
  };
  const isSign = (...signs: string[]) => tokens[index]?.kind === 'sign' && signs.includes(tokens[index].text);
  const expect = (sign: string) => {
    if (!isSign(sign)) throw unexpected();
    return tokens[index++];
  };
  const replace = (from: Token, to: Token, replacement: string) => {
    replacements.push({ start: from.start, end: to.end, text: replacement });
  };

  /** `{Tasks:Effort}`, or two uuids with a colon between them. */
  function readAggregation(name: Aggregation): Formula | null {
    const [first, colon, second] = tokens.slice(index, index + 3);
    const isStored = first?.kind === 'name' && colon?.text === ':' && second?.kind === 'name';
    const parts = isStored ? [first.text, second.text] : (/^\{([^:]*):(.*)\}$/.exec(first?.text ?? '')?.slice(1) ?? null);
    if (!parts) return null;
    const reference = names.reference(unbraced(parts[0]));
    const field = names.fieldOf(reference, unbraced(parts[1]));
    index += isStored ? 3 : 1;
    return { kind: 'aggregation', name, reference, field };
  }

  function readCall(token: Token): Formula {
    const name = token.text.toLowerCase();
    expect('(');
    const aggregation = Object.hasOwn(aggregations, name) ? readAggregation(name as Aggregation) : null;
    if (aggregation?.kind === 'aggregation') {
      replace(token, expect(')'), `${name}(${aggregation.reference}:${aggregation.field})`);
      return aggregation;
    }
    if (!Object.hasOwn(functions, name)) throw formulaFailure('FORMULA_UNKNOWN_ELEMENT', token.text);
    const parameters = [readSum()];
    while (isSign(',')) {
      index++;
      parameters.push(readSum());
    }
    const { count } = functions[name as FunctionName];
    if (count >= 0 && parameters.length !== count) throw unexpected();
    expect(')');
    return { kind: 'call', name: name as FunctionName, parameters };
  }

  function readOperand(): Formula {
    if (++depth > MAXIMAL_DEPTH) throw unexpected();
    try {
      const token = tokens[index];
      if (isSign('-', '+')) {
        index++;
        const operand = readOperand();
        return token.text === '-' ? { kind: 'sign', operand } : operand;
      }
      if (isSign('(')) {
        index++;
        const inner = readSum();
        expect(')');
        return inner;
      }
      if (!token || token.kind === 'sign') throw unexpected();
      index++;
      if (token.kind === 'number') return { kind: 'number', value: readNumber(token) };
      if (isSign('(') && !token.text.startsWith('{')) return readCall(token);
      const uuid = names.field(unbraced(token.text));
      replace(token, token, uuid);
      return { kind: 'field', uuid };
    } finally {
      depth--;
    }
  }

  /** A comma between digits is a decimal separator, except between the parameters of a function. */
  function readNumber(token: Token): number {
    const [comma, rest] = tokens.slice(index, index + 2);
    const isDecimal =
      comma?.text === ',' && comma.start === token.end && rest?.kind === 'number' && rest.start === comma.end && !isInCall();
    if (!isDecimal || /\./.test(token.text + rest.text)) return Number(token.text);
    replace(comma, comma, '.');
    index += 2;
    return Number(`${token.text}.${rest.text}`);
  }

  function isInCall() {
    const open: boolean[] = [];
    for (let at = 0; at < index; at++) {
      if (tokens[at].text === '(') open.push(tokens[at - 1]?.kind === 'name');
      if (tokens[at].text === ')') open.pop();
    }
    return open.includes(true);
  }

  function readChain(signs: string[], read: () => Formula): Formula {
    let left = read();
    while (isSign(...signs)) {
      const sign = tokens[index++].text;
      const right = read();
      if (sign === '/' && right.kind === 'number' && right.value === 0) throw formulaFailure('FORMULA_DIVISION_BY_ZERO');
      left = { kind: 'operation', sign, left, right };
    }
    return left;
  }
  const readProduct = () => readChain(['*', '/'], readOperand);
  const readSum = (): Formula => readChain(['+', '-'], readProduct);

  const formula = readSum();
  if (index < tokens.length) throw unexpected();
  const withIds = replacements
    .sort((one, other) => other.start - one.start)
    .reduce((result, { start, end, text }) => result.slice(0, start) + text + result.slice(end), text);
  return { formula, withIds };
}

const stored: Names = { field: (name) => name, reference: (name) => name, fieldOf: (_, name) => name };
/** The parsed formulas can have this many characters. One list can have a thousand formulas, and needs all of them for each entry. */
const MOST_KNOWN = 10_000_000;
const known = new Map<string, Formula>();
let knownLength = 0;

/** Parses a stored formula. */
export function readStored(withIds: string): Formula {
  if (!known.has(withIds)) {
    if (knownLength > MOST_KNOWN) {
      known.clear();
      knownLength = 0;
    }
    knownLength += withIds.length;
    known.set(withIds, parseFormula(withIds, stored).formula);
  }
  return known.get(withIds)!;
}

/** Returns all fields that a formula reads. */
export function operandsOf(formula: Formula): Extract<Formula, { kind: 'field' | 'aggregation' }>[] {
  switch (formula.kind) {
    case 'field':
    case 'aggregation':
      return [formula];
    case 'call':
      return formula.parameters.flatMap(operandsOf);
    case 'sign':
      return operandsOf(formula.operand);
    case 'operation':
      return [...operandsOf(formula.left), ...operandsOf(formula.right)];
    default:
      return [];
  }
}

/* --------------------------------------------------------------- evaluating */

/** Provides the values of fields. An empty field counts as 0, but is skipped in aggregations. */
export interface Source {
  valueOf(field: Uuid): number | null;
  valuesOf(reference: Uuid, field: Uuid): (number | null)[];
}

/** Returns all terms of a sum, so that only their total is rounded: after 900.05 - 900, a remainder would no longer look small. */
function termsOf(formula: Formula, source: Source, sign = 1, terms: number[] = []): number[] {
  if (formula.kind === 'sign') return termsOf(formula.operand, source, -sign, terms);
  if (formula.kind !== 'operation' || !'+-'.includes(formula.sign)) terms.push(sign * compute(formula, source));
  else {
    termsOf(formula.left, source, sign, terms);
    termsOf(formula.right, source, formula.sign === '-' ? -sign : sign, terms);
  }
  return terms;
}

/** Made once, since an empty field can cause it in all formulas of thousands of entries. */
const divisionByZero = formulaFailure('FORMULA_DIVISION_BY_ZERO');

function compute(formula: Formula, source: Source): number {
  switch (formula.kind) {
    case 'number':
      return formula.value;
    case 'field':
      return source.valueOf(formula.uuid) ?? 0;
    case 'aggregation':
      return aggregations[formula.name](source.valuesOf(formula.reference, formula.field).filter((value) => value !== null));
    case 'call':
      return functions[formula.name].compute(formula.parameters.map((parameter) => compute(parameter, source)));
    case 'sign':
      return -compute(formula.operand, source);
    default: {
      if (formula.sign === '+' || formula.sign === '-') return sumUp(termsOf(formula, source));
      const [left, right] = [compute(formula.left, source), compute(formula.right, source)];
      if (formula.sign === '*') return left * right;
      if (right === 0) throw divisionByZero;
      return left / right;
    }
  }
}

export interface FormulaValue {
  value: number | null;
  valueErrorMessage: string | null;
}

export function evaluateFormula(withIds: string, source: Source): FormulaValue {
  try {
    const value = roundResult(compute(readStored(withIds), source));
    return Number.isFinite(value) ? { value, valueErrorMessage: null } : { value: null, valueErrorMessage: notANumber };
  } catch (error) {
    if (!(error instanceof Failure)) throw error;
    return { value: null, valueErrorMessage: error.message };
  }
}
