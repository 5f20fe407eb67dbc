import { type Moment, moment } from '../../shared/dateTime';
import type { ReadOnlyObservableValue } from '../contracts';
import { ObservableValue } from '../observableValue';
import { onScopeEnd } from '../scopeEnd';
import { onNewDay } from './newDay';

const startOfToday = () => moment().startOf('day');

/** Returns the start of the current day in the user's time zone. Screens stay open overnight, so derive everything from it that depends on the date. */
export function followToday(scope: angular.IScope): ReadOnlyObservableValue<Moment> {
  const today$ = ObservableValue(startOfToday());
  onScopeEnd(
    scope,
    onNewDay(() => scope.$apply(() => today$.setValue(startOfToday()))),
  );
  return today$.readOnly();
}
