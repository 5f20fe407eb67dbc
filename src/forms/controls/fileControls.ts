import { omit, uniq } from 'lodash-es';
import { v4 as createUuid } from 'uuid';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { startAttempt } from '../../binding/failureToast';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { labelled } from '../../binding/utils/labelled';
import type { Injector } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { FileRecord } from '../../shared/records';
import { entryValueKey } from '../../shared/utils/entries/entryValue';
import { getReadableFileSize } from '../../shared/utils/numbers';
import { defaultMaxFileSize } from '../controlTypes';
import { type ControlConnection, controlController } from '../frame/connectControl';

interface ChosenFile {
  key: string;
  file: File;
  label: string;
  size: string;
}

interface HeldFiles {
  hasFiles$: ReadOnlyObservableValue<boolean>;
  getUploads(): PromiseLike<{ file: File; label: string }[]>;
}

/** Keeps files on the device until the form is submitted. Then uploads them in parallel and adds their ids to the entry. */
function uploadOnSubmit(
  { scope, control, element, formHooks, memory }: ControlConnection,
  $injector: Injector,
  { hasFiles$, getUploads }: HeldFiles,
) {
  if (!formHooks) return;
  const TavrinStore = $injector.get('TavrinStore');
  const valueKey = entryValueKey(element, 'files');

  function upload({ file, label }: { file: File; label: string }) {
    const action = TavrinStore.listFiles({ listId: element.listId }).uploadForElement({ elementUUID: element.uuid, file });
    const title = $injector.get('$translate').instant('FILES.UPLOAD.UPLOADING_FILE');
    const uploading = TavrinStore.dispatch<FileRecord>(action, { failSilently: true });
    return $injector.get('ToastService').createSpinner(uploading, { title, message: label, onClick: false });
  }

  const countForProgress = (hasFiles: boolean) =>
    memory?.heldFiles$.setValue({ ...omit(memory.heldFiles$.getValue(), control.key), ...(hasFiles && { [control.key]: valueKey }) });

  onScopeEnd(
    scope,
    hasFiles$.stream(countForProgress),
    () => countForProgress(false),
    formHooks.onBeforeSubmit(async (entry) => {
      if (!hasFiles$.getValue()) return entry;
      const tellFailure = startAttempt($injector, { textId: 'FILES.UPLOAD.SOME_FILES_COULD_NOT_BE_UPLOADED' });
      const uploaded = await Promise.all((await getUploads()).map(upload)).catch((error) => {
        // once for all refused files
        tellFailure(error);
        throw error;
      });
      const earlier = entry[valueKey];
      return { ...entry, [valueKey]: uniq([...(Array.isArray(earlier) ? earlier : []), ...uploaded.map(({ id }) => id)]) };
    }),
  );
}

lazyModule('tavrin.forms')
  .component('tavrinFormViewFileInputControl', {
    templateUrl: '/lazy-modules/tavrin.forms/controls/file-input',
    controller: controlController((connection, $injector) => {
      const { scope, control, demand, memory } = connection;
      const maxFileSize = control.maxFileSize ?? defaultMaxFileSize;
      const limitText = labelled($injector.get('$translate').instant('QUOTAS.MAX_FILE_SIZE'), getReadableFileSize(maxFileSize));
      const chosen$ = ObservableValue((memory?.keptInputs.get(control.key) as ChosenFile[] | undefined) ?? []);
      onScopeEnd(
        scope,
        chosen$.onChange((chosen) => void memory?.keptInputs.set(control.key, chosen)),
      );
      uploadOnSubmit(connection, $injector, {
        hasFiles$: computed(scope, [chosen$], ({ length }) => length > 0),
        getUploads: async () => chosen$.getValue(),
      });

      expose(scope, {
        chosen$,
        limitText,
        errorMessage$: computed(scope, [chosen$], (chosen) =>
          chosen.some(({ file }) => file.size > maxFileSize) ? limitText : demand(chosen.length),
        ),
        addFiles(files: File[]) {
          const all = [
            ...chosen$.getValue(),
            ...files.map((file) => ({ key: createUuid(), file, label: file.name, size: getReadableFileSize(file.size) })),
          ];
          // several files can be dropped at once
          chosen$.setValue(control.multiple ? all : all.slice(0, 1));
        },
        removeFile: (key: string) => chosen$.setValue(chosen$.getValue().filter((file) => file.key !== key)),
      });
    }),
  })

  .component('tavrinFormViewDrawingInputControl', {
    templateUrl: '/lazy-modules/tavrin.forms/controls/drawing-input',
    controller: controlController((connection, $injector) => {
      const { scope, control, formHooks, demand, memory } = connection;
      const drawingLogic = $injector.get('TavrinUiDrawingLogic')({
        lineColor: '#000',
        shortcuts: Boolean(formHooks),
        takesPastedFiles: false,
        state: memory?.keptInputs.get(control.key) as string | undefined,
      });
      onScopeEnd(scope, () => void memory?.keptInputs.set(control.key, drawingLogic.getState()), drawingLogic.destroy);
      uploadOnSubmit(connection, $injector, {
        hasFiles$: drawingLogic.isDrawn$,
        getUploads: async () => [{ ...(await drawingLogic.buildResult()), label: $injector.get('$translate').instant('FILES.DRAWING') }],
      });
      const { canvasWidth$, isDrawn$ } = drawingLogic;
      const width$ = ObservableValue(0);
      // People turn their phone to sign, and back afterwards. The canvas then keeps its width, and is shown smaller.
      const followWidth = (width: number) => canvasWidth$.setValue(Math.max(width, (isDrawn$.getValue() && canvasWidth$.getValue()) || 0));
      onScopeEnd(scope, width$.onChange(followWidth));
      expose(scope, { drawingLogic, width$, errorMessage$: computed(scope, [isDrawn$], demand) });
    }),
  });
