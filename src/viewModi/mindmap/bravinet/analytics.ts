/** Tavrin contains no analytics. This code only does something on pages that have set up the command queue. */
const getQueue = () => (window as { analyticsQueue?: string[][] }).analyticsQueue;

export function trackEvent(category: string, action: string, label?: string) {
  getQueue()?.push(['_trackEvent', category, action, ...(label ? [label] : [])]);
}

export function trackError({ message, filename, lineno }: ErrorEvent) {
  trackEvent('Error Log', message, `${filename}_${lineno}`);
}
