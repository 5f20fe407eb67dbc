/*
 * Computes the position and the size limits of a dropdown next to its toggle element and writes
 * them as inline styles. It measures the toggle, the dropdown and the body, picks a side for each
 * axis separately, and derives the offsets, the limits and the arrow classes from those two
 * choices. The dropdown must already be laid out, since its current size decides whether a side
 * has room.
 */
import { inject } from '../../framework/injectables';
import { jQuery } from '../../framework/jquery';
import { module } from '../../framework/modules';

const edge = 5;

/** Returns the preferred side, unless the box does not fit there and the other side has more space. */
const chooseSide = (isPreferred: boolean, size: number, room: number, otherRoom: number) => {
  // True stands for right or below, and `room` is the space there. A box of 300 pixels with 300
  // below and 480 above flips to above, while one of 299 stays below. With equal room on both
  // sides, the preferred one wins.
  const [preferredRoom, oppositeRoom] = isPreferred ? [room, otherRoom] : [otherRoom, room];
  return size >= preferredRoom && oppositeRoom > preferredRoom ? !isPreferred : isPreferred;
};

const px = (value: number | 'auto') => (value === 'auto' ? value : `${value}px`);

module('tavrin.ui').factory(
  'tavrinUiDialogDropdownPositioning',
  inject([], () => (place) => {
    const toggleElement = jQuery(place.toggleElement as Element) as JQLite;
    const dropdownElement = jQuery(place.dropdownElement as Element) as JQLite;
    const { preferredDropdownPositionX, preferredDropdownPositionY, coverUpToggleElement } = place;
    const offset = toggleElement.offset() ?? { left: 0, top: 0 };
    const height = toggleElement.outerHeight() ?? 0;
    const toggle = toggleElement[0].getBoundingClientRect();
    const body = document.body.getBoundingClientRect();

    const hasArrow = place.showDropdownArrow && !coverUpToggleElement;
    const gap = coverUpToggleElement ? 0 : hasArrow ? 15 : edge;
    const prefersRight = preferredDropdownPositionX ? preferredDropdownPositionX === 'right' : offset.left < body.width / 2;
    const prefersBelow = preferredDropdownPositionY ? preferredDropdownPositionY === 'bottom' : offset.top < body.height / 2;
    const isRight = chooseSide(prefersRight, dropdownElement.outerWidth() ?? 0, body.width - toggle.left, toggle.left);
    const isBelow = chooseSide(prefersBelow, dropdownElement.outerHeight() ?? 0, body.height - toggle.bottom, toggle.top);

    // The gap counts twice, next to the toggle and at the page's edge: for a toggle from 480 to
    // 500 in a body of 800, a gap of 15 leaves 800 - 515 - 15 = 270.
    const freeHeight = isBelow ? body.bottom - (toggle.bottom + gap) - gap : toggle.top - gap - gap;
    const freeWidth = isRight ? body.right - toggle.left - edge : toggle.right - edge;
    const limited = (free: number, limit: number | null | undefined) => px(Math.min(free, limit ?? free));

    // One of two opposite sides is set to auto, which also clears the value of an earlier call
    // that chose the other side.
    dropdownElement.css({
      left: px(isRight ? Math.max(edge, offset.left) : 'auto'),
      right: px(isRight ? 'auto' : body.width - Math.max(toggle.right, edge)),
      top: px(isBelow ? offset.top + (coverUpToggleElement ? 0 : height) + gap : 'auto'),
      bottom: px(isBelow ? 'auto' : body.height - (coverUpToggleElement ? toggle.bottom : offset.top) + gap),
      maxHeight: limited(freeHeight, place.maxHeightInDropdownMode),
      maxWidth: limited(freeWidth, place.maxWidthInDropdownMode),
    });
    if (!hasArrow) return;
    const arrow = 'tavrin-ui-dialog--arrow-';
    dropdownElement
      .removeClass(['top', 'bottom', 'left', 'right'].map((side) => arrow + side))
      .addClass(['tavrin-ui-dialog--has-arrow', `${arrow}${isBelow ? 'top' : 'bottom'}`, `${arrow}${isRight ? 'left' : 'right'}`]);
  }),
);
