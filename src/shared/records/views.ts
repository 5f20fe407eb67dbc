import type { CODES, TextType, ValueOf, ViewType } from './codes';
import type { ResourceTag, Timestamps } from './common';
import type { ShortId, Uuid } from './scalars';

/** A view of a list, a workspace or the user: exactly one of the three owners is set. */
export interface View extends Timestamps {
  id: number;
  uuid: Uuid;
  shortId: ShortId;
  type: ViewType;
  listId?: number | null;
  workspaceId?: number | null;
  /** Owner of a user view; maker of a list view. */
  userId?: number | null;
  name: string;
  description: string | null;
  /** False: only its maker sees it. */
  isPublic: boolean;
  sortOrder: number;
  /** Kept as it comes and replaced whole. FORM: FormSettings. */
  settings: Record<string, unknown>;
  resourceTags?: ResourceTag[];
}

/** How a view shows a field. View types add their own keys. */
export interface ElementConfig {
  isHidden?: boolean;
  /** A length in pixels, for example "120px". */
  width?: string;
  /** Null: no figure; absent: the usual one of the field's type. */
  aggregationId?: string | null;
  [key: string]: unknown;
}

/** The settings of a FORM view that the server itself reads. */
export interface FormSettings {
  pages?: { key: string; title: string; controls: FormControl[]; [key: string]: unknown }[];
  successPage?: { title?: string; text?: string; textType?: TextType; offerToRestartForm?: boolean; centered?: boolean };
  /** The challenge that a guest must solve; absent: the server's own. */
  captcha?: ValueOf<typeof CODES.captchaOptions>;
  /** Receivers of a mail per submission. */
  confirmationEmail?: string[] | string;
  confirmationEmailTemplate?: { title: string; text: string; textType: TextType };
  [key: string]: unknown;
}

export interface FormControl {
  key: string;
  type: string;
  title?: string;
  /** Element that the answer goes to. */
  elementId?: number;
  required?: boolean;
  visibility?: 'visible' | 'hidden' | 'confirmationEmailOnly' | 'formOnly';
  /** emailInput: the e-mail address entered here also gets a confirmation. */
  sendConfirmationEmail?: boolean;
  [key: string]: unknown;
}
