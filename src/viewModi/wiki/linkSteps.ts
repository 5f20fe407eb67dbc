import type { ReadOnlyObservableValue as Observable } from '../../binding/contracts';
import { inDigest } from '../../binding/digest';
import { ObservableValue } from '../../binding/observableValue';
import { computed, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import type { WikiLinkGroup } from './contracts';
import { countLinks, limitLinks } from './grouping';

/** Adding thousands of links at once would take seconds for each page. */
const LINKS_PER_STEP = 200;

/** Provides the template with the links to show, and with a function that shows more when the user reaches the end. */
export function showLinksInSteps(
  scope: angular.IScope,
  all$: Observable<WikiLinkGroup[]>,
  currentUuid$: Observable<string | null> = ObservableValue<string | null>(null),
) {
  const limit$ = ObservableValue(LINKS_PER_STEP);
  const linkGroups$ = computed(scope, [all$, limit$, currentUuid$], limitLinks);
  return {
    linkGroups$,
    hasMoreLinks$: computed(scope, [all$, linkGroups$], (all, shown) => countLinks(all) > countLinks(shown)),
    showMoreLinks: () => limit$.setValue(countLinks(linkGroups$.getValue()) + LINKS_PER_STEP),
  };
}

/** Marks the end of a list that grows while the user scrolls. */
lazyModule('tavrin.viewModi.wiki').directive(
  'tavrinWikiOnReached',
  inject([], () => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
      const observer = new IntersectionObserver(
        ([{ isIntersecting }]) => {
          if (!isIntersecting) return;
          inDigest(scope, () => scope.$eval(attributes.tavrinWikiOnReached));
          // The element may still be in view, which the observer only reports if it is restarted.
          observer.unobserve(element[0]);
          observer.observe(element[0]);
        },
        { rootMargin: '400px' },
      );
      observer.observe(element[0]);
      onScopeEnd(scope, () => observer.disconnect());
    },
  })),
);
