const eventNames = ['keydown', 'pointerdown', 'wheel', 'touchmove', 'scroll'] as const;
const betweenReports = 500;

/** Calls the function at the first activity, then at most twice a second. */
export function onUserActivity(callback: () => void) {
  let latest = Number.NEGATIVE_INFINITY;
  function report({ timeStamp }: Event) {
    if (timeStamp - latest < betweenReports) return;
    latest = timeStamp;
    callback();
  }
  for (const name of eventNames) window.addEventListener(name, report, { capture: true, passive: true });
}
