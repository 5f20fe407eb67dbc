import { type Moment, moment } from '../../shared/dateTime';
import type { ReadOnlyObservableValue } from '../contracts';
import { ObservableValue } from '../observableValue';
import { onScopeEnd } from '../scopeEnd';

/** Short, because a timer that was set for midnight would be late after the computer has slept. */
const CHECK_INTERVAL_MS = 10_000;

/** Returns the start of the current day in the user's time zone. Screens stay open overnight, so derive everything from it that depends on the date. */
export function followToday(scope: angular.IScope): ReadOnlyObservableValue<Moment> {
  const today$ = ObservableValue(moment().startOf('day'));
  const timer = setInterval(() => {
    const today = moment().startOf('day');
    if (!today.isSame(today$.getValue())) scope.$apply(() => today$.setValue(today));
  }, CHECK_INTERVAL_MS);
  onScopeEnd(scope, () => clearInterval(timer));
  return today$.readOnly();
}
