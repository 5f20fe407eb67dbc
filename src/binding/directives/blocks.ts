import { jQuery } from '../../framework/jquery';
import { getBlockNodes } from '../scheduler';

/** A rendered copy of a template. Keep the set, not its nodes: a template that loads late exchanges them in it. */
export type Clone = JQuery;

/** Closes a block, so that what other directives of the element insert behind its first node belongs to it. */
export function appendEndMarker($compile: angular.ICompileService, clone: Clone, directive: string, expression?: string) {
  Object.assign(clone, { [clone.length]: $compile.$$createComment(`end ${directive}`, expression) });
  clone.length += 1;
}

export const blockOf = (clone: Clone): JQLite => jQuery(getBlockNodes(clone.get()) as ArrayLike<HTMLElement>);
