import chunks from 'virtual:tavrin:dialogs';
import type { LazyModule } from '../../framework/lazyModules';

/** The files of all areas that end in `.dialogs.ts`. Only the areas that register the wanted names are fetched; all without names. */
export default {
  name: 'tavrin.dialogs',
  load: (wanted = []) =>
    Promise.all(chunks.filter(({ names }) => wanted.length === 0 || wanted.some((name) => names.includes(name))).map(({ load }) => load())),
} satisfies LazyModule;
