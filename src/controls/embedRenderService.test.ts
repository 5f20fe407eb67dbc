import { expect, test, vi } from 'vitest';
import { draw } from '../framework/testing';
import { makeAppUrls } from '../shell/url/appUrls';
import { parseUrl } from '../shell/url/parseUrl';
import './embedRenderService';
import { controlInjector } from './testing/controlKit';

const serverUrl = 'https://app.lists.test';
const list = { id: 5, shortId: 'abc', workspaceId: 2 };
/** The server's response with the embed code of a page. */
let respond: () => Promise<{ html: string }>;
const loadFile = vi.fn(async (_identifiers: object) => ({ fileName: 'a.pdf' }));

const setUp = (isPhone = false, openList: object | null = null) =>
  controlInjector({
    globals: { serverUrl, isMobileApp: isPhone, appType: 'fendra', environment: 'production' },
    TavrinMobileService: { isIOS: () => isPhone },
    TavrinUrlService: {
      parseUrl,
      ...makeAppUrls({ globals: { serverUrl, appType: 'fendra', environment: 'production' } as never, getLanguage: () => 'en', window }),
    },
    TavrinStore: {
      getExternalOembedSnippet: () => respond(),
      listFile: (identifiers: object) => ({ load: () => loadFile(identifiers) }),
      entries: () => ({ loadEntryUsingAllId: async () => ({ uuid: 'entry' }) }),
    },
    WorkspacesAndListsLiveCache: {
      getList: async ({ shortId }: any) => (shortId === list.shortId ? list : Promise.reject(new Error('no'))),
      getWorkspace: async () => ({}),
    },
    CollectionService: { getList: () => openList },
  });

test.each([
  [' https://x.test/a ', '', 'href="https://x.test/a" target="_blank" tavrin-inline="x.test"', 'https://x.test/a'],
  ['https://x.test/?share=100%', 'a', 'href="https://x.test/?share=100%" target="_blank"', 'a'],
  ['https://www.x.test', ' a ', 'href="https://www.x.test" target="_blank" tavrin-inline="x.test"', 'a'],
  [`${serverUrl}/i/abc/7`, 'a', `href="${serverUrl}/i/abc/7" tavrin-inline="tavrin.example/list-entry"`, 'a'],
  [`${serverUrl}/c/abc`, 'a', `href="${serverUrl}/c/abc" tavrin-inline="tavrin.example/list"`, 'a'],
  [`${serverUrl}/w/abc`, 'a', `href="${serverUrl}/w/abc"`, 'a'],
  [
    'https://x.test/?a="><script>',
    '<b>',
    'href="https://x.test/?a=&quot;&gt;&lt;script&gt;" target="_blank" tavrin-inline="x.test"',
    '&lt;b&gt;',
  ],
])('an inline link to %s', (url, text, attributes, shown) => {
  expect(setUp().get('TavrinEmbedRenderService').buildTavrinInlineAnchorHTML({ url, text })).toBe(`<a ${attributes}>${shown}</a>`);
});

/** Renders an inline link, and returns the result. */
async function embed(url: string, injector = setUp()) {
  const page = draw(injector, `<div><a tavrin-inline href="${url}">link</a></div>`);
  injector.get('TavrinEmbedRenderService').renderHtmlContent({ element: page.element, scope: page.scope });
  await vi.waitFor(() => {
    page.digest();
    expect(page.element.html()).not.toContain('>link<');
  });
  page.release();
  return page.element.children();
}

test("external markup runs in frames without access to the user's data", async () => {
  respond = async () => ({ html: '<iframe src="https://video.test/1" width="640" onload="alert(1)" height="x"></iframe>' });
  const frame = (await embed('https://video.test/watch')).children()[0] as HTMLIFrameElement;
  expect(frame.src).toBe('https://video.test/1');
  expect([frame.getAttribute('width'), frame.getAttribute('height'), frame.getAttribute('onload')]).toEqual(['640', null, null]);
  expect(frame.sandbox.contains('allow-scripts')).toBe(true);

  for (const html of [
    '<blockquote>a</blockquote><script src="https://evil.test/x.js"></script>',
    '<img src=x onerror=alert(1)>',
    '<iframe src="javascript:alert(1)"></iframe>',
    '<iframe src="https://video.test/1"></iframe><script>alert(1)</script>',
    `<iframe src="${serverUrl}/admin"></iframe>`,
  ]) {
    respond = async () => ({ html });
    const wrapper = await embed('https://video.test/watch');
    expect(wrapper.attr('tavrin-inline-component')).toBe('video.test');
    expect(
      wrapper
        .find('*')
        .toArray()
        .map(({ localName }) => localName),
    ).toEqual(['iframe']);
    expect((wrapper.children()[0] as HTMLIFrameElement).sandbox.contains('allow-same-origin')).toBe(false);
  }
});

test('a widget gets the encoded name from the link, and runs in the same kind of frame', async () => {
  const frame = (await embed('https://zapier.com/apps/a%22b&<x>/integrations')).find('iframe').addBack('iframe')[0] as HTMLIFrameElement;
  const source = new DOMParser().parseFromString(decodeURIComponent(frame.src.split('#')[1]), 'text/html').querySelector('script')?.src;
  expect(source).toContain('?services=a%2522b%26%253Cx%253E&limit=10&html_id=zapier-embed-');
  expect(frame.sandbox.contains('allow-same-origin')).toBe(false);
});

test('if a page cannot be embedded, a link shows the reason', async () => {
  respond = () => Promise.reject(new Error('Not <here>'));
  const link = await embed('https://x.test/a');
  expect([link.attr('href'), link.attr('target'), link.text()]).toEqual(['https://x.test/a', '_blank', 'Not <here>']);
});

test('links to lists, entries and files of this app become cards, or stay links if the record cannot be loaded', async () => {
  const entry = await embed(`${serverUrl}/i/abc/7`);
  expect(entry.attr('tavrin-inline-component')).toBe('tavrin.example/list-entry');
  expect(entry.find('tavrin-badge').attr('open-as-modal')).toBe('true');
  expect((await embed(`${serverUrl}/i/abc/7`, setUp(false, list))).find('tavrin-badge').attr('open-as-modal')).toBe('false');
  expect((await embed(`${serverUrl}/c/abc/name`)).find('tavrin-list-badge').length).toBe(1);
  await embed(`${serverUrl}/api/v1/lists/007/files/08`);
  expect(loadFile).toHaveBeenCalledWith({ listId: 7, id: 8 });

  const service = setUp(true).get('TavrinEmbedRenderService');
  const scope = {} as angular.IScope;
  await expect(service.getEmbedContentForUrl({ url: 'https://x.test', scope })).rejects.toThrow('iframes are not supported');
  await expect(
    setUp()
      .get('TavrinEmbedRenderService')
      .getEmbedContentForUrl({ url: `${serverUrl}/c/gone`, scope }),
  ).rejects.toThrow('no');
});
