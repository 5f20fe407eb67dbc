import { inDigest } from '../../binding/digest';

const cardsPerDigest = 4;
/** The time in milliseconds that a batch of cards may take. */
const batchTime = 4;
/** Milliseconds after the last scroll event until cards are built again. */
const scrollPause = 120;

function whenIdle(run: (hasTimeLeft: () => boolean) => void) {
  if ('requestIdleCallback' in window) requestIdleCallback((deadline) => run(() => deadline.timeRemaining() > batchTime), { timeout: 50 });
  else setTimeout(() => run(() => false));
}

export interface Upgradable {
  upgrade(): void;
}

/** Calls `upgrade` of elements that come near the viewport: a few at a time, and not while something scrolls. */
export function makeUpgradeQueue($rootScope: angular.IScope) {
  const upgrades = new WeakMap<Element, Upgradable>();
  const waiting = new Set<Element>();
  /** The element under the pointer is upgraded first, since it may be clicked next. */
  let pointed: Element | undefined;
  let isScheduled = false;
  let lastScrollTime = Number.NEGATIVE_INFINITY;
  const onScroll = () => {
    lastScrollTime = performance.now();
  };
  document.addEventListener('scroll', onScroll, { capture: true, passive: true });

  function work(hasTimeLeft: () => boolean) {
    if (performance.now() - lastScrollTime < scrollPause) {
      setTimeout(whenIdle, scrollPause, work);
      return;
    }
    isScheduled = false;
    do {
      const isPointed = (element: Element) => Number(element === pointed);
      const batch = [...waiting].sort((one, other) => isPointed(other) - isPointed(one)).slice(0, cardsPerDigest);
      inDigest($rootScope, () => {
        for (const element of batch) {
          waiting.delete(element);
          upgrades.get(element)?.upgrade();
        }
      });
    } while (waiting.size > 0 && hasTimeLeft());
    schedule();
  }

  function schedule() {
    if (isScheduled || waiting.size === 0) return;
    isScheduled = true;
    whenIdle(work);
  }

  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        if (isIntersecting && upgrades.has(target)) waiting.add(target);
        else waiting.delete(target);
      }
      schedule();
    },
    { scrollMargin: '30px' } as IntersectionObserverInit,
  );

  // the observer would report what is only in view on paper after it has been printed
  addEventListener('beforeprint', () =>
    inDigest($rootScope, () => {
      for (const element of document.querySelectorAll('.tavrin-calendar-event')) upgrades.get(element)?.upgrade();
    }),
  );

  return {
    add(element: Element, item: Upgradable) {
      if (upgrades.has(element)) return;
      upgrades.set(element, item);
      observer.observe(element);
    },
    prefer(element: Element) {
      pointed = element;
    },
    remove(element: Element) {
      if (pointed === element) pointed = undefined;
      if (!upgrades.delete(element)) return;
      waiting.delete(element);
      observer.unobserve(element);
    },
  };
}
