import { ObservableValue } from '../../binding/observableValue';
import { moment } from '../../shared/dateTime';

const tickMilliseconds = 10_000;
let followers = 0;
let timer: ReturnType<typeof setInterval> | undefined;

/** The current time for the due dates of all cards. The clock stops while there are no cards. */
export const now$ = ObservableValue(moment());

export function keepClockRunning(): () => void {
  if (followers === 0) {
    now$.setValue(moment());
    timer = setInterval(() => now$.setValue(moment()), tickMilliseconds);
  }
  followers += 1;
  return () => {
    followers -= 1;
    if (followers === 0) clearInterval(timer);
  };
}
