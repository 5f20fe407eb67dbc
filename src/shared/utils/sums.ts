/** Amounts above 10 trillion have more than 15 digits, and keep their cents. */
const MINIMAL_DECIMALS = 2;

/**
 * Rounds a sum to the 15 digits of its largest term. Binary fractions have a remainder behind them, which would otherwise be all that is
 * left of 0.3 - 0.1 - 0.2.
 */
function roundSum(sum: number, largest: number): number {
  // whole numbers have no remainder, and this also removes the sign of -0
  if (Number.isInteger(sum)) return sum + 0;
  if (Math.abs(sum) < largest * 1e-12) return 0;
  const decimals = 14 - Math.floor(Math.log10(Math.max(largest, Math.abs(sum))));
  return Number(sum.toFixed(Math.min(Math.max(decimals, MINIMAL_DECIMALS), 100))) + 0;
}

/** Adds numbers one by one, and returns the same total as a calculation on paper. */
export function makeSum() {
  let sum = 0;
  let largest = 0;
  /** What the additions so far have rounded off. */
  let lost = 0;
  return {
    add(value: number) {
      const next = sum + value;
      const added = next - sum;
      lost += sum - (next - added) + (value - added);
      sum = next;
      largest = Math.max(largest, Math.abs(value));
    },
    getTotal: () => roundSum(sum + lost, largest),
  };
}

export function sumUp(values: readonly number[]): number {
  const { add, getTotal } = makeSum();
  for (const value of values) add(value);
  return getTotal();
}

/** Rounds the result of a calculation to 15 digits, since binary fractions are not exact behind them. Whole numbers are. */
export function roundResult(value: number): number {
  if (Number.isSafeInteger(value)) return value + 0;
  return Number(Math.abs(value) < 1e13 ? value.toPrecision(15) : value.toFixed(MINIMAL_DECIMALS)) + 0;
}
