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

/** The median of each measure. They take turns, so that a busy machine slows all alike. */
export async function mediansInTurn<Name extends string>(
  rounds: number,
  measures: Record<Name, (round: number) => Promise<number>>,
): Promise<Record<Name, number>> {
  const times = new Map(Object.keys(measures).map((name) => [name, [] as number[]]));
  for (let round = 0; round < rounds; round++) for (const [name, list] of times) list.push(await measures[name as Name](round));
  return Object.fromEntries([...times].map(([name, list]) => [name, median(list)])) as Record<Name, number>;
}
