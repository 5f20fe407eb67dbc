const resolve = (timeZone?: string) => new Intl.DateTimeFormat('en', { timeZone }).resolvedOptions().timeZone;

/** Returns the name of the device's time zone. */
export const getOwnTimezone = () => resolve();

/** Returns the name of the time zone with the correct spelling, if it exists. Outdated names are kept. */
export function findTimezone(name: string): string | null {
  try {
    const known = resolve(name);
    return known.toLowerCase() === name.toLowerCase() ? known : name;
  } catch {
    return null;
  }
}

/** Returns the name of a time zone as users read it: "New York" for "America/New_York". */
export const getTimezoneName = (timezone: string | null | undefined): string =>
  (timezone ?? 'UTC').replace(/^.*\//, '').replaceAll('_', ' ');
