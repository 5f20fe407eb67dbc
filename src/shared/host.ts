/**
 * Says where the shared code runs. In the page and in the data SDK, dates are in the time zone of the device. The server calls
 * `runOnServer`, so that they are in the time zone of the user.
 */
export const host = { weAreOnTheClient: true };

export function runOnServer(): void {
  host.weAreOnTheClient = false;
}
