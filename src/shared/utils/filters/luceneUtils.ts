/** A query text as a tree. What a node is, is decided in this order: empty, operator, group, leaf. */
export interface QueryTreeNode {
  /** A key of the operator table; joins `left` and `right`. Without it a node with `left` stands for that child. */
  operator?: string;
  left?: QueryTreeNode | null;
  right?: QueryTreeNode | null;
  /** "<implicit>" when the text named none. */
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
  /** A false left side decides. */
  earlyReturn: boolean;
}

/** The field of a term without one, and the operator of two clauses side by side. */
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

/** The term lies anywhere in the text, or at one end when a star stands at the other. */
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

/** A bound belongs to the range only when the other flag is given too. */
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

/** For values that `read` turns into numbers; what it cannot read matches nothing. */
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

/** How a term of a query text compares with a value. */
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
