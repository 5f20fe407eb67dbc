import { inject } from '../framework/injectables';
import { module } from '../framework/modules';

/** Returns the plural of a unit if necessary, such as "minutes" for "minute" and 5. */
module('tavrin.reminders').filter(
  'formatDurationUnit',
  inject([], () => (unit: string, count: number) => (Math.abs(count) === 1 ? unit : `${unit}s`)),
);
