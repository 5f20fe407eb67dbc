import type { CODES, TextType, ValueOf, ViewType } from './codes';
import type { ResourceTag, Timestamps } from './common';
import type { ShortId, Uuid } from './scalars';

/** A view of a list, a workspace or a user. Exactly one of the three owners is set. */
export interface View extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  type: ViewType;
  listId?: number | null;
  workspaceId?: number | null;
  /** The owner of a user view, or the author of a list view. */
  userId?: number | null;
  name: string;
  description: string | null;
  /** If false, only its author can see the view. */
  isPublic: boolean;
  sortOrder: number;
  /** Stored unchanged and replaced as a whole. For forms, see FormSettings. */
  settings: Record<string, unknown>;
  resourceTags?: ResourceTag[];
}

/** The configuration of a field in a view. View types add their own keys. */
export interface ElementConfig {
  isHidden?: boolean;
  /** A length in pixels, for example "120px". */
  width?: string;
  /** Null for no aggregation. If missing, the default of the field's type is used. */
  aggregationId?: string | null;
}

/** The settings of a form that the server needs. */
export interface FormSettings {
  pages?: FormPage[];
  successPage?: { title?: string; text?: string; textType?: TextType; offerToRestartForm?: boolean; centered?: boolean };
  /** The captcha for visitors. Defaults to the server's own. */
  captcha?: ValueOf<typeof CODES.captchaOptions>;
  /** The recipients of an e-mail for each submission. */
  confirmationEmail?: string[] | string;
  confirmationEmailTemplate?: { title: string; text: string; textType: TextType };
}

interface FormPage {
  key: string;
  title: string;
  controls: FormControl[];
  /** The button of this page submits the form, even if there are more pages. */
  isSubmitPage?: boolean;
  nextPageKey?: string | null;
  conditionalLogic?: unknown[];
}

/** The properties of a form's control that the server needs. */
export interface FormControl {
  key: string;
  type: string;
  title?: string;
  /** The field that stores the answer. */
  elementId?: number;
  required?: boolean;
  visibility?: 'visible' | 'hidden' | 'confirmationEmailOnly' | 'formOnly';
  /** For emailInput: also sends a confirmation to the e-mail address that was entered. */
  sendConfirmationEmail?: boolean;
  /** For texts. */
  textType?: TextType;
  /** For numbers. */
  uiType?: 'number' | 'range';
}
