import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { computed, expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';
import type { DialogConfig } from '../contracts';
import type { PageLayout } from './pageStack';

interface Page {
  config: DialogConfig;
  scope: angular.IScope;
  element: JQLite;
}

/** Longer than any page transition. */
const slideMilliseconds = 300;

const pageMarkup = `<div class="tavrin-ui-dialog__page"
  initialize-dialog-controller="dialogContainerController.initDialogController(dialogConfig$.getValue(), this, getElement)"
  tavrin-ui-dialog-render-template="dialogConfig$"></div>`;

/**
 * Renders the pages of a container: the master page in its own column, and the current one of the others. A page keeps its element
 * and scope while it is open, even if it moves to another column, so that no input is lost.
 */
module('tavrin.ui').directive(
  'tavrinUiDialogPages',
  inject(['$compile'], ($compile) => ({
    restrict: 'A',
    require: '^^tavrinUiDialog',
    link(containerScope: angular.IScope, element: JQLite, _attributes: angular.IAttributes, controller: unknown) {
      const { layout$ } = controller as { layout$: ReadOnlyObservableValue<PageLayout> };
      const masterColumn = element.children('.tavrin-ui-dialog__master')[0];
      const detailsArea = element.children('.tavrin-ui-dialog__details')[0];
      const linkPage = $compile(pageMarkup);
      const pages = new Map<DialogConfig, Page>();
      let current: Page | undefined;
      /** Closed pages that are still visible during their transition. */
      const leaving = new Set<Page>();

      function makePage(config: DialogConfig, column: Element, next: Element | null): Page {
        // a page that has just been closed may look similar, and the user must not click its buttons by mistake
        for (const closed of leaving) closed.element.remove();
        leaving.clear();
        const scope = containerScope.$new();
        expose(scope, {
          dialogConfig$: ObservableValue(config),
          last$: computed(scope, [layout$], ({ all }) => all.at(-1) === config),
        });
        const page: Page = { config, scope, element: jQuery() };
        // add the page to its column before its content is linked, because the content may measure itself
        linkPage(scope, (clone) => {
          page.element = clone!.attr('dialog-id', config.id);
          column.insertBefore(clone![0], next);
        });
        return page;
      }

      function arrange(column: Element, configs: readonly DialogConfig[]) {
        let next: Element | null = null;
        for (const config of configs.toReversed()) {
          const page: Page = pages.get(config) ?? makePage(config, column, next);
          pages.set(config, page);
          if (page.element[0].parentElement !== column) column.insertBefore(page.element[0], next);
          next = page.element[0];
        }
      }

      /** Hides the previous page, after its transition if there is one. */
      function slideOut(page: Page) {
        const finish = () => {
          page.element.removeClass('tavrin-ui-dialog__page--leaving');
          leaving.delete(page);
          if (!pages.has(page.config)) page.element.remove();
        };
        const slides = element.closest('.tavrin-ui-dialog').is('[class*="tavrin-ui-dialog--transition-to-"]');
        if (!slides || !page.element[0].isConnected) return finish();
        page.element.addClass('tavrin-ui-dialog__page--leaving');
        if (!pages.has(page.config)) {
          leaving.add(page);
          // a delayed autofocus could still focus its field, which would then keep the keyboard
          page.element[0].inert = true;
        }
        setTimeout(finish, slideMilliseconds);
      }

      const unsubscribe = layout$.stream(({ master, details }) => {
        arrange(masterColumn, master ? [master] : []);
        arrange(detailsArea, details);

        const open = new Set([master, ...details]);
        const closed = [...pages.values()].filter(({ config }) => !open.has(config));
        for (const { config, scope } of closed) {
          pages.delete(config);
          scope.$destroy();
        }
        const previous = current;
        current = pages.get(details.at(-1)!);
        for (const page of pages.values()) {
          page.element.toggleClass('tavrin-ui-dialog__page--behind', page.config !== master && page !== current);
          page.element[0].inert = page.config !== master && page !== current;
        }
        for (const page of closed) if (page !== previous) page.element.remove();
        if (previous && previous !== current && previous.config !== master) slideOut(previous);
      });
      onScopeEnd(containerScope, unsubscribe);
    },
  })),
);

module('tavrin.ui')
  .directive(
    'initializeDialogController',
    inject([], () => ({
      restrict: 'A',
      // runs before all other directives of the page
      priority: 450,
      link: {
        pre(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
          scope.$eval(attributes.initializeDialogController, { getElement: () => element });
        },
      },
    })),
  )
  .directive(
    'tavrinUiDialogRenderTemplate',
    inject(['$compile', '$http', '$templateCache'], ($compile, $http, $templateCache) => {
      async function fetchTemplate(templateUrl: string) {
        // do not request HTML here: for a missing template, the server would return the client's index page
        const { data } = await $http.get<string>(templateUrl);
        $templateCache.put(templateUrl, data);
        return data;
      }

      return {
        restrict: 'A',
        link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
          const { renderedElement, template, templateUrl }: DialogConfig = scope.$eval(attributes.tavrinUiDialogRenderTemplate).getValue();
          if (renderedElement) {
            element.append(renderedElement);
            return;
          }
          /** Inserts the template into the page before linking it, because its directives require the container around them. */
          const render = (text: string) => {
            const content = jQuery(`<div>${text.trim()}</div>`).contents() as JQLite;
            element.append(content);
            $compile(content)(scope);
          };
          const known = template ?? (templateUrl && $templateCache.get<string>(templateUrl));
          if (known !== undefined && known !== '') render(known);
          else if (templateUrl) {
            fetchTemplate(templateUrl).then(
              (text) => scope.$applyAsync(() => render(text)),
              (error) => console.error(error),
            );
          } else {
            console.error('Either renderedElement, template or templateUrl should be set.');
            render('<div></div>');
          }
        },
      };
    }),
  );
