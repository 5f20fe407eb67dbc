/**
 * Where the shared library runs. On the page and in the data SDK dates are those of the device; a service process
 * calls `runOnServer` when it starts, and dates are those of the user's time zone.
 */
export const host = { weAreOnTheClient: true };

export function runOnServer(): void {
  host.weAreOnTheClient = false;
}
