import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { TavrinEmbedRenderService } from './contracts';
import { followFrameHeights, secureSnippet, writeAttributes, writeLink, writeSandbox } from './embedMarkup';

/** Part of stored texts, so it must not change with the server's URL. */
const serviceDomain = 'tavrin.example';

const noFrames = 'Embed is not support in the ios mobile app, because iframes are not supported.';

const cards = {
  listBadge: { provider: 'list', markup: '<tavrin-list-badge list="list" workspace="workspace"></tavrin-list-badge>' },
  entryBadge: {
    provider: 'list-entry',
    markup:
      '<tavrin-badge list="list" list-entry="listEntry" max-list-elements="4" image-position="\'right\'" open-as-modal="{{::showAsModal}}"></tavrin-badge>',
  },
  fileBadge: { provider: 'file', markup: '<tavrin-file-badge file="file"></tavrin-file-badge>' },
};

/** Replaces links in texts by previews: cards for records of this app, and frames for other sites. */
module('kelbro.ui.controls').factory(
  'TavrinEmbedRenderService',
  inject(
    ['$compile', '$injector', '$q', 'globals', 'TavrinMobileService', 'TavrinStore', 'TavrinUrlService'],
    ($compile, $injector, $q, globals, TavrinMobileService, TavrinStore, TavrinUrlService): TavrinEmbedRenderService => {
      const { origin } = new URL(globals.serverUrl);
      const cannotShowFrames = () => Boolean(globals.isMobileApp) && TavrinMobileService.isIOS();
      let nextId = 0;

      const wrap = (identifier: string | null, html: string) =>
        `<div ${writeAttributes({ 'tavrin-inline-component': identifier ?? '' })}>${html}</div>`;
      const compileCard = ({ provider, markup }: (typeof cards)['listBadge']) => {
        const link = $compile(wrap(`${serviceDomain}/${provider}`, markup));
        return (scope: angular.IScope) => link(scope, () => {});
      };
      const localResourcesLinkFns = {
        listBadge: compileCard(cards.listBadge),
        entryBadge: compileCard(cards.entryBadge),
        fileBadge: compileCard(cards.fileBadge),
      };
      const drawCard = (card: keyof typeof cards, scope: angular.IScope, values: object) =>
        localResourcesLinkFns[card](Object.assign(scope.$new(), values));

      // The caches depend on this service, so they are only injected when used.
      const getList = (shortId: string) => $injector.get('WorkspacesAndListsLiveCache').getList({ shortId });

      const localEmbedProviders: TavrinEmbedRenderService['localEmbedProviders'] = [
        {
          name: 'list-entry',
          urlParser: (url) => TavrinUrlService.parseEntryUrl(url),
          async contentCreator({ parsedUrl: { listShortId, entryAllId }, scope }) {
            const list = await getList(listShortId);
            if (!list) throw new Error('The list of the entry was not found.');
            const listEntry = await TavrinStore.entries({ listId: list.id }).loadEntryUsingAllId({ listEntryAllId: entryAllId });
            const showAsModal = $injector.get('CollectionService').getList()?.id !== list.id;
            return drawCard('entryBadge', scope, { list, listEntry, showAsModal });
          },
        },
        {
          name: 'list',
          urlParser(url) {
            const listId = /^[^/?#]+/.exec(url.split(`${TavrinUrlService.getBaseHostname()}/c/`)[1] ?? '')?.[0];
            return listId ? { listId } : null;
          },
          async contentCreator({ parsedUrl, scope }) {
            const list = await getList(parsedUrl.listId);
            if (!list) throw new Error('The list was not found.');
            const workspace = await $injector.get('WorkspacesAndListsLiveCache').getWorkspace({ id: list.workspaceId });
            return drawCard('listBadge', scope, { list, workspace });
          },
        },
        {
          name: 'zapier-integrations',
          urlParser(url) {
            const appName = /^https:\/\/zapier\.com\/apps\/([^/?#]+)/.exec(url)?.[1];
            return appName ? { appName } : null;
          },
          contentCreator({ parsedUrl }) {
            if (cannotShowFrames()) return $q.reject(new Error(noFrames));
            nextId += 1;
            const id = `zapier-embed-${nextId}`;
            const query = `services=${encodeURIComponent(parsedUrl.appName)}&limit=10&html_id=${id}`;
            const script = { src: `https://zapier.com/apps/embed/widget.js?${query}` };
            return writeSandbox(`<div ${writeAttributes({ id })}></div><script ${writeAttributes(script)}></script>`, origin);
          },
        },
        {
          name: 'file',
          urlParser: (url) => TavrinUrlService.parseFileUrl(url),
          async contentCreator({ parsedUrl, scope }) {
            const [listId, id] = [parsedUrl.listId, parsedUrl.fileId].map((text: string) => Number.parseInt(text, 10));
            return drawCard('fileBadge', scope, { file: await TavrinStore.listFile({ listId, id }).load() });
          },
        },
      ];

      const service: TavrinEmbedRenderService = {
        localResourcesLinkFns,
        localEmbedProviders,

        findEmbedIdentifier(url) {
          if (TavrinUrlService.isInAppUrl(url)) {
            const provider = localEmbedProviders.find(({ urlParser }) => urlParser(url));
            return provider ? `${serviceDomain}/${provider.name}` : null;
          }
          try {
            return TavrinUrlService.parseUrl(url)?.host.replace('www.', '') || null;
          } catch {
            // the query cannot be decoded
            return null;
          }
        },

        buildTavrinInlineAnchorHTML({ url, text }) {
          const href = url.trim();
          const target = TavrinUrlService.isInAppUrl(href) ? null : '_blank';
          return writeLink({ href, target, 'tavrin-inline': service.findEmbedIdentifier(href) }, text?.trim() || href);
        },

        getEmbedContentForUrl({ url, scope }) {
          const matches = localEmbedProviders
            .map(({ urlParser, contentCreator }) => ({ contentCreator, parsedUrl: urlParser(url) }))
            .flatMap(({ contentCreator, parsedUrl }) => (parsedUrl ? [() => contentCreator({ parsedUrl, scope })] : []));
          if (matches.length > 1) throw new Error(`TavrinInlineEmbed: More than one local provider matched for url: ${url}: `);
          if (matches.length) return $q.when(matches[0]());
          return cannotShowFrames() ? $q.reject(new Error(noFrames)) : service.getEmbedContentUsingProxy(url);
        },

        getEmbedContentUsingProxy: (url) =>
          TavrinStore.getExternalOembedSnippet({ url }).then(
            ({ html }) => wrap(service.findEmbedIdentifier(url), secureSnippet(html, origin)),
            (error) => writeLink({ href: url, target: '_blank', rel: 'noreferrer' }, error?.message || url),
          ),

        renderHtmlContent({ element, scope }) {
          const toNodes = (html: string) => document.createRange().createContextualFragment(html);
          for (const anchor of element[0].querySelectorAll<HTMLAnchorElement>('a[tavrin-inline]')) {
            service.getEmbedContentForUrl({ url: anchor.href, scope }).then(
              (content) => anchor.replaceWith(...(typeof content === 'string' ? [toNodes(content)] : content.toArray())),
              // keep the link
              () => {},
            );
          }
        },
      };
      followFrameHeights();
      return service;
    },
  ),
);
