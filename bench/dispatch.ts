import { startState } from '../src/sdk/actions/optimisticState/testState';

const QUEUED = 100;
const ROUNDS = 51;

const makeEntry = (index: number) => ({
  uuid: `entry-${index}`,
  title: `Entry ${index}`,
  ...Object.fromEntries(Array.from({ length: 20 }, (_, field) => [`field${field}`, { value: `${field} of ${index}` }])),
});

/** `run` may answer when it was done, if it goes on after that. */
async function median(run: () => unknown) {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    const started = performance.now();
    const ended = await run();
    times.push((typeof ended === 'number' ? ended : performance.now()) - started);
  }
  return times.sort((a, b) => a - b)[Math.floor(ROUNDS / 2)];
}

/** From the dispatch of a change until the pages are told, with changes of other entries waiting in the queue. */
async function measureDispatch(entryCount: number) {
  let toldAt = 0;
  const onEvent = () => {
    toldAt = performance.now();
  };
  const { hold, dispatch, events, inMemoryDb, state } = startState({ store: indexedDB, isOnline: false, onEvent });
  await inMemoryDb.update('WORKSPACE', { id: 1 }, { id: 1, lists: [{ id: 1, workspaceId: 1 }] } as any);
  await hold(...Array.from({ length: entryCount }, (_, index) => makeEntry(index)));
  const keep = (synchronization: object | null) =>
    inMemoryDb.update('LIST_SYNCHRONIZATION', { listId: 1 }, synchronization as any, { forcePersist: true });
  for (let index = 0; index < QUEUED; index++) await dispatch('UPDATE', `entry-${index + 10}`, { title: 'Waiting' });

  // what the service sends makes the whole queue apply again
  const merged = await median(() => inMemoryDb.update('LIST_ENTRY', { listId: 1, uuid: 'entry-7' }, { listId: 1, ...makeEntry(7) }));

  // a list that is kept for times without a connection
  await keep({ listId: 1, wasSynchronizedAtLeastOnce: true });
  const change = async () => {
    const told = events.length;
    await dispatch('UPDATE', `entry-${told % 5}`, { title: `Changed ${told}` });
    if (events.length !== told + 1) throw new Error('The pages were not told.');
  };
  const dispatched = await median(async () => {
    await change();
    return toldAt;
  });
  const answered = await median(change);
  const entries = state.getData().entriesPerList[1];
  const bareCopy = await median(() => ({ ...entries, 'entry-5': { ...entries['entry-5'], title: 'Changed' } }));
  await state.clearQueue();
  await keep(null);
  return { dispatched, answered, merged, bareCopy };
}

async function measureRoundTrip() {
  const worker = new Worker(URL.createObjectURL(new Blob(['onmessage = ({ data }) => postMessage(data)'])));
  const roundTrip = await median(
    () =>
      new Promise((resolve) => {
        worker.onmessage = resolve;
        worker.postMessage({ type: 'dispatchRequest', params: makeEntry(1) });
      }),
  );
  worker.terminate();
  return roundTrip;
}

export default async () => {
  const few = await measureDispatch(1_000);
  const many = await measureDispatch(10_000);
  const roundTrip = await measureRoundTrip();
  return {
    'dispatch to event, 10,000 entries and 100 queued changes, ms': many.dispatched,
    'beside the bare copy-on-write change of one record': many.dispatched / many.bareCopy,
    'beside a bare message round trip to a worker': many.dispatched / roundTrip,
    'beside the same with 1,000 entries': many.dispatched / few.dispatched,
    'dispatch to answer, which waits for the offline store, ms': many.answered,
    'a change that the service sends, with the queue applied again, ms': many.merged,
    'that beside 1,000 entries': many.merged / few.merged,
  };
};
