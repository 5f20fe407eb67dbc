/** The payload of every action. Where an action validates it, the type is derived from that validation; the others are written out. */
import type { changeableKeysOfLists } from '../../shared/changes';
import type {
  Activity,
  Checklist,
  CurrentUser,
  List,
  ListElement,
  ListEntry,
  ListFilter,
  NewEntry,
  PredefinedCategory,
  RoleId,
  Stamp,
  User,
  UserSettings,
  UserTag,
  Uuid,
} from '../../shared/records';
import type { ActionName } from '../../shared/sdkConstants';
import type accesses from '../actions/table/accesses';
import type bulkEntries from '../actions/table/bulkEntries';
import type comments from '../actions/table/comments';
import type currentUser from '../actions/table/currentUser';
import type elements from '../actions/table/elements';
import type entryCreation from '../actions/table/entryCreation';
import type entryFiles from '../actions/table/entryFiles';
import type entryPath from '../actions/table/entryPath';
import type entryRemovalAndOrder from '../actions/table/entryRemovalAndOrder';
import type entryValues from '../actions/table/entryValues';
import type lists from '../actions/table/lists';
import type organizations from '../actions/table/organizations';
import type remindersAndRules from '../actions/table/remindersAndRules';
import type tagsAndNotifications from '../actions/table/tagsAndNotifications';
import type uploads from '../actions/table/uploads';
import type views from '../actions/table/views';
import type workspaces from '../actions/table/workspaces';

/** A new file in `actions/table` is added here. */
type Table = ReturnType<typeof accesses> &
  ReturnType<typeof bulkEntries> &
  ReturnType<typeof comments> &
  ReturnType<typeof currentUser> &
  ReturnType<typeof elements> &
  ReturnType<typeof entryCreation> &
  ReturnType<typeof entryFiles> &
  ReturnType<typeof entryPath> &
  ReturnType<typeof entryRemovalAndOrder> &
  ReturnType<typeof entryValues> &
  ReturnType<typeof lists> &
  ReturnType<typeof organizations> &
  ReturnType<typeof remindersAndRules> &
  ReturnType<typeof tagsAndNotifications> &
  ReturnType<typeof uploads> &
  ReturnType<typeof views> &
  ReturnType<typeof workspaces>;

type Validated<Name> = Name extends keyof Table ? (Table[Name] extends { validatedPayload?: infer Payload } ? Payload : unknown) : unknown;

type Place = 'LIST' | 'WORKSPACE';
type Upload = { file: File; uuid?: Uuid };
/** The keys that `entryValueKey` makes. */
type Values = { [key: `${string}_${string}`]: unknown };
/** The server completes a new label. */
type ElementPayload = Partial<Omit<ListElement, 'elementData'>> & {
  elementData?:
    | (Omit<NonNullable<ListElement['elementData']>, 'predefinedCategories'> & { predefinedCategories?: Partial<PredefinedCategory>[] })
    | null;
};

/** The payloads of the actions that do not validate them. */
export interface UncheckedPayloads
  extends Record<`UPDATE_${Place}_COMMENT`, Partial<Pick<Activity, 'message' | 'enrichments' | 'updated_at'>>>,
    Record<`ADD_${Place}_COMMENT_REACTION`, { uuid: Uuid; emoji: string }>,
    Record<`DEPRECATE_${Place}_COMMENT_REACTION` | 'DELETE_LIST_ACCESS', { uuid: Uuid }>,
    // the name is for the error message, because the store may not contain removed fields
    Record<`${'RESTORE' | 'DELETE'}_LIST_ELEMENT`, Partial<Pick<ListElement, 'name'>>>,
    Record<`UPLOAD_${'PROFILE_IMAGE' | 'USER_FILE' | 'LIST_FILE'}`, Upload> {
  CREATE_LIST_ENTRY: Partial<Omit<ListEntry, 'sortOrder'>> & Pick<NewEntry, 'sortOrder'> & Values;
  UPDATE_LIST_ENTRY: Partial<ListEntry> & Values;
  UPDATE_CHECKLISTS_OF_LIST_ENTRY: readonly Checklist[];
  DEPRECATE_RECURRENCE_RULE: { deprecateEntries?: boolean };
  CONVERT_CHECKLIST_OF_LIST_ENTRY_TO_SUBENTRIES: { checklistUuid: Uuid; listElementUuid: Uuid };

  CREATE_LIST_ELEMENT: ElementPayload;
  COPY_LIST_ELEMENT: { newElementParams?: { uuid?: Uuid; name?: string }; copyEntryValues?: boolean; uuidOfElementToCopy?: Uuid };
  UPDATE_LIST_ELEMENT: ElementPayload;
  SET_LIST_ELEMENT_AS_PRIMARY: { uuid: Uuid };
  UPDATE_MINDMAP: { mindmapData: unknown };

  UPDATE_LIST: Partial<Pick<List, (typeof changeableKeysOfLists)[number]>>;
  PUBLISH_LIST: { roleId?: RoleId };
  CREATE_LIST_FILTER: Partial<ListFilter>;
  UPDATE_LIST_FILTER: Partial<ListFilter>;

  ACCEPT_TERMS: Date | Stamp;
  UPDATE_CURRENT_USER: Partial<CurrentUser>;
  UPDATE_ORGANIZATION_USER: Partial<Pick<User, 'fullname' | 'username' | 'initials'>> & { organizationId: number };
  UPDATE_USER_SETTINGS: Partial<UserSettings>;
  UPDATE_USER_TAGS: readonly Partial<UserTag>[];
  DEPRECATE_EMAIL: { emailId: number };
}

/** `void` for an action that takes none. */
export type ActionPayload<Name extends ActionName> = Name extends keyof UncheckedPayloads
  ? UncheckedPayloads[Name]
  : unknown extends Validated<Name>
    ? void
    : Validated<Name>;
