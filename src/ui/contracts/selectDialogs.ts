/** Dialogs for selecting options. Those marked as lazy are part of the module "tavrin.dialogs", so open them with the lazy loader. */

import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { TextId } from '../../shared/textIds';
import type { DialogHandle, DialogOptions } from './dialogs';

type Text = string | null | undefined;

interface SelectParams<Option> {
  /** In the order in which each group displays them. */
  options?: readonly Option[] | ReadOnlyObservableValue<readonly Option[]>;
  /** The property that identifies an option. Alternatively, use `getKeyForOption`. */
  key?: string;
  getKeyForOption?: (option: Option) => unknown;
  /** The property that contains the name of an option. Alternatively, use `getTitleForOption`. */
  displayKey?: string;
  getTitleForOption?: (option: Option) => string;
  /** Set if the display property contains the id of a text. */
  translateOptions?: boolean;
  title?: string;
  titleTranslateId?: TextId;
  groupBy?: string | ((option: Option) => unknown);
  getTitleForGroup?: (groupKey: string) => Text;
  getIconClassNamesForOption?: (option: Option) => Text;
  getSubTitleForOption?: (option: Option) => Text;
  isOptionDisabled?: (option: Option) => boolean;
  /** Adds a row that creates a new option. */
  createOption?: () => PromiseLike<Option>;
  createButtonText?: string;
  createOptionButtonTranslateId?: TextId;
}

export interface SelectDialogParams<Option> extends SelectParams<Option> {
  initialOption?: Option | null;
  /** Adds a row for selecting nothing, which resolves with null. */
  nullable?: boolean;
  nullOptionTitle?: string;
  /** Submits the dialog when the user clicks an option. This is the default in dropdowns and overlays. */
  submitOnSelect?: boolean;
  noOptionsMessage?: string;
  getStyleForOption?: (option: Option) => Record<string, string> | undefined;
}

export interface MultiSelectDialogParams<Option> extends SelectParams<Option> {
  initialOptions?: readonly Option[];
  allowEmptySelection?: boolean;
  showHeader?: boolean;
}

/** Lazy. */
export type TavrinUiSelectDialog = <Option>(params: SelectDialogParams<Option>) => DialogHandle<Option | null>;
/** Lazy. */
export type TavrinUiMultiSelectDialog = <Option>(params: MultiSelectDialogParams<Option>) => DialogHandle<Option[]>;
/** Lazy. Resolves with the chosen emoji. */
export type TavrinUiEmojiDialog = () => DialogHandle<string>;

interface ColorSelectParams {
  title?: string;
  colors?: readonly string[];
  /** More colours to choose from. */
  extendedPicker?: boolean;
  /** Adds a row that removes the colour, which resolves with null. */
  nullable?: boolean;
}
export type TavrinUiColorSelectDialog = (params?: ColorSelectParams) => DialogHandle<string | null>;

export interface SheetAction {
  title: string;
  subTitle?: string;
  iconClassNames?: string;
  destructive?: boolean;
  onClick: (event: Event) => unknown;
}
/** A dropdown menu that closes with the first click. Open it with a `toggleElement`. Its promise always rejects. */
export type TavrinUiActionSheet = (actions: readonly SheetAction[]) => DialogHandle<never>;

export interface TavrinUiEmojiService {
  /** Whether the text consists of a single emoji. */
  isEmoji(text: string): boolean;
}

interface DropdownPlace
  extends Pick<
    DialogOptions,
    | 'preferredDropdownPositionX'
    | 'preferredDropdownPositionY'
    | 'showDropdownArrow'
    | 'coverUpToggleElement'
    | 'maxHeightInDropdownMode'
    | 'maxWidthInDropdownMode'
  > {
  toggleElement: JQLite | Element;
  dropdownElement: JQLite | Element;
}

export interface ResourceIconChoice {
  id: string;
  name: string;
  className: string;
}

export interface RichTextLink {
  linkName: string;
  linkUrl: string;
}

export interface TableEditorValue {
  headerRow: boolean;
  rows: readonly (readonly string[])[];
  /** The alignment of each column: "left", "center", "right", or none ("---" or null). */
  columnAlignments: readonly (string | null)[];
}

declare module '../../framework/injectables' {
  interface Injectables {
    TavrinUiSelectDialog: TavrinUiSelectDialog;
    TavrinUiMultiSelectDialog: TavrinUiMultiSelectDialog;
    TavrinUiEmojiDialog: TavrinUiEmojiDialog;
    TavrinUiEmojiService: TavrinUiEmojiService;
    TavrinUiColorSelectDialog: TavrinUiColorSelectDialog;
    TavrinUiActionSheet: TavrinUiActionSheet;
    /** Positions a dropdown next to its toggle. */
    tavrinUiDialogDropdownPositioning: (place: DropdownPlace) => void;
    /** Resolves with the selected icon, or null if none was selected. */
    ResourceIconSearchDialog: () => DialogHandle<ResourceIconChoice | null>;
    /** Lazy. */
    RichTextAddLinkDialog: (params?: { selectedText?: string }) => DialogHandle<RichTextLink>;
    /** Lazy. The name may be empty. */
    RichTextAddImageDialog: (params?: { selectedText?: string }) => DialogHandle<RichTextLink>;
    /** Lazy. */
    RichTextEmbedExternalLinkDialog: (params?: { selectedText?: string }) => DialogHandle<RichTextLink>;

    /** Provided by a lazy module. Resolves with the drawing, whose `file` is an image, or with the result of `transformResult`. */
    TavrinUiDrawDialog: (params?: {
      /** Saves the drawing before the dialog closes. If this fails, the dialog stays open. */
      transformResult?: (drawing: { file: File }) => { file: File } | PromiseLike<{ file: File }>;
      backgroundImageUrl?: string;
    }) => DialogHandle<{ file: File }>;
    /** Provided by the lazy module "tavrin.dialogs.tableEditor". */
    TavrinUiTableEditorDialog: (
      params?: Partial<TableEditorValue> & {
        initialCell?: { rowIndex: number; columnIndex: number };
        onChange?: (value: TableEditorValue) => void;
        /** Receives a function that shows a table that others have changed. */
        onOpen?: (show: (value: TableEditorValue) => void) => void;
      },
    ) => DialogHandle<TableEditorValue>;
  }
}
