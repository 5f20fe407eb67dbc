import type { LazyModule } from '../../framework/lazyModules';

/**
 * Contains the files of all areas that end in `.dialogs.ts`. Only loads the areas that register the requested names, or all areas if
 * there are none.
 */
export default {
  name: 'tavrin.dialogs',
  async load(wanted = []) {
    const { dialogs } = await import('virtual:tavrin:lazyFiles');
    const needed = dialogs.filter(({ names }) => wanted.length === 0 || wanted.some((name) => names.includes(name)));
    return Promise.all(needed.map(({ load }) => load()));
  },
} satisfies LazyModule;
