/*
 * Registers the agenda module for its view type, with its shared dependency.
 */
import type { LazyModule } from '../../framework/lazyModules';

export default {
  name: 'tavrin.viewModi.userAgenda',
  viewTypes: ['USER_AGENDA'],
  dependencies: ['tavrin.viewModi.userViewShared'],
} satisfies LazyModule;
