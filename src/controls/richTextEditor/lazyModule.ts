import type { LazyModule } from '../../framework/lazyModules';

/** The editor for all three text types. Load this module before showing one. */
export default {
  name: 'tavrin.controls.richTextEditor',
  dependencies: ['tavrin.markdown.plugins'],
} satisfies LazyModule;
