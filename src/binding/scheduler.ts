/*
 * Lets a part of the page choose when its updates run. An element registers its choice under its
 * DOM node, `findScheduler` looks it up from any node below, and `apply` uses it to run or delay
 * an update.
 */
import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { TavSchedulerController } from './contracts';

const whenIdle = (update: () => void) => {
  // Falls back to a timeout in browsers without `requestIdleCallback`.
  if (window.requestIdleCallback) window.requestIdleCallback(update);
  else setTimeout(update);
};

/** Returns all nodes from the first to the last one of a rendered block. Directives in it may have added nodes. */
export function getBlockNodes(nodes: ArrayLike<Node>): ArrayLike<Node> {
  const last = nodes[nodes.length - 1];
  const found: Node[] = [];
  // Walks the siblings, so if b was inserted between a and c, the block [a, c] becomes [a, b, c].
  // An empty block gives no nodes.
  for (let node: Node | null = nodes[0] ?? null; node; node = node === last ? null : node.nextSibling) found.push(node);
  return found.length === nodes.length ? nodes : found;
}

/**
 * Weak keys, so that an entry does not keep a removed element in memory.
 */
const schedulers = new WeakMap<Node, TavSchedulerController>();

/** Returns the scheduler of the nearest `tav-scheduler`, on the element itself or on an ancestor. */
export function findScheduler(element: Node): TavSchedulerController | undefined {
  for (let node: Node | null = element; node; node = node.parentNode) {
    const scheduler = schedulers.get(node);
    if (scheduler) return scheduler;
  }
  return undefined;
}

module('tavgular')
  .factory(
    'tavgularUtils',
    inject([], () => ({
      apply(scope, update, scheduler) {
        // The scope may be destroyed between scheduling and running, so this is checked at the
        // last moment.
        const run = () => {
          if (!scope.$$destroyed) update();
        };
        switch (scheduler?.scheduleFn) {
          case 'requestAnimationFrame':
            requestAnimationFrame(run);
            break;
          case 'requestIdleCallback':
            whenIdle(run);
            break;
          case 'applyAsync':
            scope.$applyAsync(run);
            break;
          case 'instant':
            run();
            break;
          // Also used when there is no scheduler or its name is unknown.
          default:
            scope.$evalAsync(run);
        }
      },
      getBlockNodes,
      // Has no prototype, so a key such as "constructor" is not found by accident.
      createMap: () => Object.create(null),
    })),
  )
  .directive(
    'tavScheduler',
    inject([], () => ({
      restrict: 'A',
      controller: inject(['$attrs', '$element'], function (this: TavSchedulerController, $attrs, $element) {
        this.scheduleFn = $attrs.tavScheduler;
        schedulers.set($element[0], this);
      }),
    })),
  );
