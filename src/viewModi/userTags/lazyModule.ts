/*
 * Registers the module for views of type USER_TAGS, together with the shared module it depends on.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.userTags',
  viewTypes: ['USER_TAGS'],
  dependencies: ['tavrin.viewModi.userViewShared'],
} satisfies LazyModule;
