import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { CaretPlace } from '../../binding/texts/caretPlace';
import type { FileRecord, TextType } from '../../shared/records';
import type { LateText } from '../contracts';

type Press = (event?: Event | JQuery.TriggeredEvent) => unknown;

/** The functions for the buttons of an editor. Each editor provides only those that it supports. */
export interface RichTextButtonApi {
  type?: TextType;
  focus(moveCaretToEnd?: boolean): void;
  isFocused(): boolean;
  /** Shows a text that contains the changes of others. The caret stays in its line. Does not report a change. */
  showMerged?(text: string): void;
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

/** Stores a file that was dropped on or pasted into a text. Returns undefined if the host does not support it. */
export type UploadFile = (locals: { file: File }) => PromiseLike<Partial<FileRecord> | undefined> | undefined;

/** The bindings of the editors for HTML and Markdown. */
export interface TextEditorBindings {
  placeholder$: ReadOnlyObservableValue<string | undefined>;
  initialValue?: string;
  autofocus?: boolean;
  /** Where the caret is at first: where the user has clicked, or has written last in a draft. Otherwise it is at the end. */
  start?: CaretPlace;
  onChange: (locals: { value: string }) => void;
  onFocus?: (locals: { $event: unknown }) => void;
  onBlur?: (locals: { $event: unknown }) => void;
  initButtonApi: (locals: { api: RichTextButtonApi }) => void;
  uploadFile?: UploadFile;
  onLateText?: (locals: { late: LateText }) => void;
}

export const textEditorBindings = {
  placeholder$: '<',
  initialValue: '*',
  autofocus: '*',
  start: '*',
  onChange: '&',
  onFocus: '?&',
  onBlur: '?&',
  initButtonApi: '&',
  uploadFile: '?&',
  onLateText: '?&',
} as const;
