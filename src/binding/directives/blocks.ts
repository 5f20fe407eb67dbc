import { jQuery } from '../../framework/jquery';
import { getBlockNodes } from '../scheduler';

/** A rendered copy of a template. Keep a reference to the set instead of its nodes, because they are replaced if a template loads later. */
export type Clone = JQuery;

/** Adds a marker at the end of a block, so that nodes that other directives insert after its first node belong to it. */
export function appendEndMarker($compile: angular.ICompileService, clone: Clone, directive: string, expression?: string) {
  Object.assign(clone, { [clone.length]: $compile.$$createComment(`end ${directive}`, expression) });
  clone.length += 1;
}

export const blockOf = (clone: Clone): JQLite => jQuery(getBlockNodes(clone.get()) as ArrayLike<HTMLElement>);
