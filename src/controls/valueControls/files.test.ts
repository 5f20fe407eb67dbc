/*
 * Tests the files control against stubbed services. Every recorded call ends up in `done`, so the
 * assertions compare what was sent and in which order. `place` draws the control and returns its
 * scope, and the tests then call the scope's methods directly instead of clicking on the page.
 */
import { beforeAll, beforeEach, expect, test } from 'vitest';
import { jQuery } from '../../framework/jquery';
import { ecMap } from '../../shared/testing/ecMap';
import '../../binding/testing/all';
import { ObservableValue } from '../../binding/observableValue';
import '../../entries/arrowNavigation';
import { draw } from '../../framework/testing';
import type { TranslateService } from '../../framework/translate';
import { TavrinErrorCodes } from '../../shared/errorCodes';
import '../../ui/testing/allWidgets';
import { controlInjector, makeField } from '../testing/controlKit';
import { getUploadErrorText } from '../uploadErrorText';

/** Calls to the store and other services. */
let done: unknown[] = [];
/**
 * Has to be filled before `place` is called. The control reads the queue when it is set up, and
 * the stubbed `onQueueChange` never reports a change.
 */
let queue: object[] = [];
let injector: ReturnType<typeof controlInjector>;

beforeAll(async () => {
  await import('virtual:tavrin:folder:/src/controls/valueControls');
  // `note` records a call at once. `action` only builds a name and payload pair, which reaches
  // `done` when it is dispatched, so an action that is built but not sent is not recorded.
  const note = (name: string) => (payload?: unknown) => void done.push([name, payload]);
  const action = (name: string) => (payload: unknown) => [name, payload];
  injector = controlInjector({
    TavrinConfirmService: {},
    TavrinFileService: {
      // A file with a provider cannot be previewed, which sends it down the path that opens a new
      // tab.
      canBePreviewed: ({ provider }: any) => !provider,
      canBeShownAsImage: () => false,
      getFileInfoString: () => '5 B',
      getIconForFile: () => 'icon',
      openPreviewForElement: ({ file }: any) => done.push(['preview', file.id]),
    },
    TavrinFileUploadService: {},
    TavrinStore: {
      getEcMap: () => ecMap,
      withOwnChanges: (entry: object) => entry,
      currentUser: () => ({ setupObservablePermissions: () => (permitted$: any) => permitted$.setValue(true) }),
      entry: () => ({ update: action('update'), updateFile: action('updateFile') }),
      dispatch: async (dispatched: unknown) => done.push(dispatched),
      // Returns the whole queue whatever is asked for, so leaving out uploads of other fields is
      // up to the control.
      getQueuedActionsFor: () => queue,
      onQueueChange: () => () => {},
      retryAction: note('retry'),
      dropAction: note('drop'),
    },
    TavrinUrlService: { openInNewTab: note('tab') },
    tavrinLazyLoad: { makeDialog: () => async () => ({}) },
  });
  (injector as any).loadNewModules(['tavrin.controls.values']);
});
beforeEach(() => {
  done = [];
  queue = [];
});

/**
 * The ids and the records are separate arguments, as in the stored entry. An id without a record
 * stands for a file that no longer exists.
 */
function place(files: number[], filesData: object[]) {
  const listElement = makeField('Files');
  const page = draw(
    injector,
    '<div><tavrin-ui-list><tavrin-ui-list-section><kelbro-ui-files list="list$" list-element="listElement$" list-entry="listEntry$"></kelbro-ui-files></tavrin-ui-list-section></tavrin-ui-list></div>',
    {
      list$: ObservableValue({ id: 1, workspaceId: 1 }),
      listElement$: ObservableValue(listElement),
      listEntry$: ObservableValue({
        uuid: 'entry',
        listId: 1,
        [`${listElement.uuid}_files`]: files,
        [`${listElement.uuid}_filesData`]: filesData,
      }),
    },
  );
  return { control: page.element.find('.tavrin-control').data('control-scope') as any, key: `${listElement.uuid}_files`, page };
}
const plan = { id: 1, fileName: 'plan.pdf' };
const link = { id: 2, fileName: 'Link', provider: 'link', fileUrl: 'https://example.org' };

test('files are shown in their stored order; a missing file can only be moved and removed', () => {
  // The id 9 has no record, and the records are in a different order from the ids. The names below
  // therefore prove that the ids set the order.
  const { control, key, page } = place([2, 9, 1], [plan, link]);
  const files = control.files$.getValue();
  expect(files.map(({ fileName }: any) => fileName)).toEqual(['Link', 'ERRORS.NOT_FOUND.NAME', 'plan.pdf']);
  for (const file of files) control.openFilePreview(file);
  control.renameFile(files[1], 'x');
  // The missing file adds nothing here, neither when opened nor when renamed.
  expect(done).toEqual([
    ['tab', 'https://example.org'],
    ['preview', 1],
  ]);

  // The first drop leaves the order at 2, 9, 1 and must save nothing. The model is then reversed
  // in place, as a drag would change it, and the second drop saves 1, 9, 2, with the missing
  // file's id kept.
  const drop = () => control.dragAndDrop.on['drop-model']();
  drop();
  control.filesDragAndDropModel$.getValue().reverse();
  drop();
  expect(done.slice(2)).toEqual([['update', { [key]: [1, 9, 2] }]]);
  page.release();
});

// The name is trimmed before characters are replaced, so the outer spaces vanish while the inner
// space and the question mark become underscores. A blank name and an unchanged one must not be
// sent.
test.each([
  [' my report?.pdf ', 'my_report_.pdf'],
  ['  ', undefined],
  ['plan.pdf', undefined],
])('the name "%s" is stored as %s', (typed, fileName) => {
  const { control, page } = place([1], [plan]);
  control.renameFile(plan, typed);
  expect(done.map(([, { updateParams }]: any) => updateParams.fileName)).toEqual(fileName ? [fileName] : []);
  page.release();
});

test('a failed upload shows the reason, and the user can retry or cancel it', () => {
  const upload = (uuid: string, error: object | null, elementUUID = 'field-files') => ({ uuid, error, payload: { elementUUID, file: {} } });
  // One upload waits without an error, one has failed, and one belongs to another field. The last
  // must not appear among the control's uploads.
  queue = [upload('waits', null), upload('failed', TavrinErrorCodes.NOT_AVAILABLE_OFFLINE), upload('elsewhere', null, 'other')];
  const { control, page } = place([], []);
  const uploads = control.queuedActions$.getValue();
  expect(uploads.map(({ error }: any) => control.getActionErrorText(error))).toEqual(['', 'CONTROLS.FILES.WILL_BE_UPLOADED_WHEN_ONLINE']);
  expect(control.getActionErrorText({ code: 'C7', message: 'Full' })).toBe('Full');
  const $translate = { instant: (id: string) => `text of ${id}` } as TranslateService;
  expect(getUploadErrorText($translate, TavrinErrorCodes.UNKNOWN_ERROR)).toBe('text of ERRORS.UNKNOWN_ERROR.DESCRIPTION');
  expect(control.isEmpty$.getValue()).toBe(false);

  // The first retry has a fresh event and goes through. Dropping then marks the second event as
  // handled, so the retry with the same event is ignored. The waiting upload has no error, so none
  // of the three calls does anything for it.
  for (const action of uploads) {
    control.retryAction({ event: jQuery.Event('click'), action });
    const event = jQuery.Event('click');
    control.dropAction({ event, action });
    control.retryAction({ event, action });
  }
  expect(done).toEqual([
    ['retry', { uuid: 'failed' }],
    ['drop', { uuid: 'failed' }],
  ]);
  page.release();
});
