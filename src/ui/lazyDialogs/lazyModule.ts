import chunks from 'virtual:tavrin:dialogs';
import type { LazyModule } from '../../framework/lazyModules';

/**
 * Contains the files of all areas that end in `.dialogs.ts`. Only loads the areas that register the requested names, or all areas if
 * there are none.
 */
export default {
  name: 'tavrin.dialogs',
  load: (wanted = []) =>
    Promise.all(chunks.filter(({ names }) => wanted.length === 0 || wanted.some((name) => names.includes(name))).map(({ load }) => load())),
} satisfies LazyModule;
