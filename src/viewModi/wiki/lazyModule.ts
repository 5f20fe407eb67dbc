import type { LazyModule } from '../../framework/lazyModules';

/** Shows a list as a book, in which each entry is a page, written in one of its text fields. */
export default { name: 'tavrin.viewModi.wiki', viewTypes: ['WIKI'], dependencies: ['tavrin.controls.richTextEditor'] } satisfies LazyModule;
