import { createServer } from 'vite';

export const environment = 'node';

const MINUTE = 60_000;

/** Lets two hundred clients edit a list for a minute, checks that nothing is lost, and then measures requests for a long list. */
export default async () => {
  // the server finds its routes in the same way as in the build
  const vite = await createServer({ server: { middlewareMode: true }, appType: 'custom', logLevel: 'error' });
  const { ask, editTogether, makeList, startWith, uuid } = (await vite.ssrLoadModule(
    '/service/testing.ts',
  )) as typeof import('../service/testing');
  const [service, ada] = await startWith('Ada');
  const started = performance.now();
  const result = await editTogether(ada, await makeList(ada), { isOver: () => performance.now() - started > MINUTE });

  const long = await makeList(ada, [{ name: 'Number', elementcategory: 2 }]);
  const entries = Array.from({ length: 10_000 }, (_, index) => ({ uuid: uuid(), [long.title]: `Entry ${index}` }));
  const time = async (run: () => Promise<unknown>) => {
    const begin = performance.now();
    await run();
    return performance.now() - begin;
  };
  const making = await time(() => ask(ada, 'POST', `${long.path}/entries-bulk`, entries));
  const page = { filter: null, limit: 100 };
  await ask(ada, 'POST', `${long.path}/entries/filter/list`, page);
  const reading = await time(() => ask(ada, 'POST', `${long.path}/entries/filter/list`, page));
  const [{ uuid: id }] = entries;
  const changing = await time(() => ask(ada, 'PUT', `${long.path}/entries/${id}`, { [long.title]: 'Changed' }));
  await service.close();
  await vite.close();
  return {
    'changes a second': result.accepted / ((performance.now() - started) / 1000),
    'changes lost': result.lost,
    'stamps given twice': result.doubleStamps,
    'make 10,000 entries, ms': making,
    'first page of them, ms': reading,
    'change one of them, ms': changing,
  };
};
