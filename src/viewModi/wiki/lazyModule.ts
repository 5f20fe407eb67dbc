import type { LazyModule } from '../../framework/lazyModules';

/** A list as a book: each entry is a page, written in one of its text fields. */
export default { name: 'tavrin.viewModi.wiki', viewTypes: ['WIKI'], dependencies: ['tavrin.controls.richTextEditor'] } satisfies LazyModule;
