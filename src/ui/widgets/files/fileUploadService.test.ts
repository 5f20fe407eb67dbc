/*
 * Runs the upload service against simulated store, REST and toast services, which `start` creates
 * anew for each test. Their delays make the order of work visible: a list of links written beside
 * a running upload would drop that upload's file. The tests compare the returned records, the
 * dispatched actions and what ends up stored.
 */
import { expect, test, vi } from 'vitest';
import { kitInjector } from '../../testing/kit';
import './later';

const file = (name: string) => new File(['x'], name);
const link = (fileUrl: string) => ({ fileUrl, fileName: fileUrl, size: null, provider: 'link' });

/** Simulates a server that stores the files of one entry. Links replace the list of files with the one that the client has sent. */
function start() {
  // A file that exists beforehand, so that the tests can tell new records from all records.
  const stored: string[] = ['old'];
  const dispatched: any[] = [];
  const toast = { dismiss: vi.fn() };
  const create = vi.fn(() => toast);
  const entry = () => ({ uuid: 'e', f_filesData: stored.map((name) => ({ name })) });
  // Answers with the URLs, which is why the record of link 'a' is named 'a'.
  const post = vi.fn(async (_path: string, { files }: any) => files.map(({ fileUrl }: any) => fileUrl));
  const service = kitInjector({
    ToastService: { create },
    TavrinRest: { post },
    TavrinStore: {
      currentUser: () => ({ uploadFile: (payload: object) => ({ action: 'user', payload }) }),
      entry: () => ({
        uploadFile: (payload: object) => ({ action: 'upload', payload }),
        addFiles: (payload: object) => ({ action: 'link', payload }),
      }),
      async dispatch({ action, payload }: any, options: any) {
        dispatched.push([action, options.priority, options.manualErrorHandling]);
        if (action === 'user') return { shortId: 's' };
        if (action === 'upload') {
          await new Promise((resolve) => setTimeout(resolve, 20));
          // Fails after the delay but before storing, so a broken file leaves no trace in
          // `stored`.
          if (payload.file.name === 'broken') throw new Error('too large');
        }
        if (action === 'upload') stored.push(payload.file.name);
        else {
          // Copies the list now and writes it back 40 ms later. Links dispatched together with the
          // uploads would copy only 'old' and overwrite the files stored after 20 ms.
          const field = [...stored, ...payload.files];
          await new Promise((resolve) => setTimeout(resolve, 40));
          stored.splice(0, stored.length, ...field);
        }
        return entry();
      },
    },
  }).get('TavrinFileUploadService');
  const upload = (files: any[], options = {}): PromiseLike<any> =>
    service.uploadFilesForEntry({ listId: 1, elementUUID: 'f', entryUUID: 'e', files, ...options });
  return { service, upload, dispatched, stored, toast, create, post };
}

test('uploads files and links in any order, and returns all new records', async () => {
  const { upload, dispatched, post, create } = start();
  const files = [file('1'), link('a'), file('2'), link('b'), file('3')];
  const records: any[] = await upload(files, { returnUploadedFiles: true });
  // Sorted, because the order of the returned records is not part of the expectation.
  expect(records.map(({ name }) => name).sort()).toEqual(['1', '2', '3', 'a', 'b']);
  expect(dispatched).toEqual([...Array(3).fill(['upload', -1, true]), ['link', undefined, undefined]]);
  // Both links travel in one request, although a file stands between them.
  expect(post).toHaveBeenCalledExactlyOnceWith('lists/1/elements/f/fileLinks', { files: [files[1], files[3]] });
  expect(create).not.toHaveBeenCalled();

  // Without `returnUploadedFiles`, the result is the entry itself, or undefined if there was
  // nothing to upload.
  expect((await upload([link('c')])).f_filesData.at(-1)).toEqual({ name: 'c' });
  expect(await upload([])).toBeUndefined();
  expect(await upload([], { returnUploadedFiles: true })).toEqual([]);
});

test('a failure rejects while the other uploads continue; the toast is removed in any case', async () => {
  const { service, upload, post, stored, toast, create } = start();
  expect(await service.uploadUserFile({ file: file('1') })).toEqual({ shortId: 's' });
  await service.uploadUserFile({ file: file('1'), showToast: false });
  // Two uploads, but one toast: it appears by default for a user file, and `showToast: false`
  // suppresses it.
  expect([create.mock.calls.length, toast.dismiss.mock.calls.length]).toEqual([1, 1]);

  await expect(upload([file('broken')], { showToast: true })).rejects.toThrow('too large');
  expect(toast.dismiss).toHaveBeenCalledTimes(2);
  post.mockRejectedValue(new Error('refused'));
  await expect(upload([file('2'), link('a')])).rejects.toThrow('refused');
  // The refused links can reject before the upload of '2' has ended, so its arrival has to be
  // awaited.
  await vi.waitFor(() => expect(stored).toEqual(['old', '2']));
});
