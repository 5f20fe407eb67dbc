import type { LazyModuleConfiguration } from '../contracts';

/**
 * Returns the modules to load, each once, with dependencies before the modules that need them. Requested modules keep their order,
 * even if one depends on a later one. This also handles circular dependencies.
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
