import { inject } from '../../framework/injectables';
import { lazyModules } from '../../framework/lazyModules';
import { module } from '../../framework/modules';
import { CODES } from '../../shared/records';
import type { TavrinLazyModules } from '../contracts';

module('tavrin.libraries').factory(
  'TavrinLazyModules',
  inject(
    [],
    (): TavrinLazyModules => ({
      modules: lazyModules.map(({ name, files = [], dependencies = [], appTypes, serie }) => ({
        name,
        files,
        dependencies,
        appTypes,
        serie,
      })),
      viewModuleNames: Object.fromEntries(
        lazyModules.flatMap(({ name, viewTypes = [] }) => viewTypes.map((type) => [CODES.viewTypes[type], name])),
      ),
    }),
  ),
);
