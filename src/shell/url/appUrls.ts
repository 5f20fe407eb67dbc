/*
 * Builds the URLs that the client links to and recognizes those that belong to it. `makeAppUrls`
 * derives the server's root, the host names and the link patterns once from `globals`, and the
 * returned functions share them. The language and the location of the window are read on each call
 * instead, because they can change. A public link is made by moving the server's root to the
 * public subdomain, then adding the path and finally the parameters that have a value. URLs for a
 * new tab have to pass `isSafeLink` first.
 */
import { escapeRegExp } from 'lodash-es';
import type { Globals } from '../../binding/contracts/globals';
import { TavrinControlsShared } from '../../shared/constants';
import { baseHostOf, hostOf, isLocalBase, isPublicHost, moveToSubdomain } from '../../shared/hosts';
import { encodePathSegment, isSafeLink } from '../../shared/urls';
import { getAppProtocolFromHostname, normalizeStringForLink } from '../../shared/utils/text';
import type { DockSettingsMap } from '../../ui/contracts';
import type { MailOptions, TavrinUrlService } from '../contracts';
import { serviceSettings } from '../serviceSettings';

const { apps, languages, publicSubdomain } = TavrinControlsShared;
const { marketingSiteUrl } = serviceSettings;

/**
 * Turns `//images/a.png` into `images/a.png`, so that the caller can put exactly one slash, or
 * none, in front.
 */
const withoutLeadingSlashes = (path: string) => path.replace(/^\/+/, '');

/** The dockable dialogs that are also available to visitors of a public list. */
const publicDockKeys = [
  'filters',
  'listViews',
  'mindmapUnconnectedEntries',
  'calendarUndatedEntries',
  'hierarchyUnconnectedEntries',
  'workspaceLists',
  'wikiNavigation',
];

/** Marketing pages use different names for two languages. */
const marketingLanguages: Record<string, string> = { [languages.pt.key]: 'pt-br', [languages.zh.key]: 'zh-hant' };

/**
 * The part of the URL service that can be made from `Options` alone.
 */
export type AppUrls = Pick<
  TavrinUrlService,
  | 'getAbsolutePath'
  | 'fileUrl'
  | 'getStaticPath'
  | 'getStaticStylePath'
  | 'getAppIconPath'
  | 'getCurrentAppIconPath'
  | 'getAppIconWithBackgroundPath'
  | 'getCurrentAppIconWithBackgroundPath'
  | 'getCurrentAppHostname'
  | 'getBaseHostname'
  | 'getAppHostname'
  | 'getAppProtocol'
  | 'getCurrentAppProtocol'
  | 'convertToAppUrl'
  | 'isPublicSubdomain'
  | 'convertToPublicHref'
  | 'convertToNonPublicHref'
  | 'getKeysForDockableDialogsInPublicUrl'
  | 'reduceToRelevantDockingForPublicListUrl'
  | 'getPublicListUrl'
  | 'getPublicFormUrl'
  | 'marketingPageIds'
  | 'getAbsoluteMarketingPath'
  | 'goToBookDemoMarketingPage'
  | 'getWikiHelpUrl'
  | 'getUserTagsHelpUrl'
  | 'stringifyQuery'
  | 'createMailLink'
  | 'openMail'
  | 'openInNewTab'
  | 'openAppUrlInNewTab'
  | 'parseEntryUrl'
  | 'parseFileUrl'
  | 'isAppUrl'
  | 'isInAppUrl'
>;

interface Options {
  globals: Globals;
  /** Returns the key of the current language. */
  getLanguage: () => string;
  /** The window whose location is read, and in which other URLs are opened. */
  window: Pick<Window, 'open' | 'location' | 'document'>;
}

/** Builds the URLs of the server, of other editions, and of public and marketing pages. */
export function makeAppUrls({ globals, getLanguage, window }: Options): AppUrls {
  const { appType, environment, isMobileApp } = globals;
  // Without trailing slashes, paths can be joined with a single slash, and `isInAppUrl` can
  // compare the value with an origin, which has none at its end.
  const serverRoot = globals.serverUrl.replace(/\/+$/, '');
  const edition = apps[appType];

  // The phone app gets a relative path such as `images/a.png`, while the web client gets
  // `/images/a.png`, which does not depend on the URL of the current page.
  const getStaticPath = (path: string) => (isMobileApp ? '' : '/') + withoutLeadingSlashes(path);
  const getAppIconPath = (type: string) => getStaticPath(`/images/apps/${type}/icon.png`);
  const getAppIconWithBackgroundPath = (type: string) => getStaticPath(`/images/apps/${type}/icon-with-background.png`);
  // A URL that already starts with the server's root is returned unchanged, so calling this twice
  // does no harm.
  const getAbsolutePath = (path: string) => (path.startsWith(serverRoot) ? path : `${serverRoot}/${withoutLeadingSlashes(path)}`);

  const getCurrentAppHostname = () => /^https?:\/\/([^/]+)\/?$/.exec(globals.serverUrl)?.[1] ?? globals.serverUrl;
  const getBaseHostname = () => baseHostOf(getCurrentAppHostname());
  // The current edition keeps the configured host, and only other editions get theirs from the
  // subdomain in `apps`.
  const getAppHostname = (type: string) =>
    type === appType ? getCurrentAppHostname() : hostOf(apps[type as keyof typeof apps].subdomain, getBaseHostname());
  const getAppProtocol = (type: string) => getAppProtocolFromHostname(getAppHostname(type));

  const convertToPublicHref = (url: string) => moveToSubdomain(url, publicSubdomain, serverRoot);

  function reduceToRelevantDockingForPublicListUrl(dockSettings?: DockSettingsMap | null) {
    const keys = { innerLeft: [] as string[], innerRight: [] as string[] };
    for (const [key, { dockMode, sortOrder, isOpen }] of Object.entries(dockSettings ?? {})) {
      // Dialogs that are closed, docked elsewhere or not in `publicDockKeys` do not get into the
      // link.
      if ((dockMode === 'innerLeft' || dockMode === 'innerRight') && isOpen === true && publicDockKeys.includes(key)) {
        // `splice` inserts at the given index and appends if it lies past the end. `filters` with
        // 1 enters the empty array at 0, and `listViews` with 0 then goes before it. A missing
        // `sortOrder` counts as 0.
        keys[dockMode].splice(sortOrder ?? 0, 0, key);
      }
    }
    return { dockLeft: keys.innerLeft, dockRight: keys.innerRight };
  }

  /** Parameters without a value are left out. */
  function publicUrl(kind: 'c' | 'f', shortId: string, name: string | null | undefined, items: Record<string, string | null | undefined>) {
    // If the normalized name is empty it is dropped, so the path ends with the id and not with a
    // slash.
    const path = [convertToPublicHref(serverRoot), kind, shortId, normalizeStringForLink(name)].filter(Boolean).join('/');
    // An empty string counts as no value too, so an empty array of docked dialogs, once joined,
    // adds no parameter. The view `vw` with `filters` and `views` hidden gives
    // `v=vw&hide=filters,views`.
    const query = Object.entries(items).flatMap(([key, value]) => (value ? `${key}=${value}` : []));
    return query.length > 0 ? `${path}?${query.join('&')}` : path;
  }

  const getAbsoluteMarketingPath = (pageId: string | number) => {
    const language = getLanguage();
    // A language without an entry in `marketingLanguages` is used under its own key.
    return `${marketingSiteUrl}/${marketingLanguages[language] ?? language}/?page_id=${pageId}`;
  };

  const stringifyQuery = (query: Record<string, unknown>) => {
    // Null and undefined would be written out as words, so callers remove unwanted values
    // beforehand, as `createMailLink` does.
    const pairs = Object.entries(query).map(([key, value]) => `${encodeURIComponent(key)}=${encodeURIComponent(String(value))}`);
    return pairs.length > 0 ? `?${pairs.join('&')}` : '';
  };

  const createMailLink = ({ email = '', subject = '', body = '' }: MailOptions) => {
    // Line breaks in mail links are written as CRLF. The optional `\r` in the pattern takes an
    // existing CRLF as a whole, so it is not doubled.
    const parts = { subject: subject.trim(), body: body.trim().replace(/\r?\n/g, '\r\n') };
    // Fields that are blank after trimming are dropped: the subject ` Hi ` without a body gives
    // `?subject=Hi`.
    return `mailto:${email.trim()}${stringifyQuery(Object.fromEntries(Object.entries(parts).filter(([, text]) => text)))}`;
  };

  // never open a URL that would run a script
  const openInNewTab = (url: string) => (isSafeLink(url) ? window.open(url, '_blank', 'noopener') : null);

  /** Resolves a URL like a link in the page. */
  const resolve = (url: string): Pick<URL, 'hostname' | 'origin'> =>
    URL.canParse(url, window.document.baseURI) ? new URL(url, window.document.baseURI) : { hostname: '', origin: '' };

  // Matches the base host and its direct subdomains, so links to other editions are recognized as
  // well. The host is escaped, because a plain dot would match any character.
  const ownHost = `^https?://(?:\\w+\\.)?${escapeRegExp(getBaseHostname())}`;
  const entryLink = new RegExp(`${ownHost}/i/([^/]+)/([^/?#]+)`, 'i');
  // Unlike in entry links, both ids must consist of digits.
  const fileLink = new RegExp(`${ownHost}/api/v1/lists/(\\d+)/files/(\\d+)`, 'i');
  // Anything other than a string gives null. The patterns have no `g` flag, so `exec` keeps no
  // position from one call to the next.
  const find = (pattern: RegExp, url: unknown) => (typeof url === 'string' ? pattern.exec(url) : null);
  // compare names without the port, which only local servers have
  const rootHostname = getBaseHostname().replace(/:\d+$/, '');

  return {
    getAbsolutePath,
    fileUrl({ listId, fileId, relative }) {
      // Undefined, null and an empty string stand for a file outside a list, while the id 0 is
      // kept. List 5 and file 7 give `/api/v1/lists/5/files/7`.
      const list = listId === undefined || listId === null || listId === '' ? '' : `/lists/${encodePathSegment(listId)}`;
      const path = `/api/v1${list}/files/${encodePathSegment(fileId)}`;
      return relative === true ? path : getAbsolutePath(path);
    },
    getStaticPath,
    getStaticStylePath: (path) => getStaticPath((environment === 'development' ? 'styles/' : '') + withoutLeadingSlashes(path)),
    getAppIconPath,
    getCurrentAppIconPath: () => getAppIconPath(appType),
    getAppIconWithBackgroundPath,
    getCurrentAppIconWithBackgroundPath: () => getAppIconWithBackgroundPath(appType),

    getCurrentAppHostname,
    getBaseHostname,
    getAppHostname,
    getAppProtocol,
    getCurrentAppProtocol: () => getAppProtocol(appType),
    convertToAppUrl: (url, app) => moveToSubdomain(url, app.subdomain, serverRoot),

    isPublicSubdomain: () => isPublicHost(window.location.host),
    convertToPublicHref,
    // Without the public subdomain the URL is returned as it is, else that of the current edition
    // takes its place.
    convertToNonPublicHref: (url) => (url.includes(`//${publicSubdomain}.`) ? moveToSubdomain(url, edition.subdomain, serverRoot) : url),
    getKeysForDockableDialogsInPublicUrl: () => publicDockKeys,
    reduceToRelevantDockingForPublicListUrl,
    getPublicListUrl({ listShortId, listName, viewShortId, hide, dockSettings }) {
      const { dockLeft, dockRight } = reduceToRelevantDockingForPublicListUrl(dockSettings);
      return publicUrl('c', listShortId, listName, {
        v: viewShortId,
        hide: hide?.join(','),
        dockLeft: dockLeft.join(','),
        dockRight: dockRight.join(','),
      });
    },
    getPublicFormUrl: ({ listShortId, listName, viewShortId }) => publicUrl('f', listShortId, listName, { v: viewShortId }),

    marketingPageIds: edition.marketingPageIds,
    getAbsoluteMarketingPath,
    getUserTagsHelpUrl: () => serviceSettings.userTagsHelpUrl,
    getWikiHelpUrl: () => serviceSettings.wikiHelpUrl,
    goToBookDemoMarketingPage() {
      // The marketing URL already contains `?page_id=`, so a further parameter has to follow with
      // `&`.
      openInNewTab(`${getAbsoluteMarketingPath(edition.marketingPageIds.bookDemo)}&appType=${appType}`);
    },

    stringifyQuery,
    createMailLink,
    openMail(mail) {
      // the phone passes the URL to its mail app, and a new window would stay empty
      if (isMobileApp) window.location.href = createMailLink(mail);
      else openInNewTab(createMailLink(mail));
    },
    openInNewTab,
    openAppUrlInNewTab(url) {
      // Other editions are trusted, so they may access the window that has opened them. This is required to reuse the same tab for the next
      // click.
      if (isSafeLink(url)) window.open(url, url);
    },

    parseEntryUrl(url) {
      const match = find(entryLink, url);
      // Gives null if the URL is not an entry link, so callers have to check before they read the
      // ids.
      return match && { listShortId: match[1], entryAllId: match[2] };
    },
    parseFileUrl(url) {
      const match = find(fileLink, url);
      return match && { listId: match[1], fileId: match[2] };
    },
    isAppUrl(url) {
      const { hostname } = resolve(url);
      // The leading dot excludes hosts that merely end in the same letters, such as
      // `mytavrin.example`. The bare base host counts only if it is a local one. A URL that cannot
      // be parsed has an empty host name and does not match.
      return hostname.endsWith(`.${rootHostname}`) || (hostname === rootHostname && isLocalBase(hostname));
    },
    // Compares protocol, host and port together, so a URL of another edition can pass `isAppUrl`
    // and still fail here.
    isInAppUrl: (url) => resolve(url).origin === serverRoot,
  };
}
