const resolve = (timeZone?: string) => new Intl.DateTimeFormat('en', { timeZone }).resolvedOptions().timeZone;

/** The name of the zone in which the device is. */
export const getOwnTimezone = () => resolve();

/** The name as it is written, if there is such a zone. An older name of a zone stays. */
export function findTimezone(name: string): string | null {
  try {
    const known = resolve(name);
    return known.toLowerCase() === name.toLowerCase() ? known : name;
  } catch {
    return null;
  }
}
