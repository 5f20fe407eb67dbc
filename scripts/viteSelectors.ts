/** The parts of a selector between its top-level separators, and where the last one starts. */
function splitAtTop(selector: string, isSeparator: (character: string) => boolean): string[] {
  const parts = [''];
  let depth = 0;
  for (const character of selector) {
    if ('(['.includes(character)) depth += 1;
    if (')]'.includes(character)) depth -= 1;
    if (depth === 0 && isSeparator(character)) parts.push('');
    else parts[parts.length - 1] += character;
  }
  return parts;
}

/** How many ids, classes and tags; undefined where that takes more than counting. */
function specificityOf(compound: string): string | undefined {
  if (!/^(?:[a-z][\w-]*)?(?:[.#][\w-]+|\[[^\]]*\])*$/i.test(compound)) return undefined;
  const count = (pattern: RegExp) => compound.match(pattern)?.length ?? 0;
  return [count(/#[\w-]+/g), count(/\.[\w-]+|\[/g), count(/^[a-z]/i)].join();
}

/**
 * Browsers look rules up by the class or tag at the end of a selector. One that ends in `:is(.a, .b)` has neither, and would be
 * tried on every element of the page: it becomes one selector for each choice, where that means the same.
 */
export function spreadSelector(selector: string): string[] {
  const compound = splitAtTop(selector, (character) => ' >+~'.includes(character)).at(-1)!;
  const [, list, rest] = /^:is\(((?:[^()]|\([^()]*\))*)\)((?:::?[\w-]+|\[[^\]]*\])*)$/.exec(compound) ?? [];
  if (!list) return [selector];
  const choices = splitAtTop(list, (character) => character === ',').map((choice) => choice.trim());
  const specificities = new Set(choices.map(specificityOf));
  if (specificities.size > 1 || specificities.has(undefined)) return [selector];
  const before = selector.slice(0, selector.length - compound.length);
  return choices.map((choice) => `${before}${choice}${rest}`);
}

export const spreadSelectors = () => ({
  postcssPlugin: 'tavrin-spread-selectors',
  Rule(rule: { selectors: string[] }) {
    const spread = rule.selectors.flatMap(spreadSelector);
    if (spread.length > rule.selectors.length) rule.selectors = spread;
  },
});
