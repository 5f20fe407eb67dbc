import type { LazyModule } from '../../framework/lazyModules';

/** The editor of texts in their three types. Whoever shows one loads this first. */
export default {
  name: 'tavrin.controls.richTextEditor',
  dependencies: ['tavrin.markdown.plugins'],
} satisfies LazyModule;
