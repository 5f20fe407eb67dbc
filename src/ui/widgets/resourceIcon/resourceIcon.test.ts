/*
 * Drives the icon search dialog and the settings rows with a simulated backend and store, and
 * checks that the complete icon font loads on demand. openSearch holds back the responses to
 * requests, so a test decides their order and can let one fail. showRows does the same for store
 * actions, whose promises stay pending until the test resolves them. Both helpers return handles
 * that read the rendered page, and the tests poll with a digest, because AngularJS settles its
 * promises and updates the page there.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../../binding/observableValue';
import '../../dialogs';
import '../../shortcuts';
import { dialogKit } from '../../testing/dialogs';
import { draw } from '../../testing/kit';
import '../../testing/allWidgets';

/**
 * Does nothing until showRows replaces it, so the hook also works after tests that draw no page.
 */
let release = () => {};
afterEach(() => release());

const hits = (names: string[]) => names.map((name) => ({ objectID: name, name, css_class: `fa-${name}` }));

/** Simulates an index whose responses are controlled by the test. */
async function openSearch() {
  // In the order of sending, so an index such as requests[2] identifies one search throughout a
  // test.
  const requests: { params: Record<string, string>; headers: object; answer(names: string[], total?: number): void; fail(): void }[] = [];
  // Takes the place of AngularJS's own backend. The parameters are read back from the final URL,
  // so numbers and booleans arrive as strings, such as '1000' and 'false'. The base address is
  // needed because the URL may be relative.
  const $httpBackend = (_method: string, url: string, _data: unknown, callback: (status: number, data: unknown) => void, headers: object) =>
    requests.push({
      params: Object.fromEntries(new URL(url, document.baseURI).searchParams),
      headers,
      // Without a total, the names are the complete result, and there is nothing more to load.
      answer: (names, total = names.length) => callback(200, { nbHits: total, hits: hits(names) }),
      // AngularJS uses the status -1 for requests that got no response, and rejects their promise.
      fail: () => callback(-1, ''),
    });
  const kit = dialogKit({ $httpBackend } as object);
  // Gets the chosen icon, or 'rejected' if the dialog was closed without a choice or did not open.
  const outcome = vi.fn();
  kit.injector
    .get('ResourceIconSearchDialog')()
    .open()
    .then(outcome, () => outcome('rejected'));
  // Repeats the digest before each attempt, since a response or a debounced query may arrive
  // between two attempts.
  const until = (check: () => void) =>
    vi.waitFor(() => {
      kit.digest();
      check();
    });
  const icons = () => kit.boxes().find('.tavrin-resource-icon-search').last().children().toArray();
  return {
    ...kit,
    requests,
    outcome,
    until,
    icons,
    names: () => icons().map(({ title }) => title),
    // Setting the value fires no event, so the input event is triggered by hand.
    type: (text: string) => kit.boxes().find('input').val(text).trigger('input'),
  };
}

test('searches icons after a pause in typing; ignores responses to earlier queries', async () => {
  const { requests, until, names, icons, type, boxes, outcome, closed } = await openSearch();
  await until(() => expect(requests).toHaveLength(1));
  requests[0].answer(['plane', 'tree'], 1500);
  await until(() => expect(names()).toEqual(['plane', 'tree']));
  // An empty query and the first page are left out of the request.
  expect(requests[0].params).toEqual({ hitsPerPage: '1000', analytics: 'false' });
  expect(requests[0].headers).not.toHaveProperty('Authorization', expect.anything());

  await until(() => expect(document.activeElement).toBe(boxes().find('input')[0]));
  // With 2 of 1500 icons shown, the next page is ceil(2 / 1000) = 1.
  boxes().find('button:contains("LOAD_MORE")')[0].click();
  // The three changes come within the debounce time of 200 ms, so they cause a single search, for
  // the trimmed text.
  for (const text of ['s', 'sh', ' ship ']) type(text);
  await until(() => expect(requests).toHaveLength(3));
  expect(requests.slice(1).map(({ params: { query, page } }) => [query, page])).toEqual([
    [undefined, '1'],
    ['ship', undefined],
  ]);
  requests[2].answer(['ship', 'shirt'], 3);
  await until(() => expect(names()).toEqual(['ship', 'shirt']));
  // This answers the request for more icons of the empty query. The query is "ship" by now, so
  // "late" must not show up in the later checks.
  requests[1].answer(['late']);

  boxes().find('button:contains("LOAD_MORE")')[0].click();
  await until(() => expect(requests).toHaveLength(4));
  // "shirt" is already shown and is dropped by its id. That leaves three icons, which equals the
  // total, so the button disappears.
  requests[3].answer(['shirt', 'anchor'], 3);
  await until(() => expect(names()).toEqual(['ship', 'shirt', 'anchor']));
  expect(boxes().find('button:contains("LOAD_MORE")')).toHaveLength(0);

  type('x');
  await until(() => expect(requests).toHaveLength(5));
  // A failed search keeps the three icons on the page, and typing again still sends a request.
  requests[4].fail();
  type('y');
  await until(() => expect(requests).toHaveLength(6));
  expect(names()).toHaveLength(3);
  icons()[2].click();
  await until(() => expect(outcome).toHaveBeenCalledWith({ id: 'anchor', name: 'anchor', className: 'fa fa-anchor' }));
  await closed();
});

test('the search does not open if the first request fails', async () => {
  const { requests, outcome, until, boxes } = await openSearch();
  await until(() => expect(requests).toHaveLength(1));
  // The dialog waits for this request before it opens, so its failure rejects the result and no
  // box is drawn.
  requests[0].fail();
  await until(() => expect(outcome).toHaveBeenCalledWith('rejected'));
  expect(boxes()).toHaveLength(0);
});

function showRows(list: object) {
  // The space before the name checks that initials are taken from the trimmed name.
  const list$ = ObservableValue<any>({ id: 1, name: ' Plans', ...list });
  const uploads: (() => void)[] = [];
  const dispatched: any[] = [];
  const kit = dialogKit({
    TavrinStore: {
      list: () => ({
        update: (payload: object) => ({ payload }),
        uploadImage: ({ file }: any) => ({ upload: file.name }),
        deleteImage: () => ({ clear: true }),
      }),
      // Records the fields of an update, or the whole action for uploads and deletions. Each call
      // adds a resolver to uploads, so uploads[0] settles the first action, whatever its kind.
      dispatch(action: any) {
        dispatched.push(action.payload ?? action);
        return new Promise<void>((resolve) => uploads.push(resolve));
      },
    },
    TavrinUrlService: { fileUrl: () => '/picture' },
    TavrinFileService: { onFilesPasted: () => () => {}, shouldPastedTextBeIgnored: () => false },
    TavrinUiSrcPool: { load: async () => 'blob:picture' },
    SoundService: { canRecordAudio: () => false },
    tavrinLazyLoad: { makeDialog: () => () => null },
  });
  const page = draw(
    kit.injector,
    `<tavrin-ui-list><tavrin-ui-list-section>
      <tavrin-resource-icon-config-rows list="list$"></tavrin-resource-icon-config-rows>
    </tavrin-ui-list-section></tavrin-ui-list>`,
    { list$ },
  );
  release = page.release;
  const tiles = () => page.element.find('.tavrin-resource-icon-config-rows__icon').toArray();
  return {
    ...kit,
    page,
    list$,
    uploads,
    dispatched,
    tiles,
    selected: () => tiles().flatMap(({ title, ariaPressed }) => (ariaPressed === 'true' ? [title] : [])),
  };
}

test('a list has one icon: a preset, none, or one from the search', () => {
  const { list$, tiles, selected, dispatched, digest } = showRows({ iconClassNames: ' fa fa-heart ' });
  expect([tiles().length, tiles()[0].textContent?.trim()]).toEqual([7, 'Pl']);
  expect(selected()).toEqual(['LIST_SETTINGS_DIALOG.ICONS.HEALTH']);
  // The heart is already selected, so this click dispatches nothing. The store never changes
  // list$, so the next two clicks are still compared with the heart.
  tiles()[5].click();
  tiles()[0].click();
  tiles()[1].click();
  expect(dispatched).toEqual([{ iconClassNames: null }, { iconClassNames: 'fa fa-plane' }]);

  // No preset has this class, so an additional tile stands for it.
  list$.setValue({ id: 1, name: 'Plans', iconClassNames: 'fa lucide-sailboat' });
  digest();
  expect(selected()).toEqual(['LIST_SETTINGS_DIALOG.ICONS.CUSTOM']);
});

test('uploads one image at a time, and can remove it', async () => {
  const { page, boxes, digest, dispatched, uploads, closed } = showRows({ imageId: 'p' });
  const menu = async () => {
    page.element.find('.tavrin-ui-list__row:contains("IMAGE")')[0].click();
    await vi.waitFor(() => {
      digest();
      expect(boxes().find('tavrin-ui-files-select')).toHaveLength(1);
    });
    return boxes();
  };
  // Opens the menu, drops a file on it and waits until the box has closed, so that the next call
  // starts from the same state.
  const drop = async (name: string) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(['x'], name, { type: 'image/png' }));
    (await menu()).find('tavrin-ui-files-select')[0].dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true }));
    await vi.waitFor(() => {
      digest();
      expect(boxes()).toHaveLength(0);
    });
    await closed();
  };
  await drop('a.png');
  // The first upload is still pending, so this file is ignored.
  await drop('b.png');
  expect(dispatched).toEqual([{ upload: 'a.png' }]);
  // Settles the first upload, which ends the loading state and removes the spinner.
  uploads[0]();
  await vi.waitFor(() => {
    digest();
    expect(page.element.find('.tvi-spinner')).toHaveLength(0);
  });
  (await menu()).find('.tavrin-ui-list__row:contains("CLEAR_IMAGE")')[0].click();
  expect(dispatched.at(-1)).toEqual({ clear: true });
  await closed();
});

test('loads the full icon set for an icon that the default font lacks', async () => {
  const icon = document.body.appendChild(Object.assign(document.createElement('i'), { className: 'fa lucide-sailboat' }));
  // The style sheet arrives through a dynamic import after the animation has started, hence the
  // long timeout. A quoted, non-empty content means that the rule for this icon applies.
  await vi.waitFor(() => expect(getComputedStyle(icon, '::before').content).toMatch(/^".+"$/), 10_000);
  expect(getComputedStyle(icon).fontFamily).toContain('Whole');
  icon.remove();
});
