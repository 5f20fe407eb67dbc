import { afterAll, expect, test, vi } from 'vitest';
import { startApp } from '../../../tests/fixtures/app';
import { installDesktopBridge } from '../../../tests/fixtures/shells';
import type { FileRecord } from '../../shared/records';
import { showUnreadCount } from './badgeIcon';
import { buildApplicationMenu } from './menuEntries/menuEntries';

const { bridge, calls } = installDesktopBridge();
const app = await startApp();
const desktop = app.get('TavrinDesktopService');
afterAll(() => void Reflect.deleteProperty(window, 'tavrinElectron'));

test.each([
  ['1.1.0', false, false],
  ['1.1.1', false, true],
  ['2.1.2', false, true],
  ['2.1.3', true, true],
  ['2.10', true, true],
  [undefined, false, false],
])('a shell of version %s: is the latest %s, shows PDF files %s', (version, isLatest, showsPdf) => {
  bridge.version = version;
  expect([desktop.isLatestVersion(), desktop.canPreviewPDFInIframe()]).toEqual([isLatest, showsPdf]);
});

test('signing in through a provider returns to the local server, whatever the query contains', async () => {
  await desktop.authenticateThirdParty({ url: 'https://a.example/auth', query: { redirectUrl: 'x', language: 'en' }, nextState: 'index' });
  expect(calls.openUrl.at(-1)).toEqual([
    'https://a.example/auth?redirectUrl=http%3A%2F%2F127.0.0.1%3A5000%2F%3FnextState%3Dindex&language=en',
  ]);
});

test('a failed download shows an error toast and rejects', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  bridge.download = () => Promise.reject(new Error('No space'));
  await expect(desktop.downloadFile({ id: 1 } as FileRecord).promise).rejects.toThrow('No space');
  expect(app.get('ToastService').toasts$.getValue().at(-1)).toMatchObject({ type: 'error', message: 'The file could not be downloaded.' });
});

test.each([
  [{ macos: true }, 'Tavrin', false, 'close'],
  [{ windows: true }, 'File', true, 'quit'],
])('the application menu with %o', async (is, first, hasSettingsInFile, last) => {
  const menus = await buildApplicationMenu(app.get('$injector'), { is });
  const fileMenu = menus.find(({ label }) => label === 'File')!.submenu!;
  expect([menus[0].label, fileMenu.some(({ label }) => label === 'Settings'), fileMenu.at(-1)?.role]).toEqual([
    first,
    hasSettingsInFile,
    last,
  ]);
});

test('on Windows the number of unread notifications is shown as an image on the taskbar button', () => {
  for (const count of [0, 1, 100]) showUnreadCount({ ...bridge, is: { windows: true } }, count);
  const picture = expect.stringMatching(/^data:image\/png/);
  expect(calls.setOverlayIcon).toEqual([
    [null, ''],
    [picture, '1 notification'],
    [picture, '100 notifications'],
  ]);
});
