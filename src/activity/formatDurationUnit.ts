import { inject } from '../framework/injectables';
import { module } from '../framework/modules';

/** "minute" and 5: "minutes". */
module('tavrin.reminders').filter(
  'formatDurationUnit',
  inject([], () => (unit: string, count: number) => (Math.abs(count) === 1 ? unit : `${unit}s`)),
);
