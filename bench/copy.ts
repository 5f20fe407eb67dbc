import { produceState } from '../src/shared/produceState';

export const environment = 'node';

/** Measures copying a map of 10,000 records for a single change. This cost is the reason why queued changes are applied together. */
export default async () => {
  const entries = Object.fromEntries(Array.from({ length: 10_000 }, (_, index) => [`entry-${index}`, { index, title: 'Entry' }]));
  const median = (run: () => void) => {
    const times = Array.from({ length: 50 }, () => {
      const started = performance.now();
      run();
      return performance.now() - started;
    });
    return times.sort((a, b) => a - b)[25]!;
  };
  const bare = median(() => void { ...entries, 'entry-5': { ...entries['entry-5'], title: 'Changed' } });
  const produced = median(
    () =>
      void produceState(entries, (draft) => {
        draft['entry-5']!.title = 'Changed';
      }),
  );
  return { 'bare copy of 10,000 keys, ms': bare, 'copy-on-write beside it': produced / bare };
};
