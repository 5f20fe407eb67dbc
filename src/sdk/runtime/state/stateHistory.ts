import type { StateTree } from '../../types';
import { changeTree } from './workingCopy';

type Apply = (data: StateTree) => unknown;

/** One step of the tree. It is open while the offline store may still refuse it. */
export interface Step {
  apply: Apply;
  /** The tree before it; unknown after an earlier step was taken back. */
  before?: StateTree;
  isOpen: boolean;
}

/**
 * The present tree, and the steps since the oldest one that is still open. Taking one back leaves the later ones in
 * force: they are applied again without it.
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

    /** An open step ends with `settle` or `takeBack`. */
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

    /** Another tree altogether: whatever was open belongs to the old one. */
    replace(next: StateTree) {
      tree = next;
      steps = [];
      replacements++;
    },

    /** Returns a function that tells whether `replace` was called since: what was read from the store before is then out of date. */
    watchForReplacement() {
      const former = replacements;
      return () => replacements !== former;
    },
  };
}
export type StateHistory = ReturnType<typeof makeStateHistory>;
