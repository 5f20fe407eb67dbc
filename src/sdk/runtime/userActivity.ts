/** For how many milliseconds after a key, a press or a turn of the wheel the user is taken to go on. */
const STRETCH = 1000;

/** Whether a user is at work in one of the pages. What nobody waits for then leaves him the processor and the disk. */
export function makeUserActivity(now = () => performance.now()) {
  let latest = Number.NEGATIVE_INFINITY;
  return {
    onUserActivity() {
      latest = now();
    },
    isUserActive: () => now() - latest < STRETCH,
  };
}
