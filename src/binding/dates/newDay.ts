import type { Unsubscribe } from '../contracts';

/** Short, because a timer that was set for midnight would be late after the computer has slept. */
const CHECK_INTERVAL_MS = 10_000;

const observers = new Set<() => void>();
// without the date library, which the first screen does not load
const readDay = () => new Date().toDateString();
let lastDay: string;
let timer: ReturnType<typeof setInterval>;

function check() {
  const day = readDay();
  if (day === lastDay) return;
  lastDay = day;
  for (const observer of [...observers]) observer();
}

/** Calls back after each midnight, outside of the digest. One clock serves all observers. */
export function onNewDay(callback: () => void): Unsubscribe {
  // the same function may be passed twice
  const observer = () => callback();
  if (observers.size === 0) {
    lastDay = readDay();
    timer = setInterval(check, CHECK_INTERVAL_MS);
  }
  observers.add(observer);
  return () => {
    observers.delete(observer);
    if (observers.size === 0) clearInterval(timer);
  };
}
