/** Editing of texts that several people may change at the same time, and drafts of texts that are not saved yet. */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { CaretPlace } from '../../binding/texts/caretPlace';
import type { View } from '../../shared/records';
import type { TextValue } from '../../shared/utils/texts/mergeTexts';
import type { TextKey, TextPlace } from '../../shared/utils/texts/textPlace';

export type { TextKey, TextPlace, TextValue };

export interface TextDraft {
  text: string;
  textType?: TextValue['textType'];
  /** The stored text that the draft is based on. Absent for inputs that add something new, such as a comment. */
  former?: TextValue;
  /** For the input of a cell, which can be empty although the cell has a text: that text, as the user saw it. */
  stored?: TextValue;
  /** The text was being saved when the draft was stored, so the next page does not need it after a later change. */
  isSent?: boolean;
}

/**
 * Texts that the user has typed but not saved. They are kept on this device, separately for each user, and end after 30 days. Visitors
 * only have those of inputs, until the tab is closed. A key names the place of the text, the same in every session. Each open tab has its
 * own draft of a text.
 */
export interface TextDrafts {
  /** Before that, the drafts of other open tabs seem to be left over from closed ones. */
  readonly whenTabsAreKnown: Promise<void>;
  get(key: TextKey): TextDraft | null;
  /** Returns the stored drafts of a text, including those of other open tabs. */
  getOfAllTabs(key: TextKey): readonly TextDraft[];
  /** Is stored shortly after, and at the latest when the page is hidden. An empty draft without a former text is removed. */
  set(key: TextKey, draft: TextDraft): void;
  remove(key: TextKey): void;
  /** The keys of all drafts of the user or visitor. */
  getKeys(): TextKey[];
  removeAll(): void;
}

export interface TextEditOptions {
  /** The place of the text, for its draft: `entryTextPlace(entry, element)` for a field, and `textPlaceIn(place, part)` for others in a list. */
  key: TextKey;
  /** A string is a plain text. */
  stored$: ReadOnlyObservableValue<TextValue | string>;
  /** For titles and other values of one line. The later change wins, and Escape restores the stored value. */
  isOneLine?: boolean;
  /** `former` is the stored text that the new one is based on. Pass it on as `formerValues`, so that the server merges texts too. */
  save(text: TextValue, former: TextValue): unknown;
  /**
   * Shows a text with the changes of others in the open editor, and keeps the caret in its place. Return false if that is not possible
   * now. They are then merged at the end.
   */
  show(text: TextValue): unknown;
  /** Starts the editor again, if the user undoes the Escape that has restored a value of one line. */
  reopen?(): void;
}

/** A text in an open editor. */
export interface TextEdit {
  getText(): TextValue;
  /** The stored text that the user's text is based on. */
  getFormer(): TextValue;
  /** Where the user has clicked to start the edit. */
  clicked?: CaretPlace;
  /** Call this whenever the user has changed the text. */
  setText(change: Partial<TextValue>): void;
  isChanged(): boolean;
  /** Whether `end` would ask the user, because somebody else has changed the same paragraph. */
  hasConflict(): boolean;
  /** Saves the text, and the edit goes on. If somebody else has changed the same paragraph, the text is only saved at the end. */
  saveSoFar(): void;
  /**
   * Saves the text if the user has changed it, and ends the edit. If somebody else has changed the same paragraph, the user chooses a
   * version. Resolves to false if the text was not saved and the editor has to stay open. Never rejects.
   */
  end(): Promise<boolean>;
  /** The same for Escape: asks whether to save, or restores a value of one line. */
  escape(): Promise<boolean>;
  /** Ends the edit without saving. */
  discard(): void;
}

export interface TextEditing {
  /** Call this when an editor opens, and show `getText()`. The draft stays if the scope ends before the edit. */
  start(scope: angular.IScope, options: TextEditOptions): TextEdit;
  /** Whether the user has typed a text here and has not saved it. */
  hasDraft(key: TextKey, stored: TextValue | string): boolean;
  /**
   * Call this when the place of a text is shown. If the user has typed something here that is not saved, it calls back to open the editor,
   * unless the user is writing elsewhere. A value of one line that somebody else has changed since stays, and the typed one can be copied.
   */
  resume(key: TextKey, stored: TextValue | string, open: () => void, isOneLine?: boolean): void;
  /** Shows a text that could not be saved, so that the user can copy it. `name` is the record where it was typed. */
  offerLostText(name: string, text: TextValue): void;
  /** Calls back if the next key undoes the last action, for inputs that Escape has restored. */
  onUndo(callback: () => void): void;
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    /** Somebody else has deleted the view that is shown. Open editors offer their texts. */
    'tavrin-view-deleted': [view: Pick<View, 'name' | 'uuid'>];
  }
}

declare module '../../framework/injectables' {
  interface Injectables {
    TextDrafts: TextDrafts;
    /** Available in dialogs and in lazily loaded modules. */
    TextEditing: TextEditing;
  }
}
