import { expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import { buildConstants } from '../../shared/buildConstants';
import '../../binding/observableValue';
import type { DockMode } from '../../ui/contracts';
import { makeAppUrls } from './appUrls';
import './tavrinUrlService';

const production = { ...buildConstants, environment: 'production' as const, appType: 'fendra' as const, workerScript: '' };
const server = 'https://fendra.tavrin.test';

function makeUrlService(globals: Partial<typeof buildConstants> = {}, language = 'en') {
  const open = vi.fn();
  const page = { href: server, host: 'public.tavrin.test' };
  const appUrls = makeAppUrls({
    globals: { ...production, serverUrl: server, ...globals },
    getLanguage: () => language,
    window: { open, location: page, document: { baseURI: `${server}/c/abc` } } as any,
  });
  return { ...appUrls, open, page };
}

test('URLs on the server and of static files', () => {
  const web = makeUrlService({ serverUrl: `${server}/` });
  const phone = makeUrlService({ isMobileApp: true });
  expect(['login', '//login', `${server}/x`].map(web.getAbsolutePath)).toEqual([`${server}/login`, `${server}/login`, `${server}/x`]);
  expect(web.fileUrl({ listId: 12, fileId: 34, relative: true })).toBe('/api/v1/lists/12/files/34');
  expect(web.fileUrl({ fileId: 34 })).toBe(`${server}/api/v1/files/34`);
  expect([web, phone].map(({ getStaticPath }) => getStaticPath('/images/x.png'))).toEqual(['/images/x.png', 'images/x.png']);
  expect(makeUrlService({ environment: 'development' }).getStaticStylePath('/x.css')).toBe('/styles/x.css');
});

test('other editions have similar URLs', () => {
  const { getAppHostname, getAppProtocol, getBaseHostname, convertToAppUrl, isAppUrl, isInAppUrl } = makeUrlService();
  expect([getBaseHostname(), getAppHostname('fendra'), getAppHostname('pemmo')]).toEqual([
    'tavrin.test',
    'fendra.tavrin.test',
    'pemmo.tavrin.test',
  ]);
  expect(getAppProtocol('pemmo')).toBe('pemmotavrin');
  expect(convertToAppUrl(`${server}/c/x`, { type: 'pemmo', subdomain: 'pemmo' })).toBe('https://pemmo.tavrin.test/c/x');
  expect(['https://pemmo.tavrin.test', '/x', 'https://tavrin.test', 'https://eviltavrin.test', 'https://['].map(isAppUrl)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ]);
  expect(['../x', `${server}/y`, 'http://fendra.tavrin.test', '//pemmo.tavrin.test'].map(isInAppUrl)).toEqual([true, true, false, false]);
});

test('public links contain the view, hidden parts, and open docked dialogs that visitors can use', () => {
  const { getPublicListUrl, getPublicFormUrl } = makeUrlService();
  const list = { listShortId: 'abc', listName: 'Q3 Plan & Budget!' };
  const docked = (dockMode: DockMode, sortOrder?: number, isOpen = true) => ({ dockMode, sortOrder, isOpen });
  const dockSettings = {
    filters: docked('innerLeft', 0),
    listViews: docked('innerLeft', 0),
    wikiNavigation: docked('innerLeft', 9),
    listUsers: docked('innerRight'),
    workspaceLists: docked('outerLeft'),
    calendarUndatedEntries: docked('innerRight', 0, false),
  };
  expect(getPublicListUrl({ ...list, viewShortId: 'vA1', hide: ['filters', 'views'], dockSettings })).toBe(
    'https://public.tavrin.test/c/abc/q3-plan-budget?v=vA1&hide=filters,views&dockLeft=listViews,filters,wikiNavigation',
  );
  expect(getPublicListUrl({ listShortId: 'abc', listName: '计划' })).toBe('https://public.tavrin.test/c/abc');
  expect(getPublicFormUrl({ ...list, viewShortId: 'vA1' })).toBe('https://public.tavrin.test/f/abc/q3-plan-budget?v=vA1');
  expect(makeUrlService({ serverUrl: 'http://fendra.tavrin.test' }).getPublicFormUrl(list)).toMatch(/^http:\/\/public\./);
});

test('marketing pages, e-mails and windows', () => {
  expect(['pt', 'zh', 'de'].map((language) => makeUrlService({}, language).getAbsoluteMarketingPath(7))).toEqual(
    ['pt-br', 'zh-hant', 'de'].map((segment) => `${location.origin}/about-us/${segment}/?page_id=7`),
  );
  const { createMailLink, openMail, openInNewTab, open } = makeUrlService();
  expect(createMailLink({ email: ' a@b.example ', subject: ' Hi & co ', body: 'one\ntwo\r\n' })).toBe(
    'mailto:a@b.example?subject=Hi%20%26%20co&body=one%0D%0Atwo',
  );
  openMail({ email: 'a@b.example' });
  openInNewTab('javascript:alert(1)');
  expect(open.mock.calls).toEqual([['mailto:a@b.example', '_blank', 'noopener']]);

  const phone = makeUrlService({ isMobileApp: true });
  phone.openMail({ email: 'a@b.example' });
  expect(phone.page.href).toBe('mailto:a@b.example');
});

test('links to entries and files of this server', () => {
  const { parseEntryUrl, parseFileUrl } = makeUrlService();
  expect(parseEntryUrl('HTTPS://pemmo.tavrin.test/i/abc/123/some-name?v=x')).toEqual({ listShortId: 'abc', entryAllId: '123' });
  expect(['https://a.b.tavrin.test/i/abc/1', 'https://tavrinxtest/i/abc/1', 5, null].map(parseEntryUrl)).toEqual([null, null, null, null]);
  expect(parseFileUrl('https://tavrin.test/api/v1/lists/12/files/34?size=2')).toEqual({ listId: '12', fileId: '34' });
});

/** Starts a client with a few states, and returns the service. */
function openClient({ isMobileApp = false, desktop = {} }: { isMobileApp?: boolean; desktop?: object } = {}) {
  const globals = { ...production, serverUrl: location.origin, isMobileApp };
  const injector = testInjector({ provide: { globals, TavrinDesktopService: { isAppInstalled: () => false, ...desktop } } });
  const { stateRegistry } = injector.get('$uiRouter');
  const hidden = '&hide&dockLeft&dockRight&iframesource';
  stateRegistry.register({ name: 'index', url: '/' });
  stateRegistry.register({
    name: 'list',
    url: `/c/:listShortId/{listName}?v${hidden}`,
    params: { listName: { value: null, squash: true }, filter: null },
  } as any);
  stateRegistry.register({
    name: 'list.entry',
    url: '^/i/:listShortId/:entryAllId/{entryName}',
    params: { entryName: { value: null, squash: true } },
  });
  stateRegistry.register({ name: 'workspace', url: '/w/:workspaceShortId' });
  stateRegistry.register({ name: 'userView', url: '/view/:type' });
  stateRegistry.register({ name: 'userView.entry', url: '/entry/:listShortId/:entryAllId' });
  stateRegistry.register({ name: 'broken', url: '/broken', resolve: { never: () => Promise.reject(new Error('no')) } });
  const $state = injector.get('$state');
  $state.defaultErrorHandler(() => {});
  return { injector, $state, urls: injector.get('TavrinUrlService') };
}

test('a link within a list keeps its view, a link to another list only the presentation of the page', async () => {
  const { $state, urls } = openClient();
  await $state.go('list', { listShortId: 'abc', listName: 'plan', v: 'vA1', hide: 'filters', iframesource: 'msteams' });
  const carried = { hide: 'filters', iframesource: 'msteams' };

  expect(urls.getListState({ listShortId: 'abc' })).toMatchObject({
    name: 'list',
    params: { v: 'vA1', listShortId: 'abc', listName: 'plan', ...carried },
  });
  expect(urls.getListState({ includeView: false }).params).toEqual({ v: null, listShortId: 'abc', filter: undefined, ...carried });
  expect(urls.getListState({ listShortId: 'xyz', listName: 'My List' }).params).toEqual({
    v: null,
    listShortId: 'xyz',
    listName: 'my-list',
    filter: undefined,
    ...carried,
  });
  expect(urls.getListHref({ listShortId: 'xyz' })).toContain('hide=filters');
  expect(urls.getWorkspaceHref({ workspaceShortId: 'w1' })).toMatch(/\/w\/w1$/);
  expect(openClient({ isMobileApp: true }).urls.getWorkspaceHref({ workspaceShortId: 'w1', absolute: true })).toBe(
    `${location.origin}/w/w1`,
  );
  expect(urls.getEntryState({ entryAllId: 'e1', relativeToCurrentState: true })).toEqual({
    name: 'list.entry',
    params: { v: 'vA1', listShortId: 'abc', entryAllId: 'e1', ...carried },
  });

  const links = ['Call &amp; client', 'Größe', '$&', null].map((entryName, index) => ({
    listShortId: 'abc',
    entryAllId: `e ${index}`,
    entryName,
  }));
  const expectSameLinks = () =>
    expect(links.map(urls.getEntryHref)).toEqual(
      links.map((link) => {
        const { name, params } = urls.getEntryState(link);
        return $state.href(name, params);
      }),
    );
  expectSameLinks();
  await urls.goToEntryState({ entryAllId: 'e1', entryName: 'Call &amp; client' });
  expectSameLinks();
  expect(urls.getEntryState({}).params).toMatchObject({ entryAllId: 'e1', entryName: 'call-client' });
  expect(urls.state$.getValue().name).toBe('list.entry');
});

test('an entry opens above the current page if the page supports it', async () => {
  const { $state, urls } = openClient();
  const target = { listShortId: 'abc', entryAllId: 'e1', relativeToCurrentState: true };
  await $state.go('index');
  expect(urls.getEntryState(target).name).toBe('list.entry');
  await $state.go('userView', { type: 'today' });
  expect(urls.getEntryState(target)).toEqual({ name: 'userView.entry', params: { listShortId: 'abc', entryAllId: 'e1' } });
  await urls.goToEntryState(target);
  expect(urls.getEntryState(target).name).toBe('userView.entry');
});

test('waiting for the current transition never fails', async () => {
  const { $state, urls } = openClient();
  const steps: string[] = [];
  const first = urls.awaitCurrentStateTransition().then(() => steps.push('first state'));
  steps.push('waiting');
  await $state.go('index');
  await first;
  const failing = $state.go<string>('broken').catch(() => steps.push('failed'));
  expect(await urls.awaitCurrentStateTransition()).toBe(null);
  await failing;
  expect(steps).toEqual(['waiting', 'first state', 'failed']);
});

test('how links in texts open', async () => {
  const list = `${location.origin}/c/abc/plan?v=vA1`;
  const web = openClient().urls;
  expect(
    ['mailto:a@b.example', 'https://a.example', list, 'javascript://a.example/%0aalert(1)'].map((url) => web.getAttributesForLink({ url })),
  ).toEqual([
    { href: 'mailto:a@b.example' },
    { href: 'https://a.example', target: '_blank' },
    { href: list },
    { href: 'about:blank', target: '_blank' },
  ]);

  const phone = openClient({ isMobileApp: true });
  expect(phone.urls.getStateFromUrl({ url: list })).toMatchObject({
    name: 'list',
    params: { listShortId: 'abc', listName: 'plan', v: 'vA1' },
  });
  expect(phone.urls.getAttributesForLink({ url: list })).toEqual({
    href: phone.$state.href('list', { listShortId: 'abc', listName: 'plan', v: 'vA1' }),
  });
  // an invalid URL must not prevent the rest of the text from being displayed
  for (const url of [`${location.origin}/nowhere/x`, `${location.origin}/c/abc?a=%`]) {
    expect(phone.urls.getAttributesForLink({ url })).toEqual({ href: url, target: '_blank' });
  }
});

test('a link opens here, in the desktop app of its edition, or in a new window', () => {
  const openUrlInApp = vi.fn();
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  const { injector, urls } = openClient({ desktop: { isAppInstalled: (type: string) => type === 'murmo', openUrlInApp } });
  const url = `${location.origin}/c/abc/plan?v=vA1`;
  urls.openInApp(url, { type: 'murmo', subdomain: 'murmo' });
  urls.openInApp(`${location.origin}/c/abc`, { type: 'pemmo', subdomain: 'pemmo' });
  urls.openInApp(url, { type: 'fendra', subdomain: 'fendra' });
  expect(openUrlInApp.mock.calls).toEqual([[{ url, appType: 'murmo' }]]);
  expect(open.mock.calls).toEqual([[`http://pemmo.${location.host}/c/abc`, `http://pemmo.${location.host}/c/abc`]]);
  expect(injector.get('$location').url()).toBe('/c/abc/plan');
  open.mockRestore();
});
