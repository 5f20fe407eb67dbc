import type { StateTree } from '../../types';
import { changeTree } from './workingCopy';

type Apply = (data: StateTree) => unknown;

/** A change of the tree. It remains open as long as the offline store may reject it. */
export interface Step {
  apply: Apply;
  /** The tree before the change. Undefined after an earlier change was reverted. */
  before?: StateTree;
  isOpen: boolean;
}

/**
 * Keeps the current tree, and all changes since the oldest open one. If a change is reverted, the later ones are applied again
 * without it.
 */
export function makeStateHistory(initial: StateTree) {
  let tree = initial;
  let steps: Step[] = [];
  let replacements = 0;

  function forgetSettledSteps() {
    while (steps.length && !steps[0].isOpen) {
      const [settled] = steps.splice(0, 1);
      if (steps.length) steps[0].before ??= changeTree(settled.before as StateTree, settled.apply);
    }
  }

  return {
    getTree: () => tree,

    /** End an open step with `settle` or `takeBack`. */
    change(apply: Apply, { isOpen = false } = {}): Step {
      const step: Step = { apply, before: tree, isOpen };
      tree = changeTree(tree, apply);
      if (isOpen || steps.length) steps.push(step);
      return step;
    },

    settle(step: Step) {
      step.isOpen = false;
      forgetSettledSteps();
    },

    takeBack(step: Step) {
      let start = steps.indexOf(step);
      if (start < 0) return;
      step.apply = () => {};
      step.isOpen = false;
      while (!steps[start].before) start--;
      const [first, ...later] = steps.slice(start);
      tree = changeTree(first.before as StateTree, (data) => {
        for (const { apply: again } of [first, ...later]) again(data);
      });
      for (const other of later) other.before = undefined;
      forgetSettledSteps();
    },

    /** Replaces the whole tree. Open changes only affect the old one. */
    replace(next: StateTree) {
      tree = next;
      steps = [];
      replacements++;
    },

    /** Returns a function that checks whether `replace` was called since. Data that was read from the store before is then outdated. */
    watchForReplacement() {
      const former = replacements;
      return () => replacements !== former;
    },
  };
}
export type StateHistory = ReturnType<typeof makeStateHistory>;
