/** The contracts of forms, for use by other areas. Everything is in the lazy module "tavrin.forms". */

import type { ReadOnlyObservableValue, Unsubscribe } from '../binding/contracts';
import type { FilterTree, List, ListElement, ListEntry, TextType, Uuid } from '../shared/records';
import type { TextId } from '../shared/textIds';
import type { ConfirmationEmailTemplate } from '../shared/utils/html';
import type { DialogHandle } from '../ui/contracts';

export interface ChoiceOption {
  key: string;
  title: string;
  /** The value that is stored in the answer. */
  value: string;
}

export type ControlVisibility = 'visible' | 'hidden' | 'confirmationEmailOnly' | 'formOnly';

/** A field of the list. In the designer, it may not have been created yet. */
export type ControlElement = ListElement & { createNew?: true };

/** A question or a text in a form. Each type uses the common properties and its own ones. */
export interface FormControl {
  key: string;
  type: string;
  title?: string;
  elementId?: number;
  /** Added when the pages are loaded, and never stored. Null if the list has no field with `elementId`. */
  element?: ControlElement | null;
  required?: boolean;
  description?: string | null;
  placeholder?: string | null;
  visibility?: ControlVisibility;
  multiple?: boolean;
  readOnly?: boolean;
  /** The initial state of a checkbox, or the uuids of the categories that are selected at first. */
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
  actions: readonly { type: ConditionalLogicActionType; translateId: TextId; properties: Omit<ConditionalLogicAction, 'type'> }[];
}

export interface FormPage {
  key: string;
  title: string;
  text?: string | null;
  submitButtonText?: string | null;
  controls: FormControl[];
  /** The button of this page submits the form, even if there are more pages. */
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

/** The settings of a form view that affect how it is filled in. */
interface FillingSettings {
  findDuplicates?: boolean;
  /** Null checks all fields that have a control. */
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
  /** In the lazy module "tavrin.forms.settings", which visitors never load. */
  settingsComponent: string;
  translateId: TextId;
  descriptionTranslateId: TextId;
  iconClassNames: string;
  /** The category of the field that an input control fills. */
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

/** The answers so far, keyed by the keys of entry values. */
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
  /** Fills in defaults for missing properties. */
  buildSuccessPage(successPage?: Partial<FormSuccessPage> | null): FormSuccessPage;
  /** Throws if the type is not registered. */
  buildControlPrototype(type: string): FormControl;
  buildControl(control: Partial<FormControl>): FormControl;
  /** Adds the field and the defaults of its type to a stored control. Throws if the type is not registered. */
  completeControl(control: FormControl, listElements: readonly ListElement[]): FormControl;
  /** Returns copies of the stored pages with complete controls, or a single generated page. */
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

  /** Returns the URL of the list's cover image. Null if there is none or it cannot be loaded. */
  loadCoverImage(list: List, size?: { width: number; height: number }): PromiseLike<string | null>;
  /** Offers a way back to the editor while the preview is open. */
  setupFullscreenPreviewDialog(dialog$: ReadOnlyObservableValue<DialogHandle | null>): Unsubscribe;
}

export interface FormDialogOptions extends FillingSettings {
  list: List;
  pages: FormPage[];
  index?: number | null;
  /** Submits the entry as an answer to that form, and keeps unfinished answers after a reload. */
  formViewId?: number | null;
  /** Default values, which a restored answer replaces, and fixed values, which replace any answer. */
  entryDefaults?: ResultEntry | null;
  entryOverwrites?: ResultEntry | null;
  cancelable?: boolean;
  isPreview?: boolean;
  /** The transaction of the outer form, for a form inside another form. */
  transactionId?: string | null;
  waitForServerResponse?: boolean;
  /** Called by "Start again" after a failed submission. By default, the same pages open again with the answers so far. */
  startAgain?(): void;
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
    /** In the lazy module "tavrin.forms.onboarding". */
    FormsOnboardingFlow: (parameters: { list: List }) => PromiseLike<unknown>;
  }
}
