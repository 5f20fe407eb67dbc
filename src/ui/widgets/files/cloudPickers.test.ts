/*
 * Checks what the cloud pickers and the link dialog return, without contacting a provider. Script
 * elements are held back, and the tests themselves fire the load event or call the ready handler
 * and define the globals that a provider's script would define. The first two tests use pickers
 * built from the settings below, and the third goes through the injected service and its dialog.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { holdScripts } from '../../../binding/testing/holdScripts';
import '../../dialogs';
import '../../shortcuts';
import { dialogKit } from '../../testing/dialogs';
import '../../testing/allWidgets';
import { makeCloudPickers } from './thirdPartyFileProviderService.dialogs';

const page = window as any;
// A global left behind would make the next test skip loading the script.
afterEach(() => {
  vi.restoreAllMocks();
  for (const name of ['Dropbox', 'BoxSelect', 'gapi', 'google']) delete page[name];
});

/**
 * Box has an empty script URL, which makes its picker reject as not set up.
 */
const settings = {
  dropbox: { scriptUrl: 'https://dropbox.example/drop.js', appKey: 'key' },
  google: { scriptUrl: 'https://google.example/api.js', clientId: 'client', developerKey: 'developer' },
  box: { scriptUrl: '', clientId: '' },
};
const pickers = makeCloudPickers(settings, { DROPBOX: 'dropbox', GOOGLE_DRIVE: 'drive', BOX: 'box' });

test('the picker of a provider loads once; cancelling it returns nothing', async () => {
  const scripts = holdScripts();
  const choose = vi.fn(({ success }: any) => success([{ link: 'https://d.example/1', name: 'Plan', bytes: 5, icon: '' }]));
  // Both calls start before the script has loaded; the single script element below shows that they
  // share it.
  const [first, second] = [pickers.selectDropboxFiles(), pickers.selectDropboxFiles()];
  expect(scripts.map(({ id, dataset }) => [id, dataset.appKey])).toEqual([['dropboxjs', 'key']]);
  scripts[0].dispatchEvent(new Event('load'));
  // Still in the same synchronous run as the load event, so promise callbacks that waited for the
  // script already find the global.
  page.Dropbox = { choose };
  expect(await first).toEqual([{ fileUrl: 'https://d.example/1', fileName: 'Plan', size: 5, provider: 'dropbox' }]);
  expect(await second).toEqual(await first);
  choose.mockImplementation(({ cancel }: any) => cancel());
  // Cancelling rejects without a reason, by which callers can tell it from a failure.
  await expect(pickers.selectDropboxFiles()).rejects.toBeUndefined();
  await expect(pickers.selectBoxFiles()).rejects.toThrow('not set up');
});

test("Google's picker returns the selected files, and handles a rejected authorization", async () => {
  const scripts = holdScripts();
  // `authorize` reads this variable when it is called, so a later assignment changes the next
  // authorization.
  let response: any = { access_token: 'token' };
  let tell = (_event: any) => {};
  const chosen = pickers.selectGoogleDriveFiles();
  await vi.waitFor(() => expect(scripts).toHaveLength(1));
  // Accepts any chain of builder methods, as each returns the builder again. Only the argument of
  // `setCallback` is kept, so that `tell` can play the user's actions.
  const builder: any = new Proxy(
    {},
    {
      get: (_, name) => (value: any) => {
        if (name === 'setCallback') tell = value;
        return builder;
      },
    },
  );
  page.google = {
    picker: {
      ViewId: {},
      PickerBuilder: function () {
        return builder;
      },
    },
  };
  page.gapi = {
    load: (part: string, { callback }: any) => {
      page.gapi[part] = { authorize: (_options: object, done: (value: any) => void) => done(response) };
      callback();
    },
  };
  // The loader has put the name of its global handler into the script's address. `gapi` must exist
  // before this call, because the loader reads it next.
  page[new URL(scripts[0].src).searchParams.get('onload')!]();
  await vi.waitFor(() => {
    tell({ action: 'loaded' });
    tell({ action: 'picked', docs: [{ url: 'u', name: 'n', sizeBytes: 1, mimeType: 'text/plain' }] });
  });
  // The picker sets its callback some time later, and until then `tell` does nothing, so the event
  // is repeated.
  await vi.waitFor(async () => {
    tell({ action: 'picked', docs: [{ url: 'u', name: 'n', sizeBytes: 1, mimeType: 'text/plain' }] });
    // While `chosen` is pending, the race yields null and the expectation fails, which starts
    // another round instead of blocking.
    expect(await Promise.race([chosen, null])).toEqual([
      { fileUrl: 'u', fileName: 'n', size: 1, mimetype: 'text/plain', provider: 'drive' },
    ]);
  });
  response = { error: 'access_denied' };
  await expect(pickers.selectGoogleDriveFiles()).rejects.toBe('access_denied');
  response = null;
  await expect(pickers.selectGoogleDriveFiles()).rejects.toBe('Tavrin <=> Google: User authorization failed');
});

test('trims a typed link; rejects one that would run a script, and keeps the dialog open', async () => {
  const { injector, digest, boxes, closed } = dialogKit();
  const { LINK } = injector.get('TavrinControlsShared').thirdPartyFileProviders;
  const service = injector.get('ThirdPartyFileProviderService');
  const submit = () => injector.get('TavrinUiDialogService').openDialogContainers$.getValue()[0].controller.onSubmitButtonClicked();

  async function type(text: string) {
    await vi.waitFor(() => {
      digest();
      expect(boxes().find('input')).toHaveLength(1);
    });
    boxes().find('input').val(text).trigger('input');
    submit();
    digest();
  }
  const link = service.selectLinkFiles();
  // The space and the capitals show that the check trims the text and ignores case.
  await type(' JavaScript:alert(1)');
  await vi.waitFor(() => {
    digest();
    expect(boxes().find('[role=alert]')).toHaveLength(1);
  });
  // Types into the dialog that stayed open; the first promise is still pending and now resolves.
  await type('  https://harbour.example/plan ');
  expect(await link).toEqual([
    { fileUrl: 'https://harbour.example/plan', fileName: 'https://harbour.example/plan', size: null, provider: LINK },
  ]);
  await closed();

  const blank = service.selectLinkFiles();
  // Blank text is no error: the dialog closes with an empty list.
  await type('  ');
  expect(await blank).toEqual([]);
  await closed();
});
