/*
 * Adds a class to marked elements while they are touched, and takes it away after the click, after
 * a movement of the finger or when no click comes. One delegated touchstart listener begins a
 * press, and each press adds its own listeners for what follows and removes them itself. At most
 * one press is followed at a time: endLast always points to the end of the current one, or to a
 * no-op.
 */
import { inject } from '../../../framework/injectables';
import { jQuery } from '../../../framework/jquery';
import { runBlock } from '../../../framework/runBlocks';

const tapped = 'tavrin-ui-mobile-tapped';
const attribute = 'tavrin-ui-mobile-tapped-class';

/** A touch that lasts this long counts as a tap until the finger moves. */
const tapMilliseconds = 75;
/** The click may come this long after the finger has left. */
const clickMilliseconds = 300;

/** On phones, what is tapped looks pressed until its click has been seen. */
export function showTaps(body: JQuery) {
  // The namespace keeps these listeners apart from other jQuery listeners on the same body.
  const names = (...events: string[]) => events.map((event) => `${event}.tavrinUiMobileTapped`).join(' ');
  let endLast = () => {};

  body.on(names('touchstart'), (touch) => {
    const target = jQuery(touch.target) as JQLite;
    const element = target.closest(`[${attribute}]`);
    const link = target.closest('a');
    const ignored = target.closest(`[${attribute}-ignore]`);
    // Only a link or ignored part within the element prevents the look. A link that is the element
    // itself or surrounds it does not.
    const isInside = (other: JQLite) => other.length > 0 && other[0] !== element[0] && element[0].contains(other[0]);
    if (!element[0] || isInside(link) || isInside(ignored)) return;

    endLast();
    const followers = names('touchend', 'touchmove', 'click');
    const press = () => void element.addClass(tapped);
    const pressing = setTimeout(press, tapMilliseconds);
    let ending: ReturnType<typeof setTimeout> | undefined;
    const follow: Record<string, () => void> = {
      touchend() {
        // With several fingers, touchend comes more than once; the first one sets the deadline.
        ending ??= setTimeout(end, clickMilliseconds);
      },
      touchmove: () => end(),
      click() {
        // The removal of the class is now timed from the click, so both timers and the listeners
        // go first. The class is then added directly, since a quick tap may click before the 75
        // milliseconds are over.
        stop();
        press();
        if (element.attr('keep-tapped-class') !== undefined) return;
        // A missing, unreadable or zero timeout falls back to 200 milliseconds.
        setTimeout(() => element.removeClass(tapped), Number.parseInt(element.attr('tapped-class-timeout') ?? '', 10) || 200);
      },
    };
    const onFollower = ({ type }: { type: string }) => follow[type]();

    // Passing onFollower removes this press's listeners and no others. The class stays as it is,
    // which click() relies on.
    function stop() {
      clearTimeout(pressing);
      clearTimeout(ending);
      body.off(followers, onFollower);
      endLast = () => {};
    }
    function end() {
      stop();
      element.removeClass(tapped);
    }
    endLast = end;
    body.on(followers, onFollower);
  });
}

runBlock(
  'tavrin.ui',
  'tappedClass',
  inject(['tavrinIsOnMobile'], (tavrinIsOnMobile) => {
    if (tavrinIsOnMobile) showTaps(jQuery(document.body));
  }),
);
