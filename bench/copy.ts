import { produceState } from '../src/shared/produceState';

export const environment = 'node';

/** What a change of one record costs that copies the whole map of 10,000: why queued changes are applied in one step. */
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
