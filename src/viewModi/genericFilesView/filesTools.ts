import { v4 as createUuid } from 'uuid';
import type { Injector } from '../../framework/injectables';
import type { FilesGroupOption } from './contracts';

export const makeFilesOption = ($injector: Injector, key: string, label: string, iconClassNames: string): FilesGroupOption => ({
  key,
  column: key,
  name: $injector.get('$translate').instant(label),
  iconClassNames,
});

/** Uploads all files at once, and shows a toast with a spinner. The store reports each failed upload. */
export function uploadIntoList($injector: Injector, listId: number, files: readonly File[]) {
  const TavrinStore = $injector.get('TavrinStore');
  const uploads = files.map((file) => TavrinStore.dispatch(TavrinStore.listFiles({ listId }).upload({ uuid: createUuid(), file })));
  return $injector.get('ToastService').createSpinner($injector.get('$q').when(Promise.allSettled(uploads)), {
    title: $injector.get('$translate').instant('FILES.UPLOAD.UPLOADING_FILES'),
    onClick() {},
  });
}
