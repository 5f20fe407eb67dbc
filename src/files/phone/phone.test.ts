/*
 * Runs the phone services against a fake shell and checks what they ask of it. `start` installs
 * the shell and builds an injector with a few replaced services, and `calls` records what reached
 * the shell. The cases cover downloads and their messages, photos and printing, push
 * notifications, updates, the status bar, quick actions and shared content. Several of them depend
 * on timing, so the order of their steps matters.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { installPhoneShell } from '../../../tests/fixtures/shells';
import { ObservableValue } from '../../binding/observableValue';
import '../../binding/testing/all';
import { testInjector } from '../../framework/testing';
import type { FileRecord } from '../../shared/records';
import './index';
import { mobileShortcutsRun } from './runQuickActions';
import { takeSharedContent } from './runSharedContent';

// Removes the shell from the window, so that no test sees the one of the test before.
afterEach(() => {
  Reflect.deleteProperty(window, 'tavrinPhone');
});

/**
 * Begins signed out. `provide` is spread last, so a test replaces a default service as a whole:
 * one that passes its own `TavrinUrlService` loses `fileUrl` unless it repeats it.
 */
function start(platform: string, provide: object = {}, version?: string) {
  const fake = installPhoneShell({ platform, version });
  const isSignedIn$ = ObservableValue<boolean>(false);
  const injector = testInjector({
    modules: ['tavgular', 'tavrin.mobile'],
    provide: {
      globals: { isMobileApp: true },
      mobileAppIsPaused$: ObservableValue(false),
      AuthenticationService: { isGuest: () => !isSignedIn$.getValue(), onChange: (call: () => void) => isSignedIn$.onChange(call) },
      TavrinMobileService: { isIOS: () => platform === 'iOS', isAndroid: () => platform === 'Android' },
      TavrinUrlService: { fileUrl: ({ fileId }: { fileId: number }) => `/files/${fileId}`, runAfterCurrentStateTransition: setTimeout },
      ...provide,
    },
  });
  return { ...fake, injector, isSignedIn$ };
}

/**
 * The name tries to leave its folder. The slash becomes '_' and the space is encoded, which gives
 * '.._a%20b.txt'.
 */
const file = { id: 7, uuid: 'u1', fileName: '../a b.txt', mimetype: 'text/plain' } as FileRecord;

test("a file is downloaded once, stays inside its cache folder, and opens in the system's viewer", async () => {
  const get = vi.fn(async () => ({ data: new Blob(['text']) }));
  const { injector, calls } = start('Android', { $http: { get } });
  const files = injector.get('TavrinMobileFileService');
  await files.downloadFile(file).promise;
  // The cache answers this second download, so `get` is called only once.
  const blob = await files.downloadFileAsBlob(file);
  expect(get).toHaveBeenCalledOnce();
  expect(calls.openFile).toEqual([['file:///cache/u1/.._a%20b.txt', 'text/plain']]);
  expect(await new Response(blob).text()).toBe('text');
});

// Each stage aborts at another point: before the request, while it runs, or after the data has
// arrived.
test.each(['cache check', 'request', 'write'])('a download that is aborted during the %s opens nothing', async (stage) => {
  // Like `$http`, the mock ends a cancelled request with status -1 once `timeout` resolves. It may
  // use `download`, declared further down, because the cache check delays the request until that
  // is assigned.
  const get = vi.fn(async (_url: string, { timeout }: { timeout: Promise<void> }) => {
    if (stage !== 'request') return { data: new Blob(['text']) };
    download.abort?.();
    await timeout;
    throw { status: -1 };
  });
  const { injector, calls, shell } = start('iOS', { $http: { get } });
  // Making the folder is the first part of writing, so this aborts the 'write' case after its data
  // has arrived. The other two cases never get this far.
  shell.files!.makeFolder = async () => download.abort?.();
  const download = injector.get('TavrinMobileFileService').downloadFile(file);
  // Runs while the cache check is still pending, so no request may follow.
  if (stage === 'cache check') download.abort?.();
  await expect(download.promise).rejects.toThrow('Download was aborted.');
  // `calls.openFile` stays undefined because the viewer was never called.
  expect([get.mock.calls.length, calls.openFile]).toEqual([stage === 'cache check' ? 0 : 1, undefined]);
});

test('the user is told once if a file cannot be saved or opened, until the next attempt', async () => {
  const dismiss = vi.fn();
  const create = vi.fn(() => ({ dismiss }));
  const get = vi.fn(() => Promise.reject({ status: -1 }));
  const { injector, shell } = start('Android', {
    $http: { get },
    $translate: { instant: (id: string) => id },
    TavrinConfirmService: { cancelableSpinner: ({ promise }: { promise: Promise<unknown> }) => promise },
    ToastService: { create },
  });
  const files = injector.get('TavrinMobileFileService');
  // Expects a rejection without a reason and exactly one message. `splice(0)` empties the recorded
  // calls, so each check counts only its own messages.
  const expectMessage = async (run: () => PromiseLike<unknown>, message: string) => {
    await expect(run()).rejects.toBeUndefined();
    expect(create.mock.calls.splice(0)).toMatchObject([[{ message }]]);
  };
  const blob = new Blob(['text']);
  await expectMessage(() => files.downloadFile(file).promise, 'FILES.PREVIEW.DOWNLOAD_FAILED');
  await expectMessage(() => files.downloadFile(file, { openFile: false }).promise, 'FILES.PREVIEW.DOWNLOAD_FAILED');
  // The failure passes through both `downloadFile` and `openFilePreview`, but only the inner one
  // may report it.
  await expectMessage(() => files.openFilePreview(file), 'FILES.PREVIEW.DOWNLOAD_FAILED');

  // From here on downloads succeed and the viewer fails, so the other message is expected.
  get.mockImplementation(async () => ({ data: blob }) as never);
  shell.fileOpener!.open = () => Promise.reject(new Error('No app opens it.'));
  await expectMessage(() => files.downloadFile(file).promise, 'FILES.PREVIEW.OPENING_FAILED');
  await expectMessage(() => files.openFilePreview(file), 'FILES.PREVIEW.OPENING_FAILED');
  await expectMessage(() => files.downloadBlob({ blob, filename: 'a.txt' }), 'FILES.PREVIEW.OPENING_FAILED');
  // On Android printing goes through `downloadBlob`, so it fails in the same way.
  await expectMessage(() => files.printBlob({ blob, filename: 'a.txt' }), 'FILES.PREVIEW.OPENING_FAILED');

  shell.fileOpener!.open = async () => {};
  // Earlier attempts have dismissed messages too, so the count restarts before the one that
  // succeeds.
  dismiss.mockClear();
  await files.downloadFile(file).promise;
  // The new attempt removed the message left by the failed printing.
  expect(dismiss).toHaveBeenCalledOnce();
});

// On iOS the prefix of the photo's name is removed, videos may be chosen too, and the printer gets
// the content as base64. Android keeps the name, offers only pictures and opens the file in place
// of printing it.
test.each([
  ['iOS', 'photo.jpg', 'all', { print: [['base64://dGV4dA==', { name: 'a.pdf' }]] }],
  ['Android', 'cdv_photo.jpg', 'pictures', { openFile: [['file:///data/a.pdf', 'application/pdf']] }],
])('the photo library and printing on %s', async (platform, name, mediaType, printing) => {
  const { injector, calls } = start(platform, { TavrinFileService: { readFileAsBase64: async (blob: Blob) => btoa(await blob.text()) } });
  const files = injector.get('TavrinMobileFileService');
  expect(await files.openPhotoLibrary()).toMatchObject({ name, type: 'image/jpeg' });
  await files.printBlob({ blob: new Blob(['text'], { type: 'application/pdf' }), filename: 'a.pdf' });
  expect(calls).toMatchObject({ getPicture: [[{ mediaType }]], ...printing });
});

test('signing in again registers the device again, and a tapped notification still opens only once', async () => {
  const [registerDevice, handlePushNotificationData, openNotification] = [vi.fn(async () => {}), vi.fn(async () => {}), vi.fn()];
  const { injector, listeners, isSignedIn$, calls } = start('Android', {
    appConfig: { getInContext: () => null },
    TavrinStore: { registerDevice, handlePushNotificationData },
    TavrinUrlService: { runAfterCurrentStateTransition: (run: () => void) => run() },
    NotificationService: { getNewNotificationsCount: () => 3, onChange() {}, openNotification },
  });
  // The device is ready before anyone has signed in, so no listener may be registered yet.
  injector.get('TavrinMobilePushNotificationService').onDeviceReady();
  expect(listeners).toEqual({});
  isSignedIn$.setValue(true);
  // The token arrives only once. Signing in again has to send it anew without another registration
  // event.
  listeners.registration[0]({ registrationId: 'token' });
  isSignedIn$.setValue(false);
  isSignedIn$.setValue(true);
  expect(registerDevice.mock.calls).toEqual(Array(2).fill([{ deviceToken: 'token', operatingSystem: 'Android' }]));

  const tavrinNotification = { id: 1 };
  // The three messages carry an activity, a notification that arrives while the app is in the
  // foreground, and one that was tapped. Only the last may open something.
  for (const additionalData of [{ tavrinActivity: { id: 2 } }, { foreground: true, tavrinNotification }, { tavrinNotification }]) {
    for (const listener of listeners.push) listener({ additionalData });
  }
  expect(openNotification).toHaveBeenCalledExactlyOnceWith(tavrinNotification);
  expect(handlePushNotificationData).toHaveBeenNthCalledWith(1, { notifications: [], activities: [{ id: 2 }] });
  // Three messages give three calls. A second listener, added by signing in again, would make it
  // six.
  expect(handlePushNotificationData).toHaveBeenCalledTimes(3);
  expect(calls.iconNumber[0]).toEqual([3]);
});

test('a downloaded update is installed only at the start, and the splash screen is hidden even if that fails', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const terminateIndexedDB = vi.fn(async () => {});
  const activeBackground$ = ObservableValue<object | null>(null);
  const { injector, shell, calls } = start('iOS', { BackgroundsService: { activeBackground$ }, TavrinStore: { terminateIndexedDB } });
  // Installing fails, which must not keep the splash screen from being hidden.
  const install = vi.fn(() => Promise.reject(new Error('No space')));
  Object.assign(shell.updates!, { checkDownloaded: async () => {}, install });
  const updates = injector.get('TavrinMobileUpdateService');
  // An update found on resuming must not be installed, so the single `install` call has to come
  // from the start below.
  updates.updateOnResume();
  // Not awaited yet, because the background is set only after the installation was tried.
  const starting = updates.onDeviceReady();
  await vi.waitFor(() => expect(install).toHaveBeenCalled());
  activeBackground$.setValue({});
  await starting;
  // `calls` contains nothing but `hideSplash`, called once without arguments, although `install`
  // was rejected.
  expect([install.mock.calls.length, terminateIndexedDB.mock.calls.length, calls]).toEqual([1, 1, { hideSplash: [[]] }]);
});

// The columns are system, version, theme, device flags, and the expected text style and web view
// color. Only the flags or the version differ between some rows, which shows their effect: Android
// 14 gets 'default', while 5.1.1 and the non-numeric 'Q' get 'lightContent'.
test.each([
  ['iOS', '17', 'light', {}, 'default', '#f7f7f7'],
  ['iOS', '17', 'tron', {}, 'lightContent', '#1B4D66'],
  ['iOS', '17', 'lightTransparent', { tavrinIsOnMobilePhone: true }, 'lightContent', '#f7f7f7'],
  ['iOS', '17', 'light', { tavrinIsOnTablet: true }, 'lightContent', '#f7f7f7'],
  ['Android', '5.1.1', 'light', {}, 'lightContent', '#f7f7f7'],
  ['Android', 'Q', 'light', {}, 'lightContent', '#f7f7f7'],
  ['Android', '14', 'unknown', {}, 'default', '#f7f7f7'],
])('the status bar on %s %s with the theme %s and %o', (platform, version, theme, device, style, color) => {
  const BackgroundsService = { activeBackground$: ObservableValue({ theme }) };
  const { injector, calls } = start(
    platform,
    { BackgroundsService, tavrinIsOnMobilePhone: false, tavrinIsOnTablet: false, ...device },
    version,
  );
  injector.get('TavrinMobileStatusBarService').onDeviceReady();
  // The last value is undefined because the bar's own color is not set in any of these cases.
  expect([calls.barStyle, calls.webViewColor, calls.barColor]).toEqual([[[style]], [[color]], undefined]);
});

test('a quick action that was chosen while signed out runs once after signing in', async () => {
  const openAddEntryDialog = vi.fn();
  const { injector, calls, isSignedIn$ } = start('Android', {
    $translate: { instant: String },
    TavrinLanguageService: { isReady: async () => true },
    GlobalShortcutsService: { isAddEntrySupported: () => true, isSearchSupported: () => false, openAddEntryDialog },
    TavrinMobileIntentService: {
      // Calls the listener during registration, as if the shortcut had started the app.
      registerListener: (listener: (intent: object) => void) => listener({ extras: { 'app.TAVRIN_SHORTCUT_ID': 'GLOBAL_ADD_ENTRIES' } }),
    },
  });
  injector.invoke(mobileShortcutsRun as never);
  // Search is not supported here, so only the shortcut for adding entries is offered.
  await vi.waitFor(() => expect(calls.setShortcuts).toMatchObject([[[{ id: 'GLOBAL_ADD_ENTRIES', icon: 'ic_shortcut_add' }]]]));
  expect(openAddEntryDialog).not.toHaveBeenCalled();
  // The second sign-in shows that the action is forgotten after it has run.
  for (const isSignedIn of [true, false, true]) isSignedIn$.setValue(isSignedIn);
  expect(openAddEntryDialog).toHaveBeenCalledOnce();
});

test('content shared by other apps waits for the device and the translations', async () => {
  const [handle, addHandler] = [vi.fn(), vi.fn()];
  let finish = () => {};
  // The promise runs its function at once, so `finish` is already the real one when it is called
  // below.
  const texts = new Promise<void>((resolve) => (finish = resolve));
  const { injector, shell } = start('iOS', {
    TavrinLanguageService: { isReady: () => texts },
    appConfig: { getInContext: () => handle },
  });
  // With `isReady` false, the handler may be added only after the 'deviceready' event.
  Object.assign(shell, { isReady: false, sharedContent: { init() {}, addHandler } });
  injector.invoke(takeSharedContent as never);
  expect(addHandler).not.toHaveBeenCalled();
  document.dispatchEvent(new Event('deviceready'));
  // The content arrives before the translations, so it has to be kept until `finish` is called.
  addHandler.mock.lastCall![0]({ items: [] });
  expect(handle).not.toHaveBeenCalled();
  finish();
  await vi.waitFor(() => expect(handle).toHaveBeenCalledExactlyOnceWith({ items: [] }));
});
