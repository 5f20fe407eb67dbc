import type { Injector } from '../../../framework/injectables';
import type { ListEntry } from '../../../shared/records';
import type { Blocks } from './blocks';
import type { InlineEdits } from './inlineEdit';
import type { Rows } from './rows';

/** What the keys, the pointer and the menus of one block editor work with. */
export interface Editor {
  $injector: Injector;
  scope: angular.IScope;
  element: HTMLElement;
  /** Holds the rows, and the focus while no block is edited. */
  container: HTMLElement;
  listId: number;
  blocks: Blocks;
  rows: Rows;
  edits: InlineEdits;
  /** With Shift in the side panel. */
  openListEntry(listEntry: ListEntry, event?: { shiftKey: boolean }): void;
}
