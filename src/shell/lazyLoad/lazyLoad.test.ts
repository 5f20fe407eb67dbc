import { expect, test, vi } from 'vitest';
import type { DialogName } from '../contracts';
import '../../binding/sharedConstants';
import { lazyModules } from '../../framework/lazyModules';
import { lazyModule } from '../../framework/modules';
import { testInjector } from '../../framework/testing';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { LazyModuleConfiguration } from '../contracts';
import '../sdkClient/globals';
import './lazyLoad';
import './lazyModules';
import { loadFilesIntoDocument } from './loadIntoDocument';
import { moduleLoadOrder } from './loadOrder';

const table: Record<string, string[]> = { a: ['b'], b: ['c'], c: [], left: ['c'], right: ['c'], one: ['two'], two: ['one'] };
const find = (name: string) => table[name] && ({ name, files: [], dependencies: table[name] } satisfies LazyModuleConfiguration);

test.each([
  ['a', 'c b a'],
  ['left right', 'c left right'],
  ['one', 'two one'],
  ['a b', 'a c b'],
])('%s loads %s', (requested, order) => {
  const names = moduleLoadOrder(requested.split(' '), find).map(({ name }) => name);
  expect(names.join(' ')).toBe(order);
});

const modules = (names: string[]) => names.map((name) => ({ name, files: [], dependencies: [] }));

function makeLoader(names: string[], { screen = '', isOnline = true } = {}) {
  const openErrorDialog = vi.fn();
  const injector = testInjector({
    modules: ['kelbro.globals', 'tavrin.lazyLoad', 'kelbro.utils'],
    provide: {
      $state: { current: { name: screen } },
      ErrorDialogService: { openErrorDialog },
      TavrinLazyModules: { modules: modules(names), viewModuleNames: {} },
      TavrinStore: { isOnline: () => isOnline },
    },
  });
  return { injector, openErrorDialog, loader: injector.get('tavrinLazyLoad') };
}

test('a dialog is loaded with its module, once', async () => {
  const load = vi.fn(async () => {
    (lazyModule('test.dialogs') as any).value('TestDialog', (params: object) => ({ opened: params }));
  });
  lazyModules.push({ name: 'test.dialogs', load });
  const { injector, loader } = makeLoader(['test.dialogs']);
  const starts = vi.fn();
  injector.get('$rootScope').$on('tavrin-lazy-load-start', starts);

  const TestDialog = loader.makeDialog('test.dialogs', 'TestDialog' as DialogName) as (params?: object) => Promise<unknown>;
  expect(await TestDialog({ id: 1 })).toEqual({ opened: { id: 1 } });
  expect(await TestDialog()).toEqual({ opened: undefined });
  expect(starts).toHaveBeenCalledTimes(2);
});

test('shows a failure once, but not for prevented loads and unknown modules', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  lazyModules.push({ name: 'test.broken', load: () => Promise.reject(new Error('no network')) });
  const { injector, loader, openErrorDialog } = makeLoader(['test.broken']);

  await expect(loader.load(['test.broken', 'test.unknown'])).rejects.toThrow('The lazy module "test.unknown" could not be found.');
  const allow = injector.get('$rootScope').$on('tavrin-lazy-load-start', (event) => event.preventDefault());
  await expect(loader.load('test.broken')).rejects.toThrow('Lazy loading was prevented');
  expect([errors.mock.calls, openErrorDialog.mock.calls]).toEqual([[], []]);

  allow();
  await expect(loader.load('test.broken')).rejects.toThrow('no network');
  expect(openErrorDialog.mock.calls).toEqual([[{ error: TavrinErrorCodes.UNKNOWN_ERROR }]]);
  errors.mockRestore();
});

test('after a failure the user returns to the open screen, and the caller does not report it again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  lazyModules.push({ name: 'test.lost', load: () => Promise.reject(new Error('no network')) });
  const { loader, openErrorDialog } = makeLoader(['test.lost'], { screen: 'list', isOnline: false });
  openErrorDialog.mockImplementation(({ onBack }) => Promise.resolve().then(onBack));
  expect(await loader.load('test.lost').catch((reason) => [reason])).toEqual([undefined]);
  expect(openErrorDialog.mock.calls[0][0].error).toBe(TavrinErrorCodes.NOT_AVAILABLE_OFFLINE);
  vi.restoreAllMocks();
});

test('loads files one after another into another document if a module requires it', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const frame = document.createElement('iframe');
  document.body.append(frame);
  const doc = frame.contentDocument!;
  const script = (name: string) => `data:text/javascript,(window.loaded||=[]).push('${name}')//.js`;
  const missing = 'http://localhost:1/missing.css';

  const files = [script('first'), 'notes.txt', script('second'), missing, script('never')];
  await expect(loadFilesIntoDocument(doc, [{ name: 'a', dependencies: [], files, serie: true }])).rejects.toThrow(
    'missing.css could not be loaded.',
  );
  expect((frame.contentWindow as any).loaded).toEqual(['first', 'second']);
  expect(warn).toHaveBeenCalledExactlyOnceWith('Invalid file:', 'notes.txt');

  frame.remove();
  warn.mockRestore();
});
