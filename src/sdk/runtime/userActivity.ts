/** The time in ms after the last input during which the user still counts as active. */
const STRETCH = 1000;

/** Tracks whether a user is active in one of the pages. Background tasks then pause, so that they do not slow down the pages. */
export function makeUserActivity(now = () => performance.now()) {
  let latest = Number.NEGATIVE_INFINITY;
  return {
    onUserActivity() {
      latest = now();
    },
    isUserActive: () => now() - latest < STRETCH,
  };
}
