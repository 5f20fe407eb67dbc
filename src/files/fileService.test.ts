/*
 * Tests the file service, the zip service and the thumbnail component through a real injector
 * whose surroundings are replaced by small stubs. Each test calls start to get its own injector,
 * so nothing is cached from one to the next. The fake HTTP client answers with the requested URL
 * as content, which lets a test read from a blob where it came from.
 */
import { strToU8 } from 'fflate';
import { afterEach, expect, test, vi } from 'vitest';
import '../binding/testing/all';
import { ObservableValue } from '../binding/observableValue';
import type { Injector } from '../framework/injectables';
import { draw, testInjector } from '../framework/testing';
import type { FileRecord } from '../shared/records';
import '../shell/files/blobs';
import './fileService';
import { normalizeFileName } from './localFiles';
import { getThumbnailDimensions } from './thumbnails';
import 'virtual:tavrin:folder:/src/files/zip';
import './zipService.dialogs';

// Spies on browser prototypes and on URL would otherwise stay active in the tests that follow.
afterEach(() => vi.restoreAllMocks());

/**
 * The entries in provide are spread last, so a test can replace a default such as $http.
 */
function start({ isMobileApp = false, isOldDesktop = false, provide = {} as object } = {}) {
  const get = vi.fn(async (url: string) => ({ data: new Blob([url]) }));
  const injector: Injector = testInjector({
    modules: ['tavgular', 'tavrin.files', 'tavrin.zip' as 'tavrin.files'],
    provide: {
      $http: { get },
      // Takes templates from the cache, without a request. The injector is read only when a
      // template is needed, by which time it has been assigned.
      $templateRequest: (url: string) => injector.get('$q').resolve(injector.get('$templateCache').get(url)),
      globals: { isMobileApp },
      tavrinIsOnMobile: false,
      TavrinRest: {},
      TavrinUrlService: { fileUrl: ({ fileId }: { fileId: number }) => `/files/${fileId}` },
      TavrinDesktopService: { isDesktopApp: () => isOldDesktop, canPreviewPDFInIframe: () => false },
      tavrinLazyLoad: { load: async () => ({ zipLibrary: injector.get('zipLibrary') }) },
      ...provide,
    },
  });
  return { injector, get, files: injector.get('TavrinFileService') };
}

// The rows pin the precedence: specific MIME type, then extension, then zip. "main.CPP" shows that
// the case of the extension does not matter.
test.each([
  ['image/svg+xml', 'logo.svg', 'image'],
  ['application/octet-stream', 'report.md', 'markdown'],
  ['application/octet-stream', 'main.CPP', 'code'],
  ['application/octet-stream', 'README', null],
  ['text/plain', 'script.py', 'text'],
  ['application/vnd.ms-excel', 'data.csv', 'excel'],
  ['application/zip', 'library.a', 'code'],
  ['application/vnd.ms-powerpoint', 'talk.ppt', null],
  ['', 'notes.md', null],
])('getPreviewMode: %s named %s is %s', (mimetype, fileName, mode) => {
  expect(start().files.getPreviewMode({ mimetype, fileName })).toBe(mode);
});

test('PDF files have no preview in the phone app or in old desktop apps', () => {
  // The name ends in .md on purpose: where PDF is not supported the result has to be null, not the
  // Markdown mode that the extension suggests.
  const modes = [{}, { isMobileApp: true }, { isOldDesktop: true }].map((platform) =>
    start(platform).files.getPreviewMode({ mimetype: 'application/pdf', fileName: 'a.md' }),
  );
  expect(modes).toEqual(['pdf', null, null]);
});

test('a browser downloads a file only if the server has it, and otherwise says why not until the next attempt', async () => {
  const clicked: string[] = [];
  // Records the link instead of following it. It has to be a normal function, because an arrow
  // function would not receive the clicked element as this.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    clicked.push(this.getAttribute('href')!);
  });
  const dismiss = vi.fn();
  const create = vi.fn((_toast: { message: string }) => ({ dismiss }));
  // Only the first check fails; the second attempt falls through to the default, which succeeds.
  const head = vi.fn(async () => {}).mockRejectedValueOnce({ status: 404, data: '' });
  // The failed HEAD request carries no text, so the expected message can only come from this GET
  // response.
  const get = () => Promise.reject({ status: 404, data: { error: { description: 'The file is gone.' } } });
  const { files } = start({ provide: { $http: { head, get }, ToastService: { create }, $translate: { instant: (id: string) => id } } });
  const file = { id: 7 } as FileRecord;
  await files.downloadFile(file).promise;
  expect(create.mock.calls).toMatchObject([[{ title: 'FILES.PREVIEW.DOWNLOAD_FAILED', message: 'The file is gone.' }]]);
  await files.downloadFile(file).promise;
  await vi.waitFor(() => expect(clicked).toEqual(['/files/7?dl=true']));
  // One toast for the failed attempt, dismissed once by the second attempt, which adds none of its
  // own.
  expect([create.mock.calls.length, dismiss.mock.calls.length]).toEqual([1, 1]);
});

test('file names, extensions and image sizes are normalized', async () => {
  const { files } = start();
  // A run of unsuitable characters becomes a single underscore, so the space and bracket before
  // "final" give one. An empty name gets a fallback, and a slash cannot survive as a path
  // separator.
  expect(['Rätsel 2024 (final).pdf', '', '../a'].map(normalizeFileName)).toEqual(['R_tsel_2024_final_.pdf', 'tavrin', '.._a']);
  // A text without a dot is taken as the extension itself. "constructor" guards against a lookup
  // that finds inherited object members.
  expect([' Photo.JPG ', 'readme', 'constructor'].map(files.fileExtensionToMimetype)).toEqual(['image/jpeg', undefined, undefined]);
  // Fractional widths are rounded. A width that is not a number is ignored, which leaves the URL
  // of the unconverted file.
  expect(files.imageUrl({ fileId: 1, width: 100.4 })).toBe('/files/1/convert?w=100');
  expect(files.imageUrl({ fileId: 1, width: '100' as unknown as number })).toBe('/files/1');
  // The data stands for the bytes 0 and 255, which would show any damage from treating binary data
  // as text.
  const blob = files.dataURItoBlob('data:image/png;base64,AP8=');
  expect([blob.type, ...new Uint8Array(await blob.arrayBuffer())]).toEqual(['image/png', 0, 255]);
});

test('an archive can be extracted again, without macOS metadata; other files are rejected', async () => {
  const { injector } = start();
  // AngularJS promises settle only during a digest, so without this timer the awaits below could
  // wait forever.
  const digests = setInterval(() => injector.get('$rootScope').$digest());
  const zip = injector.get('TavrinZipService');
  const file = await zip.zipAsync({
    docs: { 'report.PDF': strToU8('pdf'), '.DS_Store': strToU8('x') },
    __MACOSX: { a: strToU8('x') },
    png: strToU8('Grüße'),
    skipped: strToU8('x'),
  });
  // Lets the macOS entries through, so their absence from the result has to come from the service
  // and not from this filter.
  const filter = ({ name }: { name: string }) => !name.endsWith('/') && name !== 'skipped';
  expect(await zip.unzip({ file, filter })).toEqual({ 'docs/report.PDF': 'pdf', png: 'Grüße' });
  const blobs = await zip.unzip({ file, filter, parseAsBlob: true });
  // The type follows the extension in any case. The entry "png" has no dot and therefore no
  // extension, so it gets the generic type although the name alone would map to an image.
  expect(Object.values(blobs).map(({ type }) => type)).toEqual(['application/pdf', 'application/octet-stream']);
  await expect(zip.unzip({ file: new Blob(['no archive']), filter })).rejects.toThrow('invalid zip data');
  clearInterval(digests);
});

test('a thumbnail fits into its box and is downloaded once per file, and outdated responses are dropped', async () => {
  // 300 by 600 shrinks by a factor of three to 100 by 200, keeping its proportions. An image that
  // already fits is not enlarged, and unknown dimensions stay unknown.
  expect([{ width: 300, height: 600 }, { width: 100, height: 50 }, {}].map(getThumbnailDimensions)).toEqual([
    { width: 100, height: 200 },
    { width: 100, height: 50 },
    {},
  ]);

  const { injector, get } = start();
  const createUrl = vi.spyOn(URL, 'createObjectURL');
  let respondLate = (_response: { data: Blob }) => {};
  // Holds back the response for the first file until respondLate is called. Later requests use the
  // default answer.
  get.mockReturnValueOnce(new Promise((resolve) => (respondLate = resolve)));
  const picture = (id: number) => ({ id, uuid: `u${id}`, mimetype: 'image/png' }) as FileRecord;
  const file$ = ObservableValue(picture(1));
  const page = draw(injector, '<div><tavrin-image-file-thumbnail file="file$"></tavrin-image-file-thumbnail></div>', { file$ });
  page.digest();
  file$.setValue(picture(2));
  // A new object with the same id must not cause another download.
  file$.setValue(picture(2));
  // Answers the request for file 1 after the component has moved on to file 2.
  respondLate({ data: new Blob(['late']) });
  // The digest belongs inside the retried block, since the image element appears only after a
  // digest that follows the response.
  await vi.waitFor(() => {
    page.digest();
    expect(page.element.find('img').length).toBe(1);
  });
  // One request for each of the two files, although three values were set.
  expect(get).toHaveBeenCalledTimes(2);
  // Only the content for file 2 was turned into an object URL, so the late response was never
  // displayed.
  expect(await Promise.all(createUrl.mock.calls.map(([blob]) => (blob as Blob).text()))).toEqual(['/api/v1/files/2/thumbnail']);
  page.release();
});
