import { memoize } from 'lodash-es';

type Values = Record<string, unknown>;
/** Formats a part of a text. `count` is the number of the surrounding plural. */
type Piece = (values: Values, count: number) => string;

const getNumbers = memoize((language: string) => new Intl.NumberFormat(language));
const getRules = memoize(
  (language: string, type: Intl.PluralRuleType) => new Intl.PluralRules(language, { type }),
  (language, type) => `${language} ${type}`,
);

const numberStyles: Record<string, Intl.NumberFormatOptions> = {
  integer: { maximumFractionDigits: 0 },
  percent: { style: 'percent' },
};
const dateStyles: Record<string, Intl.DateTimeFormatOptions> = {
  short: { month: 'numeric', day: 'numeric', year: '2-digit' },
  medium: { month: 'short', day: 'numeric', year: 'numeric' },
  long: { month: 'long', day: 'numeric', year: 'numeric' },
  full: { weekday: 'long', month: 'long', day: 'numeric', year: 'numeric' },
};
const timeStyles: Record<string, Intl.DateTimeFormatOptions> = {
  short: { hour: 'numeric', minute: 'numeric' },
  medium: { hour: 'numeric', minute: 'numeric', second: 'numeric' },
  long: { hour: 'numeric', minute: 'numeric', second: 'numeric', timeZoneName: 'short' },
};
timeStyles.full = timeStyles.long;
timeStyles[''] = timeStyles.medium;

/**
 * Compiles a text in ICU MessageFormat: "{count, plural, one {# day} other {# days}}". Tags are treated as text. An apostrophe before
 * a brace, a tag or, in a plural, a `#` starts a quoted part. Two apostrophes stand for one.
 */
export function compileMessage(text: string, language: string): (values?: Values) => string {
  let position = 0;

  const fail = (problem: string): never => {
    throw new SyntaxError(`${problem} at ${position}.`);
  };
  /** Matches the pattern at the current position, moves the position past the match, and returns the first group. */
  function take(pattern: RegExp): string | undefined {
    pattern.lastIndex = position;
    const found = pattern.exec(text);
    if (found) position = pattern.lastIndex;
    return found?.[1];
  }
  const demand = (pattern: RegExp, what: string) => take(pattern) ?? fail(`${what} expected`);

  function readOptions(inPlural: boolean) {
    const options = new Map<string, Piece>();
    for (let key = take(/\s*([^\s{}]+)\s*\{/y); key !== undefined; key = take(/\s*([^\s{}]+)\s*\{/y)) {
      options.set(key, readMessage(true, inPlural));
      demand(/(\})/y, '"}"');
    }
    return { options, other: options.get('other') ?? fail('"other" expected') };
  }

  function readTyped(name: string, type: string): Piece {
    if (type === 'select') {
      demand(/\s*(,)/y, '","');
      const { options, other } = readOptions(false);
      return (values, count) => (options.get(String(values[name])) ?? other)(values, count);
    }
    if (type === 'plural' || type === 'selectordinal') {
      demand(/\s*(,)/y, '","');
      const offset = Number(take(/\s*offset:\s*(-?\d+)/y) ?? 0);
      const { options, other } = readOptions(true);
      const rules = getRules(language, type === 'plural' ? 'cardinal' : 'ordinal');
      return (values, _count) => {
        const count = Number(values[name]) - offset;
        return (options.get(`=${values[name]}`) ?? options.get(rules.select(count)) ?? other)(values, count);
      };
    }
    const style = take(/\s*,\s*([^{}]*[^\s{}])/y) ?? '';
    if (style.startsWith('::')) fail('A style with a name');
    if (type === 'number') return (values) => new Intl.NumberFormat(language, numberStyles[style]).format(Number(values[name]));
    const styles = { date: dateStyles, time: timeStyles }[type] ?? fail('A known type');
    return (values) => new Intl.DateTimeFormat(language, styles[style]).format(values[name] as Date | number);
  }

  function readArgument(): Piece {
    const name = demand(/\{\s*([^\s,{}]+)/y, 'A name');
    const type = take(/\s*,\s*([a-z]+)/y);
    const write = type ? readTyped(name, type) : (values: Values) => String(values[name] || (values[name] === 0 ? 0 : ''));
    demand(/\s*(\})/y, '"}"');
    return (values, count) => {
      if (!(name in values)) throw new Error(`The value "${name}" is missing.`);
      return write(values, count);
    };
  }

  function readMessage(isNested: boolean, inPlural: boolean): Piece {
    const quotation = inPlural ? /'([{}<>#](?:''|[^'])*)(?:'|$)/y : /'([{}<>](?:''|[^'])*)(?:'|$)/y;
    const pieces: Piece[] = [];
    while (position < text.length && !(isNested && text[position] === '}')) {
      if (text[position] === '{') pieces.push(readArgument());
      else if (inPlural && text[position] === '#') {
        position++;
        pieces.push((_values, count) => getNumbers(language).format(count));
      } else {
        const plain = take(/'(')/y) ?? take(quotation)?.replaceAll("''", "'") ?? take(/([^'{}#]+|['}#])/y)!;
        pieces.push(() => plain);
      }
    }
    return (values, count) => pieces.map((write) => write(values, count)).join('');
  }

  const write = readMessage(false, false);
  return (values = {}) => write(values, 0);
}
