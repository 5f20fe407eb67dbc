/*
 * Computes one style rule for each child from the scroll offsets and the size of the element, and
 * replaces the whole text of its own style sheet with them. Scrolling leads to `update`, a resize
 * to `measure`, which renews the stored size and then updates. A child with a section gets its
 * position from `placeInSection`, the others from `placements`. A unique class on the element
 * limits the rules to its own children.
 */
import { uniqueId } from 'lodash-es';
import { onScopeEnd } from '../../../binding/screen';
import { inject } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import { lazyModule } from '../../../framework/modules';

interface View {
  width: number;
  height: number;
  scrollTop: number;
  scrollLeft: number;
}

const translate = (axis: 'X' | 'Y', offset: number) =>
  `${['-webkit-', '-ms-', ''].map((prefix) => `${prefix}transform: translate${axis}(${offset}px);`).join(' ')} -webkit-backface-visibility: hidden;`;

/** Returns the position of a sticky child, depending on the side in its rule. */
const placements: Record<string, (value: number, view: View) => string> = {
  // The value reaches from the right edge to the child's left side, so it has to include the
  // child's width. With a width of 100, an offset of 30 and a value of 20, the shift is 110.
  right: (value, { width, scrollLeft }) => `left: 0; ${translate('X', width + scrollLeft - value)}`,
  left: (value, { scrollLeft }) => `left: ${value}px; ${translate('X', scrollLeft)}`,
  // The child sits at the very edge; the value in the rule is not used.
  top: (_value, { scrollTop }) => `top: 0; ${translate('Y', scrollTop)}`,
  // As on the right, the value counts up to the child's top side: height 100, offset 50 and value
  // 20 give 130, which is 80 below the visible top.
  bottom: (value, { height, scrollTop }) => `top: 0; ${translate('Y', height + scrollTop - value)}`,
};

/** Keeps children at an edge of a scrolling element, with a single style sheet for all of them. */
lazyModule('tavrin.dialogs').directive(
  'tavrinUiSticky',
  inject(['$rootScope'], ($rootScope) => ({
    restrict: 'A',
    link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
      // transformed children flicker in Safari
      if (/^((?!chrome|android).)*safari/i.test(navigator.userAgent)) return;
      const rules: Record<string, string> = scope.$eval(attributes.tavrinUiSticky) ?? {};
      const sections: Record<string, string> = scope.$eval(attributes.stickyRelativeTo) ?? {};
      const className = uniqueId('tavrin-ui-sticky-');
      element.addClass(className);
      // unlike a style element, this is allowed by the content security policy
      const sheet = new CSSStyleSheet();
      // The sheet is empty until the first frame after linking.
      document.adoptedStyleSheets.push(sheet);
      let size = { width: 0, height: 0 };

      /** Keeps the child visible while its section is in view, but never moves it past the section's end. */
      function placeInSection(child: string, section: string, { scrollTop }: View) {
        const found = element.find(section);
        const top = element.offset()!.top;
        // Finds the first section that starts below the visible top; the one before it is at the
        // edge. With tops at -230, -30 and 170 this is 2. As `nth-child` counts from 1, the same
        // number selects the current section in the style.
        const next = found.toArray().findIndex((candidate) => jQuery(candidate).offset()!.top - top > 0);
        if (next < 1) return undefined;
        const current = found.eq(next - 1);
        // Also stands for the height of each section before this one, so the offset is right only
        // if they are equally high.
        const height = current.outerHeight()!;
        // The furthest shift within the section, 5 px before its end: 175 for a height of 200 and
        // a header of 20.
        const last = height - (current.find(child).outerHeight() ?? 0) - 5;
        return {
          selector: `${section}:nth-child(${next}) ${child}`,
          style: `top: 0; ${translate('Y', Math.min(scrollTop - (next - 1) * height, last))}`,
        };
      }

      function ruleFor(child: string, rule: string, view: View) {
        const pieces = rule.split(':').map((piece) => piece.trim());
        // A rule needs exactly one colon. Otherwise it is left out, without stopping the rest.
        if (pieces.length !== 2) {
          console.error(`invalid styles for selector: ${child}`, rule);
          return '';
        }
        const [side, value] = pieces;
        if (side === 'top' && sections[child]) {
          const placed = placeInSection(child, sections[child], view);
          return placed ? `.${className} ${placed.selector} { ${placed.style} }` : '';
        }
        // An unknown side gives an empty block.
        return `.${className} ${child} { ${placements[side]?.(Number.parseFloat(value), view) ?? ''} }`;
      }

      let frame = 0;
      function update() {
        const view = { ...size, scrollTop: element.scrollTop()!, scrollLeft: element.scrollLeft()! };
        const text = Object.entries(rules)
          .map(([child, rule]) => ruleFor(child, rule, view))
          .join(' ');
        // Offsets are read at once, but only the text of the latest call is written, at most once
        // in a frame.
        cancelAnimationFrame(frame);
        frame = requestAnimationFrame(() => sheet.replaceSync(text));
      }
      function measure() {
        size = { width: element.width()!, height: element.height()! };
        update();
      }

      // Has to run before any scrolling, because the right and bottom positions need the size,
      // which starts at 0.
      measure();
      element.on('scroll', update);
      const unsubscribe = $rootScope.$on('tavrin-resize', measure);
      onScopeEnd(scope, () => {
        unsubscribe();
        // The list belongs to the whole document, so only this sheet is taken out.
        document.adoptedStyleSheets = document.adoptedStyleSheets.filter((other) => other !== sheet);
      });
    },
  })),
);
