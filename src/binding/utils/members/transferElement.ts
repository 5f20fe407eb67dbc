/*
 * Shows a box that moves from one element to another by a CSS transition. It measures both
 * elements, places the box over the first, and gives it the end position in an animation frame.
 * The returned promise follows the duration and not the end of the transition.
 */
import { inject } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import { validateParameters } from '../../../shared/utils/validateParameters';
import type { Utils } from '../../contracts';
import { membersOfUtils } from '../utilsService';

const parameterDescriptions = {
  fromElement: { type: 'object' },
  toElement: { type: 'object' },
  fromStyles: { type: 'object', default: {} },
  toStyles: { type: 'object', default: {} },
  duration: { type: 'number', default: 300 },
  className: { type: 'string', default: '' },
} as const;

membersOfUtils.push(
  inject(
    ['$q', '$timeout'],
    ($q, $timeout) =>
      ({
        transferElement(parameters) {
          const { fromElement, toElement, fromStyles, toStyles, duration, className } = validateParameters(
            parameters,
            parameterDescriptions,
          );
          if (!fromElement.length || !toElement.length) {
            return $q.reject(new Error('transferElement: required dom elements not found.'));
          }

          const position = toElement.css('position') === 'fixed' ? 'fixed' : 'absolute';
          const boxOf = (element: JQuery) => {
            const { top, left } = element.offset()!;
            // offset() counts from the top of the document, but a fixed box is placed in the
            // viewport: an offset of 900 at a scroll position of 600 becomes 300.
            const [scrollTop, scrollLeft] = position === 'fixed' ? [scrollY, scrollX] : [0, 0];
            return { top: top - scrollTop, left: left - scrollLeft, height: element.innerHeight()!, width: element.innerWidth()! };
          };
          const end = boxOf(toElement);
          // The measured values come after fromStyles and so take precedence over them.
          const box = jQuery('<div class="tavrin-transfer-element-effect"></div>')
            .addClass(className)
            .css({ ...fromStyles, ...boxOf(fromElement), position })
            .appendTo(document.body);

          requestAnimationFrame(() => {
            // The target may have left the document since it was measured.
            if (toElement[0].isConnected) box.css({ transition: `all ${duration}ms ease`, ...toStyles, ...end });
            else box.fadeOut(duration);
          });
          return $timeout(() => {
            requestAnimationFrame(() => box.remove());
          }, duration);
        },
      }) satisfies Partial<Utils>,
  ),
);
