import { onScopeEnd } from '../../../binding/screen';
import { isAttributeTruthy } from '../../../binding/utils/attributes';
import { inject } from '../../../framework/injectables';
import { module } from '../../../framework/modules';
import type { TavrinUiSrcPool } from '../../contracts';

interface Kind {
  name: 'tavrinUiSrc' | 'tavrinUiBackgroundSrc';
  attribute: string;
  /** Null means that there is no image. */
  show(element: HTMLElement, url: string | null): void;
  isNothing?: (src: string) => boolean;
  /** Removes the old image before the new one has loaded. */
  clears?: boolean;
}

const kinds: Kind[] = [
  {
    name: 'tavrinUiSrc',
    attribute: 'tavrin-ui-src',
    show: (element, url) => url !== null && element.setAttribute('src', url),
  },
  {
    name: 'tavrinUiBackgroundSrc',
    attribute: 'tavrin-ui-background-src',
    show(element, url) {
      element.style.backgroundImage = url === null ? 'none' : `url(${JSON.stringify(url)})`;
    },
    isNothing: (src) => src === 'none',
    clears: true,
  },
];

/** Shows an image that is loaded with the client's own requests, as an `img` or as a background. */
function makeLink({ name, attribute, show, isNothing, clears }: Kind, pool: TavrinUiSrcPool) {
  return (scope: angular.IScope, [element]: JQLite, attributes: angular.IAttributes) => {
    const { observeSrc, onError, onLoad } = attributes;
    const cacheResult = isAttributeTruthy(attributes, 'useSrcCache');
    const priority = Number.parseInt(attributes.priority, 10) || 0;
    const isFollowing = observeSrc === 'true';
    let current = '';
    let withdraw = () => {};

    async function load(src: string) {
      withdraw();
      current = src;
      // images that are loaded at the same time are displayed in the same frame
      const draw = (url: string | null) => requestAnimationFrame(() => current === src && show(element, url));
      if (clears && isFollowing) show(element, null);
      if (!src || isNothing?.(src)) {
        draw(null);
        return;
      }
      const wait = pool.wait({ src, cacheResult, priority });
      withdraw = wait.withdraw;
      try {
        const url = await wait.promise;
        if (current !== src) return;
        draw(url);
        scope.$eval(onLoad, { url });
      } catch (error) {
        if (current === src) scope.$eval(onError, { error });
      }
    }

    const first: string = attributes[name] ?? '';
    if (first) void load(first);
    // the source may be set after the element has been linked
    const changes = new MutationObserver(() => {
      const src = element.getAttribute(attribute) ?? '';
      if (src === current) return;
      if (!isFollowing) changes.disconnect();
      void load(src);
    });
    if (isFollowing || !first) changes.observe(element, { attributeFilter: [attribute] });

    onScopeEnd(scope, () => {
      changes.disconnect();
      withdraw();
      current = '';
    });
  };
}

for (const kind of kinds) {
  module('tavrin.ui').directive(
    kind.name,
    inject(['TavrinUiSrcPool'], (pool) => ({ restrict: 'A', link: makeLink(kind, pool) })),
  );
}
