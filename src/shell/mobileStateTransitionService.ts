/*
 * Holds one shared flag for a running state transition, which start and done set and others can
 * only read or observe.
 */
import { ObservableValue } from '../binding/observableValue';
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { MobileStateTransitionService } from './contracts';

module('kelbro').factory(
  'MobileStateTransitionService',
  inject([], (): MobileStateTransitionService => {
    const inProgress$ = ObservableValue<boolean>(false);

    return {
      inProgress$: inProgress$.readOnly(),
      // Calls are not counted: a single done ends the transition, even after several starts.
      start: () => inProgress$.setValue(true),
      done: () => inProgress$.setValue(false),
    };
  }),
);
