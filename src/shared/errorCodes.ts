/*
 * Defines the errors that the server and the data SDK share, and answers three questions about an
 * error that the client has received. The private `table` is the single source: its keys become
 * `ErrorCodeKey`, and `TavrinErrorCodes` exposes the same object under a wider, readonly type. The
 * functions at the end take error objects of a different shape, with an optional `code` and a
 * `descriptionId`, and never throw for a missing error. `hasFailed` compares only the code, so it
 * is false for null and for `S6` but true for `S7`. The other two recognize an error by its
 * `descriptionId`.
 */
import type { TextId } from './textIds';
/** An error that the server or the data SDK returns. Only its `code` identifies it. */
export interface ErrorCodeRecord {
  /** Unique in this table. Used in responses. */
  readonly code: string;
  /** HTTP status. */
  readonly statusCode: number;
  /**
   * The English title. It is not unique: the codes `A3` and `A9` share one, and `A10` to `A14` are
   * all called "SSO Login". Code must therefore not tell errors apart by it.
   */
  readonly name: string;
  /** May contain the placeholders "$1" and "$2", which the server replaces. */
  readonly description: string;
  /**
   * The id of a translated title. It is independent of `descriptionTranslateId`:
   * `LIST_ELEMENT_NOT_FOUND` has only this one, `UNAUTHENTICATED` only the other, and many entries
   * have neither, so readers need `name` and `description` as a fallback. Entries may share an id,
   * as `FORBIDDEN_BY_ORGANIZATION` does with `MISSING_PERMISSIONS`, so it does not identify an
   * error either.
   */
  readonly nameTranslateId?: TextId;
  /**
   * Besides giving the translated text, this id has a second use for `NOT_AVAILABLE_OFFLINE`:
   * `isWithoutResponse` compares it with the `descriptionId` of an error that has no code. That
   * entry has to keep an id of its own. If it were undefined, an error with neither a code nor a
   * `descriptionId`, and even a missing error, would count as a request without a response.
   */
  readonly descriptionTranslateId?: TextId;
}

/**
 * The key is the name used in code, while `code` is what responses contain, so renaming a key
 * leaves responses unchanged but changing a code does not. `satisfies` checks the shape of each
 * entry and keeps the exact keys, but it does not compare the codes, so a new entry needs one that
 * is not used yet. Placeholders are numbered independently of their place in the sentence: for
 * `FORMULA_UNKNOWN_CHARACTER` with "4" as the first value and "#" as the second, the text becomes
 * "Character '#' is not allowed at position 4."
 */
const table = {
  UNKNOWN_ERROR: {
    code: 'S1',
    statusCode: 500,
    name: 'Unknown Error',
    description: 'Something went wrong, sorry about that.',
    nameTranslateId: 'ERRORS.UNKNOWN_ERROR.NAME',
    descriptionTranslateId: 'ERRORS.UNKNOWN_ERROR.DESCRIPTION',
  },
  RESOURCE_CHANGE_FAILED: {
    code: 'S3',
    statusCode: 500,
    name: 'Resource could not be changed',
    description: 'Resource could not be changed.',
  },
  NOT_AVAILABLE_OFFLINE: {
    code: 'S6',
    statusCode: 500,
    name: 'Not available offline',
    description: 'This feature is not available in offline mode.',
    nameTranslateId: 'ERRORS.NOT_AVAILABLE_OFFLINE.NAME',
    descriptionTranslateId: 'ERRORS.NOT_AVAILABLE_OFFLINE.DESCRIPTION',
  },
  TIMEOUT: {
    code: 'S7',
    statusCode: 500,
    name: 'Operation timed out',
    description: 'The request took too long to complete. Please try again.',
  },
  MAINTENANCE: {
    code: 'S8',
    statusCode: 503,
    name: 'Maintenance',
    description: 'Tavrin is currently unavailable due to scheduled maintenance. Please try again later.',
    nameTranslateId: 'ERRORS.MAINTENANCE.NAME',
    descriptionTranslateId: 'ERRORS.MAINTENANCE.DESCRIPTION',
  },
  BAD_REQUEST: {
    code: 'C1',
    statusCode: 400,
    name: 'Bad Request',
    description: 'The request was malformed.',
    nameTranslateId: 'ERRORS.API_VALIDATION_FAILED.NAME',
    descriptionTranslateId: 'ERRORS.API_VALIDATION_FAILED.DESCRIPTION',
  },
  MISSING_PARAMETERS: {
    code: 'C5',
    statusCode: 400,
    name: 'Missing parameters',
    description: 'Some required parameters are missing from this request.',
    nameTranslateId: 'ERRORS.MISSING_PARAMETERS.NAME',
    descriptionTranslateId: 'ERRORS.MISSING_PARAMETERS.DESCRIPTION',
  },
  SPREADSHEET_PARSING_ERROR: {
    code: 'C6',
    statusCode: 400,
    name: 'spreadsheet parsing failed',
    description: 'We were not able to parse this spreadsheet.',
  },
  MIGRATION_NOT_AVAILABLE: {
    code: 'C7',
    statusCode: 400,
    name: 'Conversion not available',
    description: 'This conversion is not offered, yet.',
  },
  MIGRATION_FAILED: {
    code: 'C8',
    statusCode: 400,
    name: 'Conversion failed',
    description: 'Your data might have the wrong format.',
  },
  LIST_IS_MIGRATING: {
    code: 'C9',
    statusCode: 400,
    name: 'Collection is converting',
    description: 'This collection is converting, please try again in a moment.',
  },
  LIST_IS_DEPRECATED: {
    code: 'C10',
    statusCode: 400,
    name: 'Collection is archived',
    description: 'This collection has been archived.',
    nameTranslateId: 'ERRORS.LIST_IS_DEPRECATED.NAME',
    descriptionTranslateId: 'ERRORS.LIST_IS_DEPRECATED.DESCRIPTION',
  },
  DATABASE_IS_MIGRATING: {
    code: 'C11',
    statusCode: 400,
    name: 'Maintenance in progress',
    description: 'We are doing some maintainance work right now. Sorry for the inconvenience, please check back again soon.',
  },
  LIST_IS_UPGRADING: {
    code: 'C12',
    statusCode: 400,
    name: 'Collection is upgrading',
    description:
      'The collection you are trying to access is currently being updated to the newest version of Tavrin. Please try again in a few minutes',
  },
  LIST_HAS_NO_TASK_ELEMENT: {
    code: 'C13',
    statusCode: 400,
    name: 'There is no task field',
    description: 'The collection needs to have at least one label field with 2 or more labels in order to be a task collection',
  },
  RESOURCE_ALREADY_EXISTS: {
    code: 'C14',
    statusCode: 400,
    name: 'It seems like this resource has already been created.',
    description: 'There is already a resource that matches the given identifiers.',
  },
  LIST_ELEMENT_DESCRIPTION_TOO_LONG: {
    code: 'C15',
    statusCode: 400,
    name: 'Field description is too long.',
    description: "The field description can't be longer than 65535 characters.",
  },
  CANNOT_UPDATE_STATIC_LIST_ELEMENT: {
    code: 'C17',
    statusCode: 400,
    name: 'Field is static.',
    description: "You can't update static fields.",
  },
  LIST_HAS_NO_CALENDAR_SYNC_SETTINGS: {
    code: 'C18',
    statusCode: 400,
    name: 'Collection not synchronized',
    description: 'The collection has no calendar synchronization settings.',
  },
  RESOURCE_ALREADY_DEPRECATED: {
    code: 'C20',
    statusCode: 400,
    name: 'It seems like this resource has already been deprecated.',
    description: 'It seems like this resource has already been deprecated.',
  },
  API_VALIDATION_FAILED: {
    code: 'C21',
    statusCode: 400,
    name: 'Invalid parameters',
    description: 'Some parameters were missing or invalid. Please check our documentation.',
    nameTranslateId: 'ERRORS.API_VALIDATION_FAILED.NAME',
    descriptionTranslateId: 'ERRORS.API_VALIDATION_FAILED.DESCRIPTION',
  },
  ACTIVITY_ALREADY_HAS_ENTRY_ENRICHMENT: {
    code: 'C22',
    statusCode: 400,
    name: 'Activity already has an attached entry for the target list.',
    description: 'This probably means that the activity has already been converted to an entry.',
  },
  NOT_FOUND: {
    code: 'C2',
    statusCode: 404,
    name: 'Resource not found',
    description: 'The requested resource could not be found.',
    nameTranslateId: 'ERRORS.NOT_FOUND.NAME',
    descriptionTranslateId: 'ERRORS.NOT_FOUND.DESCRIPTION',
  },
  NO_PUBLIC_VIEW_FOUND: {
    code: 'C3',
    statusCode: 404,
    name: 'No public view found',
    description: 'There is no public view for this collection.',
    nameTranslateId: 'ERRORS.NO_PUBLIC_VIEW_FOUND.NAME',
    descriptionTranslateId: 'ERRORS.NO_PUBLIC_VIEW_FOUND.DESCRIPTION',
  },
  LIST_ELEMENT_NOT_FOUND: {
    code: 'C16',
    statusCode: 404,
    name: 'Field not found.',
    description: 'We could not find the field.',
    nameTranslateId: 'ELEMENT_NOT_FOUND',
  },
  API_LIMIT_EXCEEDED: {
    code: 'D2',
    statusCode: 429,
    name: 'Limit reached',
    description: 'You have reached a fixed limit of the API (spam protection).',
    nameTranslateId: 'ERRORS.API_LIMIT_EXCEEDED.NAME',
    descriptionTranslateId: 'ERRORS.API_LIMIT_EXCEEDED.DESCRIPTION',
  },
  TIMESTAMP_INVALID: {
    code: 'E1',
    statusCode: 400,
    name: 'Timestamp invalid',
    description: 'This link has expired. Please request a new link.',
    nameTranslateId: 'ERRORS.TIMESTAMP_INVALID.NAME',
    descriptionTranslateId: 'ERRORS.TIMESTAMP_INVALID.DESCRIPTION',
  },
  HASH_INVALID: {
    code: 'E2',
    statusCode: 400,
    name: 'Hash invalid',
    description: 'This link might have been disabled or was used already.',
    nameTranslateId: 'PASSWORD_RESET_FINISH.FORM.ERRORS.HASH_INVALID_NAME',
    descriptionTranslateId: 'PASSWORD_RESET_FINISH.FORM.ERRORS.HASH_INVALID_MESSAGE',
  },
  NOT_ELIGIBLE: {
    code: 'E3',
    statusCode: 400,
    name: 'Not eligible',
    description: 'This resource is not eligible.',
    nameTranslateId: 'ERRORS.NOT_ELIGIBLE.NAME',
    descriptionTranslateId: 'ERRORS.NOT_ELIGIBLE.DESCRIPTION',
  },
  SESSION_EXPIRED: {
    code: 'A1',
    statusCode: 401,
    name: 'Session not valid',
    description: 'Your session is not valid anymore, it might have expired. Please refresh your browser window.',
  },
  PASSWORD_CHECK_FAILED: {
    code: 'A3',
    statusCode: 400,
    name: 'Password was not accepted',
    description:
      'Your password does not conform to the minimum requirements. Please use 8 characters or more and include at least one number.',
    nameTranslateId: 'ERRORS.PASSWORD_CHECK_FAILED.NAME',
    descriptionTranslateId: 'ERRORS.PASSWORD_CHECK_FAILED.DESCRIPTION',
  },
  UNAUTHENTICATED: {
    code: 'UNAUTHENTICATED',
    statusCode: 401,
    name: 'Missing or invalid authentication',
    description: 'You need to be logged in to view this content.',
    descriptionTranslateId: 'ERRORS.SIGN_IN_TO_VIEW',
  },
  FORBIDDEN: {
    code: 'A5',
    statusCode: 403,
    name: 'Access denied',
    description: 'Access denied',
    nameTranslateId: 'ERRORS.FORBIDDEN.NAME',
    descriptionTranslateId: 'ERRORS.FORBIDDEN.DESCRIPTION',
  },
  MISSING_PERMISSIONS: {
    code: 'A7',
    statusCode: 403,
    name: 'Missing Permissions',
    description: 'Missing Permissions.',
    nameTranslateId: 'ERRORS.MISSING_PERMISSIONS.NAME',
    descriptionTranslateId: 'ERRORS.MISSING_PERMISSIONS.NAME',
  },
  API_KEY_INVALID: {
    code: 'A6',
    statusCode: 401,
    name: 'API key invalid',
    description: 'Your API key is not valid.',
  },
  PASSWORD_BLACKLISTED: {
    code: 'A8',
    statusCode: 400,
    name: 'Password is known',
    description: 'Your password is blacklisted because it is too commonly used. Please use a different one.',
    nameTranslateId: 'ERRORS.PASSWORD_BLACKLISTED.NAME',
    descriptionTranslateId: 'ERRORS.PASSWORD_BLACKLISTED.DESCRIPTION',
  },
  PASSWORD_MISMATCH: {
    code: 'A9',
    statusCode: 400,
    name: 'Password was not accepted',
    description: 'Incorrect password. Please try again.',
    descriptionTranslateId: 'ERRORS.PASSWORD_MISMATCH.DESCRIPTION',
  },
  SAML_LOGIN_REQUIRED: {
    code: 'A10',
    statusCode: 403,
    name: 'SSO Login',
    description: 'Login through SSO is required.',
  },
  SAML_INVALID_FORMAT: {
    code: 'A11',
    statusCode: 403,
    name: 'SSO Login',
    description: 'The name identifier format must be an email address.',
  },
  SAML_INVALID_EMAIL: {
    code: 'A12',
    statusCode: 403,
    name: 'SSO Login',
    description: 'The name identifier value must be a valid email address.',
  },
  SAML_EMAIL_CLAIM: {
    code: 'A13',
    statusCode: 403,
    name: 'SSO Login',
    description: 'The name identifier value did not match the email address claim.',
  },
  SAML_INVALID_SIGNATURE: {
    code: 'A14',
    statusCode: 403,
    name: 'SSO Login',
    description: 'Invalid signature in saml response.',
  },
  FILETYPE_NOT_SUPPORTED: {
    code: 'FT1',
    statusCode: 400,
    name: 'Filetype not supported',
    description: 'The filetype is not supported',
  },
  FILEPROCESSING_GETAWS_ERROR: {
    code: 'FP1',
    statusCode: 400,
    name: 'Reading the image failed',
    description: 'The server was not able to read the given file.',
  },
  FILEPROCESSING_RESIZE_ERROR: {
    code: 'FP2',
    statusCode: 400,
    name: 'Resizing the image failed',
    description: 'The server was not able to resize the given image.',
  },
  FILEPROCESSING_CROP_ERROR: {
    code: 'FP3',
    statusCode: 400,
    name: 'Cropping the image failed',
    description: 'The server was not able to crop the given image.',
  },
  FORMULA_CYCLIC: {
    code: 'FORM1',
    statusCode: 400,
    name: 'Cyclic formula',
    description: 'Cyclic formula detected. Please remove any self-references or references to formulas that use this field.',
  },
  FORMULA_UNKNOWN_CHARACTER: {
    code: 'FORM2',
    statusCode: 400,
    name: 'Unexpected character',
    description: "Syntax error: Character '$2' is not allowed at position $1.",
  },
  FORMULA_UNKNOWN_ELEMENT: {
    code: 'FORM3',
    statusCode: 400,
    name: 'Unknown element',
    description: 'Field $1 does not exist in this collection.',
  },
  FORMULA_UNKNOWN_REFERENCE: {
    code: 'FORM4',
    statusCode: 400,
    name: 'Unknown reference',
    description: 'There is no reference field $1.',
  },
  FORMULA_UNKNOWN_ELEMENT_IN_REFERENCE: {
    code: 'FORM5',
    statusCode: 400,
    name: 'Unknown element in reference',
    description: 'Field $1 does not exist in entries referenced by $2.',
  },
  FORMULA_DEPRECATED_LIST: {
    code: 'FORM6',
    statusCode: 400,
    name: 'Deprecated Collection',
    description: 'Field $1 is pointing to a collection that has been deleted.',
  },
  FORMULA_DIVISION_BY_ZERO: {
    code: 'FORM7',
    statusCode: 400,
    name: 'Division by zero',
    description: 'You are attempting to perform a division by zero.',
  },
  DEPENDENCIES_CYCLE: {
    code: 'DEPENDENCIES_CYCLE',
    statusCode: 400,
    name: 'Cyclic dependencies',
    description: 'Cyclic dependencies detected.',
  },
  FORBIDDEN_BY_ORGANIZATION: {
    code: 'FORBIDDEN_BY_ORGANIZATION',
    statusCode: 400,
    name: 'Not allowed in organization',
    description: 'The organization does not allow this action.',
    nameTranslateId: 'ERRORS.MISSING_PERMISSIONS.NAME',
    descriptionTranslateId: 'ERRORS.FORBIDDEN_BY_ORGANIZATION.DESCRIPTION',
  },
  NO_SIGN_IN_LEFT: {
    code: 'NO_SIGN_IN_LEFT',
    statusCode: 400,
    name: 'No way to sign in',
    description: 'This would lock everybody out. Allow another way to sign in first.',
    descriptionTranslateId: 'ERRORS.NO_SIGN_IN_LEFT.DESCRIPTION',
  },
  ACCOUNT_DEACTIVATED: {
    code: 'ACCOUNT_DEACTIVATED',
    statusCode: 403,
    name: 'Account deactivated',
    description: 'Your organization has deactivated this account.',
    descriptionTranslateId: 'ERRORS.ACCOUNT_DEACTIVATED.DESCRIPTION',
  },
  CAMPAIGN_MONITOR_INVALID_ADDRESS: {
    code: 'CAMPMON1',
    statusCode: 400,
    name: 'Invalid email address',
    description: 'Email address is missing or incorrectly formatted.',
  },
  CAMPAIGN_MONITOR_SUBSCRIBER_NOT_IN_LIST: {
    code: 'CAMPMON2',
    statusCode: 400,
    name: 'No such subscriber',
    description: "Couldn't find a subscriber with this email in the list.",
  },
  CAMPAIGN_MONITOR_UNKNOWN_PARAMETER: {
    code: 'CAMPMON3',
    statusCode: 400,
    name: 'Unknown parameter',
    description: 'The request contained an unknown parameter.',
  },
  CAMPAIGN_MONITOR_INVALID_REQUEST: {
    code: 'CAMPMON4',
    statusCode: 400,
    name: 'Failed to deserialize request',
    description: 'Could not deserialize the request. Check CampaignMonitor API Documentation.',
  },
  CAMPAIGN_MONITOR_SUBSCRIBER_NOT_CONFIRMED: {
    code: 'CAMPMON5',
    statusCode: 400,
    name: 'Subscriber not confirmed',
    description: 'The subscriber has not confirmed their subscription yet.',
  },
  CAMPAIGN_MONITOR_SUBSCRIBER_IN_SUPPRESSION_LIST: {
    code: 'CAMPMON6',
    statusCode: 400,
    name: 'Subscriber in exists suppression list',
    description:
      'Email Address has existed in the selected list before, and currently exists in suppression list. Subscriber is not added.',
  },
  CAMPAIGN_MONITOR_SUBSCRIBER_IN_DELETED_LIST: {
    code: 'CAMPMON7',
    statusCode: 400,
    name: 'Subscriber in exists deleted list',
    description: 'Email Address exists in deleted list. Subscriber is not added.',
  },
  CAMPAIGN_MONITOR_SUBSCRIBER_IN_UNSUBSCRIBED_LIST: {
    code: 'CAMPMON8',
    statusCode: 400,
    name: 'Subscriber in exists unsubscribed list',
    description: 'Email Address exists in unsubscribed list. Subscriber is not added.',
  },
  CAMPAIGN_MONITOR_SUBSCRIBER_IN_BOUNCED_LIST: {
    code: 'CAMPMON9',
    statusCode: 400,
    name: 'Subscriber in exists bounced list',
    description: 'Email Address exists in bounced list. Subscriber is not added.',
  },
  CAMPAIGN_MONITOR_ALREADY_SUBSCRIBED: {
    code: 'CAMPMON10',
    statusCode: 400,
    name: 'Email is already subscribed',
    description: 'New Email Address is already subscribed to the list. Subscriber not updated.',
  },
  CAMPAIGN_MONITOR_ALREADY_CONFIRMED: {
    code: 'CAMPMON11',
    statusCode: 400,
    name: 'Subscription is already confirmed',
    description: 'This subscription has already been confirmed.',
  },
  CAMPAIGN_MONITOR_UNKNOWN_WEBHOOK_TYPE: {
    code: 'CAMPMON12',
    statusCode: 400,
    name: 'Unknown webhook type',
    description: 'This type of webhook could not be handled.',
  },
  REMINDER_ALARM_DATE_IN_PAST: {
    code: 'REM1',
    statusCode: 400,
    name: 'Alarm date is in the past',
    description: 'Cannot create a reminder that is set to a time in the past.',
  },
  LIST_EMAIL_ADDRESS_INVALID: {
    code: 'EMAIL1',
    statusCode: 400,
    name: 'Email address invalid',
    description:
      'This email address is not a collection email address. Please go to your Email to Collection settings to find the right email address.',
  },
  LIST_EMAIL_HASH_INVALID: {
    code: 'EMAIL2',
    statusCode: 400,
    name: 'Email address hash does not match',
    description: 'The address hash does not match the collection hash.',
  },
  LIST_EMAIL_NO_FIELDS_MATCHED: {
    code: 'EMAIL3',
    statusCode: 400,
    name: 'Email data not matched to fields',
    description:
      'Email data has not been matched to Tavrin fields for this collection. Please go to your Email to Collection settings to match fields to email content.',
  },
  LIST_EMAIL_USER_NOT_FOUND: {
    code: 'EMAIL4',
    statusCode: 400,
    name: "User doesn't exist",
    description: 'This user does not exist.',
  },
  LIST_EMAIL_USER_NO_ACCESS: {
    code: 'EMAIL5',
    statusCode: 403,
    name: "User doesn't have access",
    description: 'This user does not have access to this collection.',
  },
  LIST_EMAIL_NOT_FOUND: {
    code: 'EMAIL6',
    statusCode: 404,
    name: 'Collection not found',
    description: "This collection or it's workspace doesn't exist or has been deleted.",
  },
  LIST_EMAIL_ATTACHMENT_CREATION_FAILED: {
    code: 'EMAIL7',
    statusCode: 500,
    name: 'Failed to create attachments',
    description: 'Something went wrong when creating attachment files.',
  },
  LIST_EMAIL_QUOTA_EXCEEDED: {
    code: 'EMAIL8',
    statusCode: 400,
    name: 'You quota has been exceeded',
    description: 'You have exceeded the maximum number of emails that can be sent per hour to this collection.',
  },
  TWO_FA_SECRET_EXPIRED: {
    code: '2FA1',
    statusCode: 400,
    name: 'Your 2FA secret expired',
    description: 'Your two factor secret expired.',
  },
  TWO_FA_INVALID_TOKEN: {
    code: '2FA2',
    statusCode: 400,
    name: 'Invalid 2FA token',
    description: 'Your code could not be verified.',
    nameTranslateId: 'ERRORS.TWO_FA_INVALID_TOKEN.NAME',
    descriptionTranslateId: 'ERRORS.TWO_FA_INVALID_TOKEN.DESCRIPTION',
  },
  TWO_FA_NO_TOKEN: {
    code: '2FA3',
    statusCode: 401,
    name: 'No 2FA token provided',
    description: 'Two Factor Authentication is enabled but no security code was provided.',
  },
  OAUTH_REQUEST_EXPIRED: {
    code: 'OAUTH1',
    statusCode: 400,
    name: 'Authorization Request Expired',
    description: 'Your authorization request expired.',
    nameTranslateId: 'ERRORS.OAUTH_REQUEST_EXPIRED.NAME',
    descriptionTranslateId: 'ERRORS.OAUTH_REQUEST_EXPIRED.DESCRIPTION',
  },
  OAUTH_MISSING_EMAIL: {
    code: 'OAUTH2',
    statusCode: 400,
    name: 'Profile requires email',
    description:
      'This OAuth account does not have a valid email address associated with it. Please add one to it or use a different login option.',
    nameTranslateId: 'ERRORS.OAUTH_MISSING_EMAIL.NAME',
    descriptionTranslateId: 'ERRORS.OAUTH_MISSING_EMAIL.DESCRIPTION',
  },
  MS_TEAMS_INVALID_JWT: {
    code: 'TEAMS1',
    statusCode: 401,
    name: 'Invalid jwt received for MSTeams connector action callback.',
    description: 'Could not verify the authenticity of the connector action callback message.',
  },
  MS_TEAMS_UNKNOWN_USER: {
    code: 'TEAMS2',
    statusCode: 401,
    name: 'Could not find user for the provided MSTeams providerId.',
    description: 'You are not logged in to Tavrin. Please connect to Tavrin using the **/login** command.',
  },
} satisfies Record<string, ErrorCodeRecord>;

/**
 * Follows the table by itself, so an added entry extends the union and a removed one makes its
 * remaining uses fail to compile. This works only because `table` has no type annotation; with
 * `Record<string, ErrorCodeRecord>` every string would be accepted. `TavrinErrorCodes` is the same
 * object and not a copy, and it is readonly only for the compiler, so a change forced at runtime
 * would also affect the comparisons in the functions below. Through its wider type the translation
 * ids may be undefined, while `table` knows which entries have them.
 */
export type ErrorCodeKey = keyof typeof table;

/** All errors that the server and the data SDK return. Never modify them; create a copy instead. */
export const TavrinErrorCodes: Readonly<Record<ErrorCodeKey, ErrorCodeRecord>> = table;

/** Whether there was no response to the request. Such an error has no code, because errors with a code come from the server. */
export const isWithoutResponse = (error?: { code?: unknown; descriptionId?: string }): boolean =>
  !error?.code && error?.descriptionId === table.NOT_AVAILABLE_OFFLINE.descriptionTranslateId;

/** Whether an organization refuses the request only because of the IP address from which it comes. The same request succeeds from others. */
export const isIpAddressRefused = (error: unknown): boolean =>
  Boolean((error as { descriptionId?: string } | null | undefined)?.descriptionId?.endsWith('.IP_ADDRESS_NOT_ALLOWED'));

/** Whether the user has to look at a queued change with this error. An upload that only waits for the connection is sent by itself. */
export const hasFailed = ({ error }: { error?: { code?: unknown } | null }): boolean =>
  Boolean(error) && error?.code !== table.NOT_AVAILABLE_OFFLINE.code;
