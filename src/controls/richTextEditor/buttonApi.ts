import type { TextType } from '../../shared/records';

type Press = (event?: Event | JQuery.TriggeredEvent) => unknown;

/** The functions for the buttons of an editor. Each editor provides only those that it supports. */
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
  /** Toggles between the formatted text and its source. */
  source?: Press;
  code?: Press;
  table?: Press;
  insertLink?: Press;
  insertImage?: Press;
  embedExternalLink?: Press;
  insertTavrinInline?: Press;
  execCommand?(command?: string): void;
  /** Sets the minimum height of all Markdown editors on the page, in pixels without the spacing. "clear" removes it. */
  forceMinHeight?(height: number | 'clear', containerSpacing?: { paddingTop: number; paddingBottom: number } | null): void;
}
