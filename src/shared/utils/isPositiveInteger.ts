/** True for whole numbers from 0 upwards. */
export const isPositiveInteger = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 0;
