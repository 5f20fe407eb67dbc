/*
 * Tests how accepted types are read and described, and how the menu of file sources behaves in a
 * browser, on a phone and in the phone app. The menu tests draw the real component inside a list
 * with faked services and drive it through the handles that showMenu returns. They simulate
 * clicks, drops, pastes and recordings, then check which files reach the caller and which messages
 * appear. The drawn page is kept in a shared variable, so that it is released after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { describedError } from '../../../shared/utils/errorOf';
import { draw, kitInjector } from '../../testing/kit';
import '../list';
import { cloudSettings } from './cloudSettings';
import './later';
import './tavrinUiFilesSelect.dialogs';
import './thirdPartyFileProviderService.dialogs';
import { describeAccept, readAccept } from './accept';

/**
 * Replaced by showMenu, and harmless for tests that draw nothing. It holds one page, so a second
 * showMenu in the same test would leave the first page unreleased.
 */
let release = () => {};
afterEach(() => {
  release();
  vi.restoreAllMocks();
});

/**
 * Everything is allowed here, so a false flag in the table results from the accept value alone.
 */
const everything = { images: true, videos: true, audio: true, links: true };

// A null in the last two columns skips that check. The row with svg+xml shows that the plus is
// taken literally: read as a regular expression, the pattern would also match image/svgxml.
test.each([
  // accept; image only, images, videos, audio and links; an accepted and a rejected file
  ['', false, true, true, true, true, 'application/pdf', null],
  ['image/png, image/jpeg', true, true, false, false, false, 'image/jpeg', 'application/pdf'],
  ['image/svg+xml', true, true, false, false, false, 'image/svg+xml', 'image/svgxml'],
  ['image/*,video/*', false, true, true, false, false, 'video/mp4', 'audio/mpeg'],
  ['audio/*', false, false, false, true, false, 'audio/mpeg', 'image/png'],
  ['*/*', false, false, false, false, false, 'text/plain', ''],
  ['.pdf', true, false, false, false, false, null, 'application/pdf'],
])('accept "%s"', (accept, isImageOnly, images, videos, audio, links, taken, refused) => {
  // Keeps the console quiet and counts the warnings. The original function is restored after each
  // test.
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { accepts, ...offered } = readAccept(accept, everything);
  expect(offered).toEqual({ isImageOnly, images, videos, audio, links });
  if (taken !== null) expect(accepts(taken)).toBe(true);
  if (refused !== null) expect(accepts(refused)).toBe(false);
  // Only an accept value that starts with a file extension is expected to warn, and exactly once.
  expect(warn).toHaveBeenCalledTimes(accept.startsWith('.') ? 1 : 0);
});

test('accepted formats are described by common file extensions', () => {
  const word = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';
  // Only the known types are replaced. The wildcard and the spacing stay: there is no space before
  // .docx, but one before .doc.
  expect(describeAccept(`image/*,${word}, application/msword`)).toBe('image/*,.docx, .doc');
});

/**
 * The default content makes the size 1, because files of size 0 are rejected when they are
 * dropped.
 */
const file = (name: string, type: string, content = 'x') => new File([content], name, { type });
const png = file('a.png', 'image/png');

/**
 * Draws the menu with the given attributes. Entries of provide are spread last, so they replace
 * the default fakes of the same name.
 */
function showMenu(attributes = '', provide: object = {}) {
  let paste = (_files: File[]) => {};
  const toasts = vi.fn();
  const injector = kitInjector({
    ToastService: { ERROR: 'error', create: toasts },
    mobileAppIsPaused$: ObservableValue(false),
    TavrinFileService: {
      shouldPastedTextBeIgnored: () => false,
      // Keeps the callback that the menu registers, so that a test can paste without a clipboard.
      // The menu calls the returned function when its scope ends, so there has to be one.
      onFilesPasted(callback: typeof paste) {
        paste = callback;
        return () => {};
      },
    },
    SoundService: { canRecordAudio: () => true },
    tavrinLazyLoad: { makeDialog: () => () => null },
    ...provide,
  });
  const page = draw(
    injector,
    `<tavrin-ui-list><tavrin-ui-list-section>
      <tavrin-ui-files-select on-files-selected="select(files)" ${attributes}></tavrin-ui-files-select>
    </tavrin-ui-list-section></tavrin-ui-list>`,
    { select: vi.fn() },
  );
  release = page.release;
  const menu = page.element.find('tavrin-ui-files-select');
  return {
    injector,
    menu,
    toasts,
    selected: page.scope.select as ReturnType<typeof vi.fn>,
    // Reads the variable at the time of the call, so a callback that is registered later is used
    // too.
    paste: (files: File[]) => paste(files),
    digest: page.digest,
    titles: () => [...menu.find('.tavrin-ui-list__row__title')].map((title) => title.textContent?.trim()),
    click: (title: string) => menu.find(`.tavrin-ui-list__row:contains("${title}")`)[0].click(),
    // The events bubble, so a drop on a row also reaches the handlers of the menu. They must be
    // cancelable, otherwise defaultPrevented would stay false in the returned event.
    drag(type: string, files: File[], target: Element = menu[0]) {
      const dataTransfer = new DataTransfer();
      for (const each of files) dataTransfer.items.add(each);
      const event = new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true });
      target.dispatchEvent(event);
      return event;
    },
  };
}

const own = ['FILES.UPLOAD.DROP_FILES_HERE', 'FILES.UPLOAD.SELECT_FILE'];
const links = ['Dropbox', 'Google Drive', 'Box', 'FILES.UPLOAD.ENTER_LINK'];

test.each([
  ['', [...own, ...links, 'FILES.UPLOAD.RECORD_AUDIO', 'FILES.DRAWING']],
  [`accept="'image/png, image/jpeg'"`, [...own, 'FILES.DRAWING']],
  [`accept="'image/*,audio/*'" allow-drawings="false"`, [...own, 'FILES.UPLOAD.RECORD_AUDIO']],
  ['allow-links="false" allow-audio="false" allow-images="false"', own],
])('in a browser the menu with %s contains', (attributes, titles) => {
  // The settings are shared module state that is not reset between tests, so each test that
  // depends on them sets them itself.
  for (const provider of Object.values(cloudSettings)) provider.scriptUrl = 'https://example.com/picker.js';
  expect(showMenu(attributes).titles()).toEqual(titles);
});

test('the menu contains only configured providers', () => {
  for (const provider of Object.values(cloudSettings)) provider.scriptUrl = '';
  expect(showMenu('').titles()).toEqual([...own, 'FILES.UPLOAD.ENTER_LINK', 'FILES.UPLOAD.RECORD_AUDIO', 'FILES.DRAWING']);
});

test('in the browser of a phone, files are chosen and not dropped', () => {
  expect(showMenu('allow-links="false" allow-audio="false"', { tavrinIsOnMobilePhone: true }).titles()).toEqual([own[1], 'FILES.DRAWING']);
});

test('in the phone app the menu contains the features of the phone, and files cannot be dropped', async () => {
  const photo = { uri: 'file:/a', name: 'a.png', type: 'image/png' };
  const openPhotoLibrary = vi.fn(async () => photo);
  // Video capture is reported as impossible, so no row for it is expected below.
  const { titles, click, selected, drag } = showMenu('allow-audio="false"', {
    globals: { isMobileApp: true },
    TavrinMobileFileService: {
      canUploadFile: () => true,
      canCaptureVideo: () => false,
      openPhotoLibrary,
      // Returns a real File, whose type is then checked like that of any other selected file.
      readFileAsBlob: async ({ name, type }: typeof photo) => file(name, type),
    },
  });
  expect(titles()).toEqual([
    'FILES.UPLOAD.PHOTO_LIBRARY',
    'FILES.UPLOAD.TAKE_PHOTO',
    'FILES.UPLOAD.SELECT_FILE',
    'FILES.UPLOAD.ENTER_LINK',
    'FILES.DRAWING',
  ]);
  // Dropped before anything is chosen, so that a call of the callback could only come from the
  // drop.
  drag('drop', [png]);
  expect(selected).not.toHaveBeenCalled();
  click('FILES.UPLOAD.PHOTO_LIBRARY');
  // The source answers asynchronously. Until then there is no first call, the expectation fails on
  // undefined, and waitFor tries again.
  await vi.waitFor(() => expect(selected.mock.calls[0]?.[0][0]).toMatchObject({ name: 'a.png', type: 'image/png' }));
  expect(openPhotoLibrary).toHaveBeenCalledWith({ imageOnly: false });
});

test('files can be dropped anywhere on the menu; empty files and those of another type are rejected with a message', () => {
  const { menu, selected, toasts, drag, digest } = showMenu('image-only');
  const overlay = () => menu.children('.tavrin-file-drag-and-drop__overlay').length;
  drag('dragenter', [png]);
  digest();
  expect(overlay()).toBe(1);
  // Has a size of 0, as a dropped folder can have.
  const empty = file('folder', '', '');
  // Dropped on the last row instead of the menu itself, which works only because the event
  // bubbles. The default is prevented for the whole drop, although one of the two files is
  // rejected.
  expect(drag('drop', [png, empty], menu.find('.tavrin-ui-list__row').last()[0]).defaultPrevented).toBe(true);
  digest();
  expect(overlay()).toBe(0);
  // One call with one argument, which is a list with only the image.
  expect(selected.mock.calls).toEqual([[[png]]]);

  // This file is not empty, so it passes the drop handler and is refused by the type check of the
  // menu. That is why the second message differs from the first.
  drag('drop', [file('a.pdf', 'application/pdf')]);
  expect(selected).toHaveBeenCalledTimes(1);
  expect(toasts.mock.calls.map(([toast]) => toast.message)).toEqual(['FILES.UPLOAD.EMPTY_FILES_DROP_ERROR', 'FILES.ACCEPTED_FORMATS']);
});

test('files can be pasted unless a dialog is above the menu; the same file can be selected twice', async () => {
  const { injector, menu, selected, paste } = showMenu();
  const keys = injector.get('TavrinGlobalEventService');
  await vi.waitFor(() => expect(keys.isExclusiveKeyListenerAccessRequested()).toBe(true));
  // Takes the place of a dialog that was opened later and now holds the key access instead of the
  // menu.
  const releaseKeys = keys.requestExclusiveKeyListenerAccess('dialog above');
  await vi.waitFor(() => expect(keys.hasKeyListenerAccess('dialog above')).toBe(true));
  paste([png]);
  // The next paste follows at once, and the menu checks its access synchronously, so the access
  // has to be back without a delay.
  releaseKeys({ useTimeout: false });
  paste([png]);
  // Only the second paste counts, because the first one came while the menu had no access.
  await vi.waitFor(() => expect(selected).toHaveBeenCalledTimes(1));

  const input = menu.find('input')[0] as HTMLInputElement;
  for (const _time of [1, 2]) {
    const data = new DataTransfer();
    data.items.add(png);
    input.files = data.files;
    // Assigning files from a script triggers no change event, so it is dispatched by hand.
    input.dispatchEvent(new Event('change', { bubbles: true }));
    // The handler copies the files before it empties the input, so the caller still receives them.
    expect(input.files).toHaveLength(0);
  }
  expect(selected.mock.calls).toEqual([[[png]], [[png]], [[png]]]);
});

test('a recording shows its duration and becomes a file, unless it is discarded or fails', async () => {
  // Only intervals are faked, because the duration is counted with setInterval. Other timers keep
  // running normally.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const recording = file('recording.weba', 'audio/webm');
  // Collects one item for each opened confirm dialog, with which the test reads its text and
  // answers it.
  const answers: { save: () => void; discard: () => void; text: () => string }[] = [];
  const cancelled = vi.fn();
  const microphone = vi.fn(async () => {});
  const { click, selected, injector, toasts } = showMenu('', {
    SoundService: {
      canRecordAudio: () => true,
      formatDuration: (seconds: number) => `${seconds} s`,
      makeRecorder: async () => {
        // Awaited before a recorder exists, so a rejection here acts like a microphone that cannot
        // be used.
        await microphone();
        const result = injector.get('$q').defer<File>();
        return {
          promise: result.promise,
          start() {},
          stop: () => result.resolve(recording),
          cancel() {
            cancelled();
            result.reject(new Error('cancelled'));
          },
        };
      },
    },
    TavrinConfirmService: {
      confirm: ({ text$ }: any) =>
        new Promise<void>((resolve, reject) => answers.push({ save: resolve, discard: reject, text: () => text$.getValue() })),
    },
  });
  click('FILES.UPLOAD.RECORD_AUDIO');
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  // One tick per second, so 75,000 ms give 75 ticks.
  vi.advanceTimersByTime(75_000);
  expect(answers[0].text()).toBe('75 s');
  answers[0].save();
  await vi.waitFor(() => expect(selected.mock.calls).toEqual([[[recording]]]));

  click('FILES.UPLOAD.RECORD_AUDIO');
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[1].discard();
  await vi.waitFor(() => expect(cancelled).toHaveBeenCalled());
  // The interval has to be cleared after discarding too, not only after saving.
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
  // Runs outstanding $q callbacks, so that a toast caused by the discard would exist before the
  // next check.
  injector.get('$rootScope').$digest();
  expect(toasts).not.toHaveBeenCalled();

  microphone.mockRejectedValueOnce(describedError('No microphone found'));
  click('FILES.UPLOAD.RECORD_AUDIO');
  await vi.waitFor(() => expect(toasts).toHaveBeenCalledWith(expect.objectContaining({ type: 'error', message: 'No microphone found' })));
  // Still the one call from the saved recording.
  expect(selected).toHaveBeenCalledTimes(1);
});
