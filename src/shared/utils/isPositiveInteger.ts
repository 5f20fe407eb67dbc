/** Also true for 0. */
export const isPositiveInteger = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 0;
