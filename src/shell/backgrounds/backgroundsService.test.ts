import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { testInjector } from '../../framework/testing';
import type { Background } from '../../shared/records';
import '../../binding/testing/all';
import './backgroundsService';

/**
 * The overrides are spread last, so a test states only what differs from a plain light colour
 * without a file.
 */
const background = (id: number, more: Partial<Background> = {}): Background => ({
  id,
  type: 'adminColor',
  theme: 'light',
  style: null,
  colorHex: '#aabbcc',
  fileId: null,
  previewFileShortId: null,
  resourceTags: [],
  ...more,
});

/**
 * The first two entries double as the light and the dark default, so their positions matter.
 * Elsewhere the index is one less than the id: stored[3] has id 4.
 */
const stored = [
  background(1),
  background(2, { theme: 'dark' }),
  background(3, { type: 'adminThemes', theme: 'tron' }),
  background(4, { type: 'listImage', theme: 'darkTransparent', fileId: 'f4', style: 'tile' }),
  background(5, { type: 'userImage', theme: 'lightTransparent', fileId: 'f5' }),
];

function setUp({ isGuest = false, provide = {}, settings = {} as Record<string, unknown>, dispatch = vi.fn(async () => {}) } = {}) {
  document.body.insertAdjacentHTML('beforeend', '<div class="tavrin-background"></div>');
  // A guest is represented by a null user, which leaves the service without any settings.
  const currentUser$ = ObservableValue<any>(isGuest ? null : { id: 7, backgroundId: null, settings });
  let params: any = {};
  const followers = new Set<() => void>();
  const getBackground = vi.fn(async ({ backgroundId }: { backgroundId: number }) => {
    const found = stored.find(({ id }) => id === backgroundId);
    // The code equals NOT_FOUND below, so an unknown id such as 99 counts as deleted and not as a
    // failed request.
    if (!found) throw { code: 'C2' };
    return found;
  });
  // Answers like a server that returns the complete record: the stored background with the changed
  // fields laid over it.
  const put = vi.fn(async (_path: string, body: object) => ({ ...stored.find(({ id }) => id === (body as Background).id)!, ...body }));
  const injector = testInjector({
    provide: {
      appConfig: { getInContext: () => false },
      AuthenticationService: {
        currentUser$,
        getCurrentUserId: () => currentUser$.getValue()?.id,
        isGuest: () => isGuest,
        requestCurrentUser: async () => currentUser$.getValue(),
      },
      globals: { isMobileApp: false },
      NavigationBarParameterService: {
        getParams: () => params,
        onChange: (callback: () => void) => followers.add(callback),
        // Goes through navigate, so a change made by the service itself also reaches its own
        // callback.
        updateParams: (changes: object) => navigate({ ...params, ...changes }),
      },
      TavrinErrorCodes: { NOT_FOUND: { code: 'C2' } },
      TavrinRest: { put, delete: async () => undefined },
      TavrinStore: {
        getBackground,
        getDefaultBackground: async ({ dark }: { dark: boolean }) => stored[dark ? 1 : 0],
        // Hands the payload through unchanged, so the calls of dispatch show exactly which
        // settings would be stored.
        currentUser: () => ({ updateBackground: (payload: object) => payload }),
        dispatch,
      },
      TavrinUrlService: { getStaticStylePath: (path: string) => path, fileUrl: ({ fileId }: any) => `/files/${fileId}` },
      TavrinUiSrcPool: { load: async ({ src }: { src: string }) => src },
      $state: { current: { name: 'index' } },
      tavrinIsOnMobilePhone: false,
      tavrinIsOnTablet: false,
      ...provide,
    },
  });
  function navigate(next: object) {
    // The parameters are replaced before the callbacks run, because these read them again through
    // getParams.
    params = next;
    for (const follower of followers) follower();
  }
  const service = injector.get('BackgroundsService');
  service.init();
  const shown = () => service.activeBackground$.getValue();
  return {
    service,
    navigate,
    currentUser$,
    getBackground,
    dispatch,
    shown,
    // Choosing a background is asynchronous, so this polls until the expected id is active.
    shows: (id: number) => vi.waitFor(() => expect(shown()?.id).toBe(id)),
  };
}

afterEach(() => {
  delete document.documentElement.dataset.startTheme;
  document.querySelector('.tavrin-background')?.remove();
  document.body.className = '';
});

test('the background of the open list overrides that of the user, with its own theme', async () => {
  const { navigate, shows, shown } = setUp({ settings: { desktopBackground: { backgroundId: 2, dark: true } } });
  await shows(2);
  navigate({ selectedList: { id: 9, backgroundId: 4 } });
  await shows(4);
  expect(shown()!.theme).toBe('darkTransparent');
  expect(document.body.className).toContain('tavrin-dark-transparent-theme');
  // The style object is live, so the same reference shows the later changes too.
  const { style } = document.querySelector<HTMLElement>('.tavrin-background')!;
  await vi.waitFor(() => expect(style.backgroundImage).toBe('url("/files/f4")'));
  expect(style.backgroundSize).toBe('auto');

  navigate({ selectedList: null });
  await shows(2);
  expect(document.body.className).toContain('tavrin-dark-theme');
  expect(style.backgroundImage).toBe('');
});

test('the page starts with the theme of the last session', async () => {
  document.documentElement.dataset.startTheme = 'dark';
  const { shown, shows } = setUp({ settings: { desktopBackground: { backgroundId: 2, dark: false } } });
  // No background is active yet, but the body already has the dark class: the start theme does not
  // wait for any request.
  expect([shown(), document.body.className]).toEqual([null, expect.stringContaining('tavrin-dark-theme')]);
  await shows(2);
  expect(document.body.className).toContain('tavrin-light-theme');
});

test('a list whose background was deleted shows that of the user, whose selection is kept', async () => {
  const { navigate, shows, getBackground, dispatch } = setUp({ settings: { desktopBackground: { backgroundId: 2 } } });
  await shows(2);
  navigate({ selectedList: { id: 9, backgroundId: 4 } });
  await shows(4);
  navigate({ selectedList: { id: 8, backgroundId: 99 } });
  await shows(2);
  // Each round runs the choice again for a list whose background is already known to be missing.
  for (let time = 0; time < 5; time++) navigate({ selectedList: { id: 8, backgroundId: 99 } });
  // Gives superfluous requests time to happen, since their absence cannot be waited for.
  await new Promise((resolve) => setTimeout(resolve, 20));
  // Only requests for 99 are counted, as the user's own background 2 may be requested more often.
  expect(getBackground.mock.calls.filter(([{ backgroundId }]) => backgroundId === 99)).toHaveLength(1);
  expect(dispatch).not.toHaveBeenCalled();
});

test('the selection of a deleted background is removed once, even if that cannot be stored', async () => {
  const settings = { desktopBackground: { backgroundId: 99, dark: true } };
  const { currentUser$, shows, dispatch } = setUp({ settings, dispatch: vi.fn(() => Promise.reject(new Error('offline'))) });
  await shows(2);
  // Each copy is a new object with the same settings, so the choice runs again while 99 is still
  // selected.
  for (let time = 0; time < 5; time++) currentUser$.setValue({ ...currentUser$.getValue() });
  await new Promise((resolve) => setTimeout(resolve, 20));
  // The single call clears the id but keeps dark: true, which is also why background 2, the dark
  // default, is shown above.
  expect(dispatch.mock.calls).toEqual([[{ deviceType: 'desktop', backgroundId: null, dark: true }]]);
});

// Each row holds a title, the settings of the user, further options for setUp and the expected
// theme. In the third row only mobileBackground is set, so a desktop finds no selection and shows
// the light default.
test.each([
  ['what the user chose for this kind of device wins', { desktopBackground: { backgroundId: 1, dark: true } }, {}, 'dark'],
  ['special themes stay as they are', { desktopBackground: { backgroundId: 3, dark: true, transparent: true } }, {}, 'tron'],
  ['a choice for another device does not count here', { mobileBackground: { backgroundId: 3 } }, {}, 'light'],
  ['an own picture keeps its brightness', { desktopBackground: { backgroundId: 5, transparent: true } }, {}, 'lightTransparent'],
  ['visitors on phones never see through', {}, { isGuest: true, provide: { tavrinIsOnMobilePhone: true } }, 'light'],
])('%s', async (_name, settings, options, theme) => {
  const { shown } = setUp({ settings, ...options });
  await vi.waitFor(() => expect(shown()?.theme).toBe(theme));
});

test('a changed background is shown immediately; a deleted one is replaced', async () => {
  const { service, navigate, shows, shown } = setUp();
  await shows(1);
  navigate({ selectedList: { id: 9, backgroundId: 4 } });
  await shows(4);
  await service.updateBackground({ id: 4, theme: 'light' });
  expect(shown()!.theme).toBe('light');
  // Background 4 belongs to the open list, so deleting it clears the id in the navigation
  // parameters, and the next choice ends at default 1.
  await service.deleteBackground(stored[3]);
  await shows(1);
});
