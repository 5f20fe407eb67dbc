export const median = (times: readonly number[]) => [...times].sort((one, other) => one - other)[times.length >> 1];

/** In milliseconds. */
export async function time(run: () => unknown): Promise<number> {
  const started = performance.now();
  await run();
  return performance.now() - started;
}

/** The median of what `measure` returns, one round after the other. */
export async function medianOf(rounds: number, measure: (round: number) => Promise<number>): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < rounds; round++) times.push(await measure(round));
  return median(times);
}
