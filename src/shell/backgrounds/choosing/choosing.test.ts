import { expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import { draw, testInjector } from '../../../framework/testing';
import type { Background } from '../../../shared/records';
import '../../../binding/testing/all';
import './ownBackgrounds.dialogs';
import './tavrinBackgroundTiles.dialogs';
import { getStandardBackgrounds } from './userThemeDialog.dialogs';

/**
 * Only the fields that these tests need are filled in, hence the cast.
 */
const background = (id: number, type: Background['type'], theme: Background['theme'] = 'light', tag?: string) =>
  ({ id, type, theme, resourceTags: tag ? [{ appType: 'fendra', tag }] : [] }) as unknown as Background;

/**
 * The index is one less than the id: catalogue[1] is the light colour 2, catalogue[4] the special
 * theme 5 and catalogue[5] the uploaded picture 6.
 */
const catalogue = [
  background(1, 'adminTexture'),
  background(2, 'adminColor', 'light', 'visible'),
  background(3, 'adminColor', 'dark'),
  background(4, 'adminImage'),
  background(5, 'adminThemes', 'tron'),
  background(6, 'userImage'),
];

test('standard backgrounds: colours, pictures, textures with the same brightness, and the selected one last', () => {
  // The filter removes the dark colour 3, while 5 and 6 drop out because of their types. Picture 4
  // comes before texture 1, and colour 2, which has the tag, comes last.
  expect(getStandardBackgrounds(catalogue, ({ theme }) => theme !== 'dark').map(({ id }) => id)).toEqual([4, 1, 2]);
  expect(getStandardBackgrounds(catalogue, ({ theme }) => theme === 'dark').map(({ id }) => id)).toEqual([3]);
});

/** Renders the content of the theme dialog. */
async function openThemes(chosen: Background) {
  const updateUserBackgroundSettings = vi.fn();
  // Receives what the dialog service is given, so that the controller can be invoked below.
  let options: any;
  const provide = {
    AuthenticationService: { currentUser$: ObservableValue({}) },
    BackgroundsService: {
      BACKGROUND_STYLES: [],
      areTransparentThemesSupported: () => true,
      getBackgroundForSettings: async () => chosen,
      getBackgroundSettingsForUser: () => ({ backgroundId: chosen.id }),
      getBackgroundPreviewStyles: () => ({}),
      getTransparentDefault: () => false,
      isDarkBackground: (shown?: Background) => shown?.theme === 'dark',
      updateUserBackgroundSettings,
    },
    TavrinConfirmService: {},
    TavrinFileUploadService: {},
    TavrinStore: { currentUser: () => ({ loadBackgrounds: () => injector.get('$q').resolve(catalogue) }) },
    TavrinUiDialogService: { createDialog: (given: object) => (options = given) },
    ToastService: {},
  };
  // The store above refers to this constant, which works because loadBackgrounds is not called
  // before the constant has been assigned.
  const injector = testInjector({ modules: ['kelbro', 'tavrin.dialogs' as 'kelbro'], provide });
  injector.get('UserThemeDialog')();
  const scope: any = injector.get('$rootScope').$new();
  (injector as any).invoke(options.controller, undefined, { $scope: scope });
  // Promises of $q settle only during a digest, native ones between the attempts. Running a digest
  // in every attempt lets chains of both kinds finish.
  await vi.waitFor(() => {
    injector.get('$rootScope').$digest();
    expect(scope.choice.selectedId$.getValue()).toBe(chosen.id);
  });
  return { scope, injector, updateUserBackgroundSettings };
}

// Each row holds a title, the chosen background and the settings to be stored. A missing
// backgroundId means that the selection is left alone, whereas null gives it up for the default.
test.each([
  ['a standard background gives way to the default of the other brightness', catalogue[1], { backgroundId: null, dark: true }],
  ['an own picture stays', catalogue[5], { dark: true }],
  ['a special theme stays', catalogue[4], { dark: true }],
])('switching to dark themes: %s', async (_name, chosen, stored) => {
  const { scope, injector, updateUserBackgroundSettings } = await openThemes(chosen);
  scope.toggleDarkTheme();
  const tiles = draw(injector, '<div><tavrin-background-tiles choice="choice"></tavrin-background-tiles></div>', { choice: scope.choice });
  // Clicks the tile that is already selected. This must store nothing, so the call made by the
  // toggle remains the only one.
  tiles.element.find('[aria-pressed=true]').trigger('click');
  tiles.release();
  expect(updateUserBackgroundSettings.mock.calls).toEqual([[stored]]);
});

test('an uploaded picture keeps the dark theme', async () => {
  const { scope, updateUserBackgroundSettings } = await openThemes({ ...catalogue[1], theme: 'dark' });
  scope.choice.select(catalogue[5]);
  // The picture itself has the light theme, but dark: true from the earlier choice is stored with
  // it.
  expect(updateUserBackgroundSettings.mock.calls).toEqual([[{ backgroundId: catalogue[5].id, dark: true }]]);
});

test('selects a new picture immediately; failures are shown and change nothing', async () => {
  const create = vi.fn(async ({ fileId }: { fileId: string }) => ({ id: 7, fileId }));
  const dismiss = vi.fn();
  const toast = vi.fn((_options: { title?: string; message: string }) => ({ dismiss }));
  const select = vi.fn();
  const backgrounds$ = ObservableValue<any[]>([catalogue[5]]);
  const logic = testInjector({
    modules: ['kelbro', 'tavrin.dialogs' as 'kelbro'],
    provide: {
      BackgroundsService: { deleteBackground: () => Promise.reject({ data: { error: { description: 'In use' } } }) },
      TavrinConfirmService: { confirmDelete: () => Promise.resolve(true) },
      TavrinFileUploadService: { uploadUserFile: async () => ({ shortId: 'f' }) },
      ToastService: { ERROR: 'error', create: toast },
    },
  }).get('OwnBackgroundsLogic')({ backgrounds$, create: create as any, select });

  // Without a file nothing may happen, so the single call of select expected below comes from the
  // second upload.
  await logic.uploadBackgroundImage(null);
  await logic.uploadBackgroundImage(new File([], 'a.png'));
  expect(select.mock.calls).toEqual([[{ id: 7, fileId: 'f' }]]);
  expect(backgrounds$.getValue().map(({ id }) => id)).toEqual([6, 7]);

  // From here on uploads fail too; deletions fail throughout this test.
  create.mockRejectedValue(new Error('too large'));
  await logic.uploadBackgroundImage(new File([], 'b.png'));
  await logic.deleteCustomBackground(catalogue[5]);
  // A plain Error leads to the general text. An error with a description from the server shows
  // that as the message, and the general text becomes the title.
  expect(toast.mock.calls.map(([{ title, message }]) => [title, message])).toEqual([
    [undefined, 'BACKGROUNDS.ERRORS.UPLOAD_FAILED'],
    ['BACKGROUNDS.ERRORS.DELETE_FAILED', 'In use'],
  ]);
  // The deletion removes the message of the failed upload, while its own message stays.
  expect(dismiss, 'the message of the first failure').toHaveBeenCalledOnce();
  // Neither failure changed the list, which still holds 6 and 7.
  expect(backgrounds$.getValue()).toHaveLength(2);
});
