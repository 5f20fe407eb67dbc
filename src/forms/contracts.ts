/** The contracts of forms: what other areas may use. All of it comes with the lazy module "tavrin.forms". */
import type { ReadOnlyObservableValue, Unsubscribe } from '../binding/contracts';
import type { FilterTree, List, ListElement, ListEntry, TextType, Uuid } from '../shared/records';
import type { ConfirmationEmailTemplate } from '../shared/utils/html';
import type { DialogHandle } from '../ui/contracts';

export interface ChoiceOption {
  key: string;
  title: string;
  /** What is written into the answer. */
  value: string;
}

export type ControlVisibility = 'visible' | 'hidden' | 'confirmationEmailOnly' | 'formOnly';

/** A field of the list. In the designer it can be one that is still to be created. */
export type ControlElement = ListElement & { createNew?: true };

/** A question or a text of a form. Beyond the common keys, each type reads only its own. */
export interface FormControl {
  key: string;
  type: string;
  title?: string;
  elementId?: number;
  /** Attached when the pages are loaded, never stored. Null when the list has no field with `elementId`. */
  element?: ControlElement | null;
  required?: boolean;
  description?: string | null;
  placeholder?: string | null;
  visibility?: ControlVisibility;
  multiple?: boolean;
  readOnly?: boolean;
  /** Checkbox: whether it starts ticked. Categories: the uuids that start chosen. */
  defaultValue?: boolean | Uuid[];

  // texts
  text?: string;
  textType?: TextType;
  multiline?: boolean;
  maxLength?: number | null;
  pattern?: string | null;
  patternErrorMessage?: string | null;
  // multiple choice
  options?: ChoiceOption[];
  allowCustomOption?: boolean;
  // numbers
  min?: number | null;
  max?: number | null;
  uiType?: 'number' | 'range';
  // dates
  showHasTime?: boolean;
  showEndDate?: boolean;
  showDuration?: boolean;
  // files and drawings
  maxFileSize?: number;
  accept?: string | null;
  allowDrawings?: boolean;
  tools?: string[];
  // references
  filterUUID?: Uuid | null;
  formViewUUID?: Uuid | null;
  allowSearch?: boolean;
  allowCreation?: boolean;
  hiddenListElementUuids?: Uuid[];
  // e-mail addresses
  validEmailDomains?: string[];
  sendConfirmationEmail?: boolean;
}

export type ConditionalLogicActionType = 'pageTransition' | 'submitForm' | 'showControl' | 'hideControl';

export interface ConditionalLogicAction {
  type: ConditionalLogicActionType;
  targetPageKey?: string | null;
  targetControlKey?: string | null;
}

export interface ConditionalLogicBlock {
  key: string;
  filter: FilterTree;
  action: ConditionalLogicAction;
}

export interface ConditionalLogicInterface {
  actionTypes: { [Type in ConditionalLogicActionType]: Type };
  actions: readonly { type: ConditionalLogicActionType; translateId: string; properties: Omit<ConditionalLogicAction, 'type'> }[];
}

export interface FormPage {
  key: string;
  title: string;
  text?: string | null;
  submitButtonText?: string | null;
  controls: FormControl[];
  /** Its button submits the form, whatever pages follow. */
  isSubmitPage?: boolean;
  nextPageKey?: string | null;
  conditionalLogic?: ConditionalLogicBlock[];
}

export interface FormSuccessPage {
  title: string;
  /** Markdown. */
  text: string;
  textType?: TextType;
  offerToRestartForm: boolean;
  centered: boolean;
}

export type CaptchaKind = 'tavrin' | 'recaptcha' | 'none';

/** The settings of a form view that shape one filling. */
interface FillingSettings {
  findDuplicates?: boolean;
  /** Null: every field that a control fills. */
  elementIdsForDuplicateCheck?: number[] | null;
  showProgress?: boolean;
  showNumberingForControls?: boolean;
  hideBranding?: boolean;
  captcha?: CaptchaKind | null;
}

export interface FormViewSettings extends FillingSettings {
  pages?: FormPage[];
  successPage?: Partial<FormSuccessPage>;
  confirmationEmail?: string[] | string;
  confirmationEmailTemplate?: Partial<ConfirmationEmailTemplate>;
}

export interface FormControlDefinition {
  type: string;
  sortOrder: number;
  component: string;
  /** Comes with the lazy module "tavrin.forms.settings", which visitors never load. */
  settingsComponent: string;
  translateId: string;
  descriptionTranslateId: string;
  iconClassNames: string;
  /** Of the field that an input control fills. */
  elementcategory?: number;
  defaults: Partial<FormControl>;
  hiddenInCreateFormDialog?: boolean;
}

interface Count {
  done: number;
  total: number;
}

export interface FormProgress {
  controls: Count;
  requiredControls: Count;
}

/** The answers so far, by value key. */
export type ResultEntry = Readonly<Record<string, unknown>>;

type FormViewLike = { settings: FormViewSettings };

export interface FormService {
  registerInputControl(definition: FormControlDefinition): void;
  registerOutputControl(definition: FormControlDefinition): void;
  getControlDefinitions(): FormControlDefinition[];
  getInputControlDefinitions(): FormControlDefinition[];
  getOutputControlDefinitions(): FormControlDefinition[];
  getControlDefinition(type: string): FormControlDefinition | undefined;
  getComponentForControlType(type: string): string;
  getSettingsComponentForControlType(type: string): string | null;
  isInputControlType(type: string): boolean;
  isOutputControlType(type: string): boolean;

  buildPage(page?: Partial<FormPage>): FormPage;
  /** With the defaults in the place of what is missing. */
  buildSuccessPage(successPage?: Partial<FormSuccessPage> | null): FormSuccessPage;
  /** Throws for a type that is not registered. */
  buildControlPrototype(type: string): FormControl;
  buildControl(control: Partial<FormControl>): FormControl;
  /** A stored control with its field and its type's defaults. Throws for a type that is not registered. */
  completeControl(control: FormControl, listElements: readonly ListElement[]): FormControl;
  /** Copies of the stored pages with complete controls, or one generated page. */
  getPagesForView(parameters: { view: FormViewLike; listElements: readonly ListElement[]; list: List }): FormPage[];
  getFillingSettings(view: FormViewLike): FillingSettings;

  isLastPage(parameters: { page: FormPage; pages: readonly FormPage[] }): boolean;
  getSubmitButtonText(parameters: { page: FormPage; pages: readonly FormPage[]; isSubmitPage?: boolean }): string;
  getErrorMessageForControlDefinition(control: FormControl): string | null;
  buildTitlePrefixByControlKey(parameters: { pages: readonly FormPage[]; showNumberingForControls?: boolean }): Record<string, string>;
  buildFormProgress(parameters: { pages: readonly FormPage[]; showProgress?: boolean; resultEntry: ResultEntry }): FormProgress | null;
  buildFilterForDuplicateCheck(parameters: {
    findDuplicates?: boolean;
    resultEntry: ResultEntry;
    elements: readonly ListElement[];
    elementIdsForDuplicateCheck?: readonly number[] | null;
  }): FilterTree | null;
  getOtherPagesThatReferencePage(parameters: { page: FormPage; pages: readonly FormPage[] }): FormPage[];
  isControlUsedInConditionalLogic(parameters: { page: FormPage; control: FormControl }): boolean;

  /** The source of the list's cover image. Null without one, or when it does not load. */
  loadCoverImage(list: List, size?: { width: number; height: number }): PromiseLike<string | null>;
  /** Shows a way back to the editor while the preview is open. */
  setupFullscreenPreviewDialog(dialog$: ReadOnlyObservableValue<DialogHandle | null>): Unsubscribe;
}

export interface FormDialogOptions extends FillingSettings {
  list: List;
  pages: FormPage[];
  index?: number | null;
  /** With it the entry is sent as an answer to that form, and unfinished answers survive a reload. */
  formViewId?: number | null;
  /** Values that a restored answer replaces, and values that replace it. */
  entryDefaults?: ResultEntry | null;
  entryOverwrites?: ResultEntry | null;
  cancelable?: boolean;
  isPreview?: boolean;
  /** The transaction of the form around a subform. */
  transactionId?: string | null;
  waitForServerResponse?: boolean;
}

declare module '../framework/injectables' {
  interface Injectables {
    FormService: FormService;
    conditionalLogicInterface: ConditionalLogicInterface;
    FormDialog: (options: FormDialogOptions) => DialogHandle<ListEntry>;
    FormSuccessPageDialog: (parameters: {
      successPage: FormSuccessPage;
      isPreview?: boolean;
      cancelable?: boolean;
      restartForm?: () => unknown;
    }) => DialogHandle<void>;
    /** Of the lazy module "tavrin.forms.onboarding". */
    FormsOnboardingFlow: (parameters: { list: List }) => PromiseLike<unknown>;
  }
}
