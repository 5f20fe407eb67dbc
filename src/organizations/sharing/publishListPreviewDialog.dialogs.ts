/*
 * Shows the public link and embed code of a list, with switches for filters, views and list name,
 * and a live preview in an iframe where space allows. The switches determine the hidden elements,
 * which are posted to the page in the frame. That page answers with its current URL, from which
 * the link and snippet are updated. The origin of the public server is used to check incoming
 * messages and to address outgoing ones.
 */
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { buildIFrameSnippet } from './accessRules';
import { alreadyReported } from './memberRows';

/** Shows the link and the embed code of a published list, and a live preview if there is enough space. */
lazyModule('tavrin.dialogs').factory(
  'PublishListPreviewDialog',
  inject(
    ['$translate', '$window', 'CollectionService', 'globals', 'TavrinUiDialogService', 'TavrinUrlService'],
    ($translate, $window, CollectionService, globals, TavrinUiDialogService, TavrinUrlService) =>
      ({ list, publicViews }) => {
        if (list.isPublic === false) console.warn('Passed a unpublished list, the preview will not work.');
        if (!publicViews.length) console.warn('Passed no public views, the preview will not work.');
        // Prefers the view that is open at the moment, if it is public, and otherwise takes the
        // first public one. With an empty array it is undefined, and the URL is built without a
        // view.
        const view = publicViews.find(({ uuid }) => uuid === CollectionService.getView()?.uuid) ?? publicViews.at(0);
        const firstUrl = TavrinUrlService.getPublicListUrl({
          listShortId: list.shortId,
          listName: list.name,
          viewShortId: view?.shortId,
          hide: [],
        });
        const publicOrigin = new URL(TavrinUrlService.convertToPublicHref(globals.serverUrl)).origin;
        // The parse check must come before the constructor, which throws on text such as a
        // relative path. Values that are not strings are refused first.
        const isPublicUrl = (url: unknown): url is string =>
          typeof url === 'string' && URL.canParse(url) && new URL(url).origin === publicOrigin;

        return TavrinUiDialogService.createDialog({
          title: $translate.instant('LIST_ADD_ONS.PUBLISH.SHARE_LINK'),
          isForm: false,
          useAsMaster: true,
          dialogClassNames: ['tavrin-publish-preview-dialog', 'tavrin-ui-dialog--extra-large'],
          templateUrl: '/lazy-modules/tavrin.dialogs/publish-list-preview-dialog',
          controller: inject(['$dialog', '$scope'], ($dialog, $scope) => {
            const url$ = ObservableValue(firstUrl);
            const [showFilters$, showViews$, showListName$] = [ObservableValue(true), ObservableValue(true), ObservableValue(true)];
            // Lists the names that are switched off. With only the filters switched off, the
            // result is ['filters'].
            const hidden$ = computed($scope, { filters: showFilters$, views: showViews$, listName: showListName$ }, (shown) =>
              (['filters', 'views', 'listName'] as const).filter((name) => !shown[name]),
            );

            // Created here and not in the preview's template, because the message handlers need it
            // too. Without enough space it is never attached, so it loads no page.
            const frame = Object.assign(document.createElement('iframe'), {
              src: firstUrl,
              title: $translate.instant('LIST_ADD_ONS.PUBLISH.PREVIEW'),
              className: 'tavrin-publish-preview-dialog__frame',
            });
            /** The page in the frame only receives messages after its start, which it reports with its first message. */
            let isFrameReady = false;
            function postHiddenElements() {
              const message = {
                tavrinCrossDomainWorkaround: true,
                fn: 'UiVisibilityService.setHiddenUiElements',
                hiddenUiElements: hidden$.getValue(),
              };
              // Before the page is ready a change is not sent, but it is not lost either: receive
              // posts the current state on the first accepted message. The origin argument makes
              // the browser drop the message if the frame shows a page from elsewhere.
              if (isFrameReady) frame.contentWindow?.postMessage(message, publicOrigin);
            }
            function receive({ origin, data }: MessageEvent) {
              const isFromPreview =
                origin === publicOrigin && data?.tavrinCrossDomainWorkaround === true && data.fn === 'PublishListPreviewDialog.setUrl';
              // The URL ends up in the link and the embed code, so it is checked separately from
              // the origin of the message.
              if (!isFromPreview || !isPublicUrl(data.url)) return;
              url$.setValue(data.url);
              // Later messages only update the URL. The first one also marks the page as ready and
              // sends what was switched off until then, unless nothing is hidden.
              if (isFrameReady) return;
              isFrameReady = true;
              if (hidden$.getValue().length) postHiddenElements();
            }
            // Registered before the frame is attached below, so the page's first message cannot be
            // missed.
            $window.addEventListener('message', receive);
            // The window outlives the dialog, so the listener must be removed with the scope.
            // Removal needs the same function reference that was registered.
            onScopeEnd($scope, hidden$.onChange(postHiddenElements), () => $window.removeEventListener('message', receive));

            if (TavrinUiDialogService.isThereEnoughSpaceForMasterAndDetails()) {
              TavrinUiDialogService.createDialog({
                title: frame.title,
                isForm: false,
                useAsDetails: true,
                containerKey: $dialog.containerKey,
                template: '<div class="tavrin-publish-preview-dialog__preview"></div>',
                controller: inject(['$element', '$timeout'], ($element, $timeout) => {
                  // Waits for a later turn, because the target element can only be found once the
                  // template is in place.
                  $timeout(() => $element.find('.tavrin-publish-preview-dialog__preview').append(frame));
                }),
              })
                .open()
                .catch(alreadyReported);
            }

            // The snippet is computed from the URL and therefore changes whenever the page in the
            // frame reports a new one.
            expose($scope, { url$, snippet$: computed($scope, [url$], buildIFrameSnippet), showFilters$, showViews$, showListName$ });
          }),
        });
      },
  ),
);
