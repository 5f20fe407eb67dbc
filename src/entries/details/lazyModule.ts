import type { LazyModule } from '../../framework/lazyModules';

/**
 * What the details of an entry are made of. Their services start with the page, under a module of the same name; this row brings
 * the rest.
 */
export default {
  name: 'tavrin.collection.entry',
  dependencies: ['tavrin.controls.values', 'tavrin.collection.entry.templates'],
  load: () => Promise.resolve(),
} satisfies LazyModule;
