export const median = (times: readonly number[]) => [...times].sort((one, other) => one - other)[times.length >> 1];

/** Returns the duration in milliseconds. */
export async function time(run: () => unknown): Promise<number> {
  const started = performance.now();
  await run();
  return performance.now() - started;
}

/** Runs `measure` for each round, and returns the median of the results. */
export async function medianOf(rounds: number, measure: (round: number) => Promise<number>): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < rounds; round++) times.push(await measure(round));
  return median(times);
}

/** Returns the median of each measure. They take turns, so that a busy machine affects all equally. */
export async function mediansInTurn<Name extends string>(
  rounds: number,
  measures: Record<Name, (round: number) => Promise<number>>,
): Promise<Record<Name, number>> {
  const times = new Map(Object.keys(measures).map((name) => [name, [] as number[]]));
  for (let round = 0; round < rounds; round++) for (const [name, list] of times) list.push(await measures[name as Name](round));
  return Object.fromEntries([...times].map(([name, list]) => [name, median(list)])) as Record<Name, number>;
}
