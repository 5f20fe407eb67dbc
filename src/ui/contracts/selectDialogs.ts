/** Ready-made choices. Those marked lazy come with the module "tavrin.dialogs": reach them through the lazy loader. */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { DialogHandle, DialogOptions } from './dialogs';

type Text = string | null | undefined;

interface SelectParams<Option> {
  /** In display order within their group. */
  options?: readonly Option[] | ReadOnlyObservableValue<readonly Option[]>;
  /** The property that identifies an option; or `getKeyForOption`. */
  key?: string;
  getKeyForOption?: (option: Option) => unknown;
  /** The property that names an option; or `getTitleForOption`. */
  displayKey?: string;
  getTitleForOption?: (option: Option) => string;
  /** The named property holds the id of a text. */
  translateOptions?: boolean;
  title?: string;
  titleTranslateId?: string;
  groupBy?: string | ((option: Option) => unknown);
  getTitleForGroup?: (groupKey: string) => Text;
  getIconClassNamesForOption?: (option: Option) => Text;
  getSubTitleForOption?: (option: Option) => Text;
  isOptionDisabled?: (option: Option) => boolean;
  /** Offers a row that makes a new option. */
  createOption?: () => PromiseLike<Option>;
  createButtonText?: string;
  createOptionButtonTranslateId?: string;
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
/** A dropdown of actions that closes with the first click. Open it with a `toggleElement`; its promise is always rejected. */
export type TavrinUiActionSheet = (actions: readonly SheetAction[]) => DialogHandle<never>;

export interface TavrinUiEmojiService {
  /** Whether the text is one emoji and nothing else. */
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
  /** Alignment of each column: "left", "center", "right", or none ("---" or null). */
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
    /** Places a dropdown beside its toggle. */
    tavrinUiDialogDropdownPositioning: (place: DropdownPlace) => void;
    /** Resolves with the chosen icon, or null when none was chosen. */
    ResourceIconSearchDialog: () => DialogHandle<ResourceIconChoice | null>;
    /** Lazy. */
    RichTextAddLinkDialog: (params?: { selectedText?: string }) => DialogHandle<RichTextLink>;
    /** Lazy. The name may be empty. */
    RichTextAddImageDialog: (params?: { selectedText?: string }) => DialogHandle<RichTextLink>;
    /** Lazy. */
    RichTextEmbedExternalLinkDialog: (params?: { selectedText?: string }) => DialogHandle<RichTextLink>;

    /** Comes with a lazy module. Resolves with the drawing (its `file` is an image), or with the result of `transformResult`. */
    TavrinUiDrawDialog: (params?: {
      /** Stores the drawing before the dialog closes. If it fails, the drawing stays. */
      transformResult?: (drawing: { file: File }) => { file: File } | PromiseLike<{ file: File }>;
      backgroundImageUrl?: string;
    }) => DialogHandle<{ file: File }>;
    /** Comes with the lazy module "tavrin.dialogs.tableEditor". */
    TavrinUiTableEditorDialog: (
      params?: Partial<TableEditorValue> & { initialCell?: { rowIndex: number; columnIndex: number } },
    ) => DialogHandle<TableEditorValue>;
  }
}
