import type { Injector } from '../../../framework/injectables';
import type { ListEntry } from '../../../shared/records';
import type { Blocks } from './blocks';
import type { InlineEdits } from './inlineEdit';
import type { Rows } from './rows';

/** Shared by the keyboard, pointer and menu handlers of a block editor. */
export interface Editor {
  $injector: Injector;
  scope: angular.IScope;
  element: HTMLElement;
  /** Contains the rows. While no block is edited, it has the focus, or passes it on to a row. */
  container: HTMLElement;
  listId: number;
  blocks: Blocks;
  rows: Rows;
  edits: InlineEdits;
  /** Opens the entry, or with Shift opens it in the side panel. */
  openListEntry(listEntry: ListEntry, event?: { shiftKey: boolean }): void;
}
