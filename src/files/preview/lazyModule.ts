import type { LazyModule } from '../../framework/lazyModules';

/** Full-screen previews of stored files and of blobs, with the file's entry as a card. */
export default { name: 'tavrin.filePreviewDialog', dependencies: ['tavrin.collection.entry'] } satisfies LazyModule;
