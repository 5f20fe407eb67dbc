/*
 * Composes the title and the description of the page. The service holds the title of the screen
 * and a stack of titles for open entry details; its setters report a change, and `currentTitle`
 * works out the result when it is read. The title directive listens to the service, the
 * notifications and the language, then adds the count and the app's name. The description
 * directive follows the selected list and falls back to the text that its element had at the
 * start.
 */
import { onScopeEnd } from '../../binding/scopeEnd';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { TavrinControlsShared } from '../../shared/constants';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { unescapeHtml } from '../../shared/utils/html';

module('tavrin.metaTags')
  .factory(
    'TavrinTitleService',
    inject(['$translate', 'globals'], ($translate, { appType }) => {
      const { onChange, triggerChange } = ChangeCallbackMixin();
      const appTitle: string = TavrinControlsShared.apps[appType].name;
      const join = (parts: string[]) => unescapeHtml(parts.join(' | '));
      // A function instead of a string, because a translated title has to be looked up again after
      // a change of language. Until a screen sets a title, it is the app's name.
      let getScreenTitle = () => appTitle;
      /** The open details, newest last. When one entry replaces another, both are open for a moment. */
      const details: { title?: string }[] = [];

      function setTitle(...parts: string[]) {
        getScreenTitle = () => join(parts);
        triggerChange();
      }

      return {
        appTitle,
        get currentTitle() {
          // Only the newest details count. While they have no title yet, that of the screen is
          // shown, not that of older details.
          return details.at(-1)?.title ?? getScreenTitle();
        },
        setTitle,
        setTranslatedTitle(textId) {
          getScreenTitle = () => $translate.instant(textId);
          triggerChange();
        },
        renameScreen(formerName, name) {
          // The former name goes through `join` because the current title did too, and unescaping
          // may have changed it. If the screen has another title by now, the rename is ignored.
          if (getScreenTitle() === join([formerName])) setTitle(name);
        },
        openDetails() {
          // The identity of this object marks the details, so two entries with equal titles can be
          // told apart.
          const own: (typeof details)[number] = {};
          details.push(own);
          return {
            setTitle(...parts) {
              own.title = join(parts);
              triggerChange();
            },
            close() {
              // Details may close in another order than they were opened, so the record is
              // searched for and not simply popped.
              details.splice(details.indexOf(own), 1);
              triggerChange();
            },
          };
        },
        onChange,
      };
    }),
  )

  /** Updates the title of the page, with the current screen and the number of new notifications. */
  .directive(
    'tavrinTitle',
    inject(['$rootScope', 'NotificationService', 'TavrinTitleService'], ($rootScope, NotificationService, TavrinTitleService) => ({
      restrict: 'A',
      link(scope, element) {
        // Nothing is written on linking, so the text delivered with the page stays until the first
        // change.
        let shown: string | undefined;

        function show() {
          const { appTitle, currentTitle } = TavrinTitleService;
          const waiting = NotificationService.getNewNotificationsCount({ isMuted: false });
          const count = waiting > 0 ? `(${waiting}) ` : '';
          // Keeps the app's name from appearing twice: `Plan` is followed by a separator and the
          // name, while an empty title or the app's own title gives the name alone.
          const app = currentTitle && currentTitle !== appTitle ? ` | ${appTitle}` : '';
          const title = count + (currentTitle || appTitle) + app;
          // Changes can be reported outside a digest, so `$evalAsync` schedules one for the write.
          // An unchanged title is not written again.
          if (title !== shown) scope.$evalAsync(() => element.text(title));
          shown = title;
        }

        // The subscriptions end with the scope, or else `show` would go on running for a removed
        // element.
        onScopeEnd(scope, NotificationService.onChange(show));
        onScopeEnd(scope, TavrinTitleService.onChange(show));
        onScopeEnd(scope, $rootScope.$on('$translateChangeSuccess', show));
      },
    })),
  )

  /** Describes the current list for search engines. */
  .directive(
    'tavrinDescriptionForBots',
    inject(['CollectionService'], (CollectionService) => ({
      restrict: 'A',
      link(scope, element) {
        const isMetaTag = element.is('meta');
        // Has to be read before the first `show` overwrites it, because it is needed again
        // whenever no list is open.
        const ofPage = isMetaTag ? (element.attr('content') ?? '') : element.text();

        function show() {
          const list = CollectionService.getList();
          // A list without a description gives an empty text, since the text of the page does not
          // describe that list.
          const description = list ? (list.description ?? '') : ofPage;
          if (isMetaTag) element.attr('content', description);
          else element.text(description);
        }

        show();
        onScopeEnd(scope, CollectionService.onSelectedListChanged(show));
      },
    })),
  );
