/** For how many milliseconds after a key, a press or a turn of the wheel the user is taken to go on. */
const STRETCH = 1000;

/** Tracks whether a user is active in one of the pages. Background work then leaves the processor and the disk to them. */
export function makeUserActivity(now = () => performance.now()) {
  let latest = Number.NEGATIVE_INFINITY;
  return {
    onUserActivity() {
      latest = now();
    },
    isUserActive: () => now() - latest < STRETCH,
  };
}
