/** The syntax tree of a query. The type of a node is determined in this order: empty, operator, group, leaf. */
export interface QueryTreeNode {
  /** The operator that joins `left` and `right`. A node without it that has `left` is equivalent to that child. */
  operator?: string;
  left?: QueryTreeNode | null;
  right?: QueryTreeNode | null;
  /** "<implicit>" if the query does not name a field. */
  field?: string;
  term?: string;
  term_min?: string;
  term_max?: string;
  inclusive_min?: boolean;
  inclusive_max?: boolean;
  [key: string]: unknown;
}

export type LuceneFilter = (value: unknown) => boolean;

export interface LuceneOperator {
  compare(left: boolean, right: boolean): boolean;
  /** Whether the right side is skipped if the left one is false. */
  earlyReturn: boolean;
}

/** Used as the field of a term without one, and as the operator between two terms without one. */
const LUCENE_IMPLICIT_KEYWORD = '<implicit>';

const and: LuceneOperator = { compare: (left, right) => left && right, earlyReturn: true };
const andNot: LuceneOperator = { compare: (left, right) => left && !right, earlyReturn: true };

const LUCENE_OPERATORS: Readonly<Record<string, LuceneOperator>> = {
  OR: { compare: (left, right) => left || right, earlyReturn: false },
  AND: and,
  'AND NOT': andNot,
  'OR NOT': { compare: (left, right) => left || !right, earlyReturn: false },
  NOT: andNot,
  [LUCENE_IMPLICIT_KEYWORD]: and,
};

const never: LuceneFilter = () => false;

/** The term can be anywhere in the text, or at one end if there is an asterisk at the other. */
function getLuceneStringFilter({ term }: QueryTreeNode): LuceneFilter {
  const needle = (term ?? '').toLowerCase();
  if (!needle) return never;

  const toText = (value: unknown) => String(value ?? '').toLowerCase();
  const [isStartOpen, isEndOpen] = [needle.startsWith('*'), needle.endsWith('*')];
  const text = needle.slice(isStartOpen ? 1 : 0, isEndOpen ? -1 : undefined);
  if (isStartOpen === isEndOpen) return (value) => toText(value).includes(text);
  return isStartOpen ? (value) => toText(value).endsWith(text) : (value) => toText(value).startsWith(text);
}

function getLuceneBooleanFilter({ term }: QueryTreeNode): LuceneFilter {
  const word = (term ?? '').toLowerCase();
  if (word !== 'true' && word !== 'false') return never;
  return (value) => value === (word === 'true');
}

/** The limits are only part of the range if `inclusive_min` and `inclusive_max` are both given. */
function getLuceneNumberRangeFilter({
  min,
  max,
  inclusive_min,
  inclusive_max,
}: {
  min: number;
  max: number;
  inclusive_min?: boolean;
  inclusive_max?: boolean;
}): (value: number) => boolean {
  if (inclusive_min === true && inclusive_max === true) return (value) => min <= value && value <= max;
  if (inclusive_min === true && inclusive_max === false) return (value) => min <= value && value < max;
  if (inclusive_min === false && inclusive_max === true) return (value) => min < value && value <= max;
  return (value) => min < value && value < max;
}

type Comparator = (value: number, other: number) => boolean;

const comparators: [prefix: string, comparator: Comparator][] = [
  ['>=', (value, other) => value >= other],
  ['<=', (value, other) => value <= other],
  ['>', (value, other) => value > other],
  ['<', (value, other) => value < other],
  ['=', (value, other) => value === other],
];

function parseLuceneRelationalOperator(term: string): { comparator: Comparator; value: string } {
  const [prefix, comparator] = comparators.find(([start]) => term.startsWith(start)) ?? ['', comparators[4][1]];
  return { comparator, value: term.slice(prefix.length) };
}

/** For values that `read` converts to numbers. Other values never match. */
function makeLuceneNumberFilter(read: (value: unknown) => number): (leaf: QueryTreeNode) => LuceneFilter {
  return ({ term, term_min, term_max, inclusive_min, inclusive_max }) => {
    if (term_min) {
      const [min, max] = [read(term_min), read(term_max)];
      if (Number.isNaN(min) || Number.isNaN(max)) return never;
      const isInRange = getLuceneNumberRangeFilter({ min, max, inclusive_min, inclusive_max });
      return (value) => isInRange(read(value));
    }
    if (!term) return never;
    const { comparator, value: text } = parseLuceneRelationalOperator(String(term));
    const wanted = read(text);
    return Number.isNaN(wanted) ? never : (value) => comparator(read(value), wanted);
  };
}

const readDate = (value: unknown) => (value === undefined || value === null ? Number.NaN : new Date(value as string).getTime());

/** Returns functions that compare a term of a query with a value. */
export const makeLuceneUtils = () => ({
  LUCENE_IMPLICIT_KEYWORD,
  LUCENE_OPERATORS,
  getLuceneStringFilter,
  getLuceneBooleanFilter,
  getLuceneNumberRangeFilter,
  parseLuceneRelationalOperator,
  makeLuceneNumberFilter,
  getLuceneNumberFilter: makeLuceneNumberFilter((value) => Number.parseFloat(value as string)),
  getLuceneDateFilter: makeLuceneNumberFilter(readDate),
});
