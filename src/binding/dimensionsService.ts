/*
 * Publishes the inner size of the window as a read-only observable. It is measured when the
 * service is created, and again on each resize or orientation change once `init` has been called.
 */
import { inject } from '../framework/injectables';
import { jQuery } from '../framework/jquery';
import { module } from '../framework/modules';
import type { DimensionsService } from './contracts';
import { ObservableValue } from './observableValue';

const measure = () => ({ width: window.innerWidth, height: window.innerHeight });

module('kelbro.utils').factory(
  'DimensionsService',
  inject([], (): DimensionsService => {
    const app$ = ObservableValue(measure());
    return {
      app$: app$.readOnly(),
      init: () => void jQuery(window).on('resize.DimensionsService orientationchange.DimensionsService', () => app$.setValue(measure())),
    };
  }),
);
