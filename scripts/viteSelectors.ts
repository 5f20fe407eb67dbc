/** Splits a selector at its top-level separators. Also returns where the last part starts. */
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

/** Returns the number of ids, classes and tags. Undefined if it cannot be determined by counting. */
function specificityOf(compound: string): string | undefined {
  if (!/^(?:[a-z][\w-]*)?(?:[.#][\w-]+|\[[^\]]*\])*$/i.test(compound)) return undefined;
  const count = (pattern: RegExp) => compound.match(pattern)?.length ?? 0;
  return [count(/#[\w-]+/g), count(/\.[\w-]+|\[/g), count(/^[a-z]/i)].join();
}

/**
 * Splits a selector that ends in `:is(.a, .b)` into one selector for each option, if the meaning is the same. Browsers find rules by the
 * class
 * or tag at the end of the selector. Without one, they would test the rule against every element of the page.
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
