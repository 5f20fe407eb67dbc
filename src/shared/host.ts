/**
 * Says where the shared code runs. In the page and in the data SDK, dates are in the time zone of the device. The server calls
 * `runOnServer`, so that they are in the time zone of the user, or in that of a visitor's device.
 */
export const host = { weAreOnTheClient: true, visitorsTimezone: undefined as string | undefined };

export function runOnServer(visitorsTimezone?: string): void {
  Object.assign(host, { weAreOnTheClient: false, visitorsTimezone });
}
