import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { runBlock } from '../../framework/runBlocks';
import { isEditionUrl } from '../../shared/hosts';

/** Marks the messages between a published list and the page that embeds it. */
const marker = 'tavrinCrossDomainWorkaround';

/**
 * Exchanges messages with the page that embeds a published list. That page can hide parts of the list, and is notified of its current
 * URL.
 */
export const exchangeMessages = inject(
  ['$injector', '$rootScope', '$window', 'globals', 'tavrinIsInsideAnIframe'],
  ($injector, $rootScope, $window, globals, isInsideAFrame) => {
    if (!isInsideAFrame) return;
    const CollectionService = $injector.get('CollectionService');
    const TavrinUrlService = $injector.get('TavrinUrlService');
    const UiVisibilityService = $injector.get('UiVisibilityService');
    // every edition can show a preview of a published list
    const { referrer } = document;
    const { origin } = new URL(
      isEditionUrl(referrer, globals.serverUrl) ? referrer : TavrinUrlService.convertToNonPublicHref(globals.serverUrl),
    );

    $window.addEventListener('message', ({ data, origin: sender }: MessageEvent) => {
      if (sender !== origin || data?.[marker] !== true || data.fn !== 'UiVisibilityService.setHiddenUiElements') return;
      if (Array.isArray(data.hiddenUiElements)) UiVisibilityService.setHiddenUiElements(data.hiddenUiElements);
    });

    const { dockSettings$ } = $injector.get('TavrinUiDialogService');
    const hide$ = $rootScope.setupObservableValue<readonly string[]>((hidden$) => {
      const update = () => hidden$.setValue(UiVisibilityService.getHiddenUiElements());
      update();
      return UiVisibilityService.onChange(update);
    });
    const view$ = $rootScope.setupObservableValue<ReturnType<typeof CollectionService.getView>>((selected$) => {
      const update = () => selected$.setValue(CollectionService.getView());
      update();
      return CollectionService.onSelectedViewChanged(update);
    });
    const list$ = $rootScope.setupObservableValue<ReturnType<typeof CollectionService.getList>>((selected$) => {
      const update = () => selected$.setValue(CollectionService.getList());
      update();
      return CollectionService.onSelectedListChanged(update);
    });

    ObservableValue.stream([dockSettings$, hide$, view$, list$], (dockSettings, hide, view, list) => {
      if (!view || !list) return;
      const url = TavrinUrlService.getPublicListUrl({
        listShortId: list.shortId,
        listName: list.name,
        viewShortId: view.shortId,
        hide,
        dockSettings,
      });
      $window.parent.postMessage({ [marker]: true, fn: 'PublishListPreviewDialog.setUrl', url }, origin);
    });
  },
);

runBlock('kelbro', 'crossFrameMessages', exchangeMessages);
