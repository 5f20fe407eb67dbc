const eventNames = ['keydown', 'pointerdown', 'wheel', 'touchmove', 'scroll'] as const;
const betweenReports = 500;

/** Tells at once, then at most twice a second. */
export function onUserActivity(tell: () => void) {
  let latest = Number.NEGATIVE_INFINITY;
  function report({ timeStamp }: Event) {
    if (timeStamp - latest < betweenReports) return;
    latest = timeStamp;
    tell();
  }
  for (const name of eventNames) window.addEventListener(name, report, { capture: true, passive: true });
}
