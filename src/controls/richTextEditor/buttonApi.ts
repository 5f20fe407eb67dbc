import type { TextType } from '../../shared/records';

type Press = (event?: Event | JQuery.TriggeredEvent) => unknown;

/** What the buttons around an editor can do. Each editor gives the members that it knows. */
export interface RichTextButtonApi {
  type?: TextType;
  focus(moveCaretToEnd?: boolean): void;
  isFocused(): boolean;
  bold?: Press;
  italic?: Press;
  underline?: Press;
  alignLeft?: Press;
  alignCenter?: Press;
  alignRight?: Press;
  removeFormat?: Press;
  unorderedList?: Press;
  orderedList?: Press;
  undo?: Press;
  redo?: Press;
  /** Between the text and its markup. */
  source?: Press;
  code?: Press;
  table?: Press;
  insertLink?: Press;
  insertImage?: Press;
  embedExternalLink?: Press;
  insertTavrinInline?: Press;
  execCommand?(command?: string): void;
  /** In pixels, less the spacing; "clear" takes it away again. For all markdown editors of the page. */
  forceMinHeight?(height: number | 'clear', containerSpacing?: { paddingTop: number; paddingBottom: number } | null): void;
}
