/*
 * Tests the image pool and the image widgets against a fake $http whose answers the test releases
 * one by one. This control over the order makes it possible to fill the ten slots, to check what
 * is requested next, and to let an old answer arrive late. The record of requested sources is
 * emptied between steps, so that the next check covers new requests alone. The last test needs no
 * requests and replaces the services for backgrounds and static paths instead.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, kitInjector } from '../../testing/kit';
import '../pictures/later';
import './index';

let release = () => {};
afterEach(() => {
  release();
  vi.restoreAllMocks();
});

/** Simulates a server. The test calls `respond` to answer the first request for a source. */
function start() {
  // This list holds what is still unanswered, while asked also keeps what was answered, so a retry
  // appears there a second time.
  const requests: { src: string; settle: (isFound: boolean) => void }[] = [];
  const asked: string[] = [];
  // The fake server answers with the source as its data, so 'a' becomes 'blob:a' and the URL shows
  // which request it came from.
  vi.spyOn(URL, 'createObjectURL').mockImplementation((blob) => `blob:${blob}`);
  const injector = kitInjector({
    globals: { isMobileApp: false },
    $http: {
      get: (src: string) =>
        new Promise((resolve, reject) => {
          asked.push(src);
          requests.push({ src, settle: (isFound) => (isFound ? resolve({ data: src }) : reject(new Error(`no ${src}`))) });
        }),
    },
  });
  const respond = async (src: string, isFound = true) => {
    // A queued or retried request is sent some time later, so the answer has to wait for it.
    await vi.waitFor(() => expect(requests.map((request) => request.src)).toContain(src));
    requests
      .splice(
        requests.findIndex((request) => request.src === src),
        1,
      )[0]
      .settle(isFound);
  };
  return {
    injector,
    pool: injector.get('TavrinUiSrcPool'),
    respond,
    asked,
    takeAsked: () => asked.splice(0),
    show(markup: string, values = {}) {
      const page = draw(injector, markup, values);
      release = page.release;
      return page;
    },
  };
}

test('loads ten images at a time, sorted by priority; a failed one is retried once', async () => {
  const { pool, respond, asked, takeAsked } = start();
  const first = [...Array(10).keys()].map((index) => pool.load({ src: `${index}` }).catch((error) => error.message));
  // All ten slots are taken, so these four are queued as high, middle, low, low2: a higher
  // priority goes first, and equal ones keep their order.
  for (const [src, priority] of Object.entries({ low: 0, middle: 1, low2: 0, high: 2 })) pool.load({ src, priority });
  expect(takeAsked()).toHaveLength(10);

  await respond('0', false);
  await respond('0');
  expect(await first[0]).toBe('blob:0');
  // The retry of '0' uses the slot it already has, and 'high' gets that slot after the success.
  await vi.waitFor(() => expect(asked).toEqual(['0', 'high']));
  takeAsked();
  await respond('1', false);
  await respond('1', false);
  expect(await first[1]).toBe('no 1');
  for (const src of ['2', '3']) await respond(src);
  // The final failure of '1' frees its slot just as a success does, and 'middle' takes it. The
  // answers to '2' and '3' make room for the last two.
  await vi.waitFor(() => expect(asked).toEqual(['1', 'middle', 'low', 'low2']));
  takeAsked();
  expect(() => pool.load({ src: '' })).toThrow();
});

test('a result is cached on request, unless it failed', async () => {
  const { pool, respond, takeAsked } = start();
  pool.load({ src: 'a' });
  const kept = pool.load({ src: 'a', cacheResult: true });
  expect(pool.load({ src: 'a' })).toBe(kept);
  // The first load did not ask for caching, so the second sent its own request. The third got the
  // promise of the second.
  expect(takeAsked()).toEqual(['a', 'a']);

  const failing = pool.load({ src: 'b', cacheResult: true }).catch(() => 'failed');
  await respond('b', false);
  await respond('b', false);
  expect(await failing).toBe('failed');
  takeAsked();
  pool.load({ src: 'b' });
  expect(takeAsked()).toEqual(['b']);
});

test('an image that several rows request is loaded once, and removing a row does not cancel it for the others', async () => {
  const { pool, respond, takeAsked, show } = start();
  // These loads fill the ten slots, so the requests of the images below stay in the queue, where
  // they can still be dropped.
  for (const index of Array(10).keys()) pool.load({ src: `${index}` });
  const { element, scope, digest } = show(
    `<div>
      <img tav-if="isFirst$" tavrin-ui-src="face" />
      <img tavrin-ui-src="face" on-load="loaded(url)" />
      <img tav-if="isFirst$" tavrin-ui-src="gone" />
    </div>`,
    { isFirst$: ObservableValue(true), loaded: vi.fn() },
  );
  scope.isFirst$.setValue(false);
  digest();
  await vi.waitFor(() => expect(element.find('img')).toHaveLength(1));
  takeAsked();
  await respond('0');
  // The second free slot matters: if 'gone' were still in the queue, it would be requested now and
  // appear in the last check.
  await respond('1');
  await respond('face');
  await vi.waitFor(() => expect(element.find('img').attr('src')).toBe('blob:face'));
  expect(scope.loaded).toHaveBeenCalledWith('blob:face');
  expect(takeAsked()).toEqual(['face']);
});

test('an outdated image that arrives late does not replace the new one', async () => {
  const { respond, asked, takeAsked, show } = start();
  const { element, scope, digest } = show('<p tavrin-ui-background-src="{{src}}" observe-src="true" on-error="failed(error)"></p>', {
    src: 'old',
    failed: vi.fn(),
  });
  const shown = () => element[0].style.backgroundImage;
  const change = (src: string) => {
    scope.src = src;
    digest();
  };
  await vi.waitFor(() => expect(asked).toEqual(['old']));
  takeAsked();
  change('new');
  await respond('new');
  await vi.waitFor(() => expect(shown()).toBe('url("blob:new")'));
  await respond('old');
  // The source 'none' clears the background without a request, which is why it is missing from the
  // requested sources below.
  change('none');
  await vi.waitFor(() => expect(shown()).toBe('none'));
  change('broken');
  await respond('broken', false);
  await respond('broken', false);
  // Both attempts fail, but the error handler is called once.
  await vi.waitFor(() => expect(scope.failed).toHaveBeenCalledTimes(1));
  expect([shown(), takeAsked()]).toEqual(['none', ['new', 'broken', 'broken']]);
});

test('the illustration of an empty screen depends on the background', () => {
  const activeBackground$ = ObservableValue<any>({ isDark: true });
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { element, digest, ...page } = draw(
    kitInjector({
      $http: {},
      globals: { isMobileApp: false },
      BackgroundsService: { activeBackground$, isDarkBackground: ({ isDark }: any) => isDark },
      TavrinUrlService: { getStaticPath: (path: string) => `/static${path}` },
    }),
    `<div><tavrin-ui-placeholder-image resource="workspaces"></tavrin-ui-placeholder-image>
      <tavrin-ui-placeholder-image resource="unicorns"></tavrin-ui-placeholder-image></div>`,
  );
  release = page.release;
  // Here attr reads the first image found, which belongs to 'workspaces'. The unknown resource is
  // checked through its warning.
  expect(element.find('img').attr('src')).toBe('/static/images/dark/workspaces-placeholder.png');
  activeBackground$.setValue({ isDark: false });
  digest();
  expect(element.find('img').attr('src')).toBe('/static/images/light/workspaces-placeholder.png');
  expect(warn).toHaveBeenCalledWith('tavrinUiPlaceholderImage: No placeholder image found for resource.', 'unicorns');
  warn.mockRestore();
});
