import type { LazyModuleConfiguration } from '../contracts';

/**
 * The modules that one call loads: dependencies before those that need them, each once. Requested modules keep the order
 * in which they were named, also when one needs a later one; that also ends circles.
 */
export function moduleLoadOrder(
  requested: readonly string[],
  find: (name: string) => LazyModuleConfiguration | undefined,
): LazyModuleConfiguration[] {
  const placed = new Set(requested);

  const orderOf = (names: readonly string[]): LazyModuleConfiguration[] =>
    names.flatMap((name) => {
      const found = find(name);
      if (!found) throw new Error(`The lazy module "${name}" could not be found.`);
      const needed = found.dependencies.filter((dependency) => !placed.has(dependency));
      for (const dependency of needed) placed.add(dependency);
      return [...orderOf(needed), found];
    });

  return orderOf([...placed]);
}
