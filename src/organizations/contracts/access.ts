/*
 * Declares the types for sharing lists and workspaces: who has access, in which role and with
 * which restrictions. The service interfaces come first, and the module augmentation below ties
 * them and the dialogs to the names under which they are injected. A typical path starts with a
 * dialog that yields a user or an invite, goes on with prepared users while the list or workspace
 * does not exist yet, and ends with functions that turn these into accesses. All of it is types,
 * so it adds nothing at run time.
 */
import type { ObservableValue, ReadOnlyObservableValue } from '../../binding/contracts';
import type {
  Access,
  ElementRestrictions,
  EntryRestrictions,
  List,
  ListElement,
  OrganizationGroup,
  RoleId,
  User,
  Workspace,
} from '../../shared/records';
import type { ActionParams } from '../../shell/contracts';
import type { DialogHandle, DialogMode } from '../../ui/contracts';
import type { Invite, ViewModel } from '../../workspaces/contracts';

/** Returns texts about who has access. */
export interface AccessService {
  /**
   * For callers that have only numbers. Either count may be left out, while the method below takes
   * the access records themselves.
   */
  getSummaryForAccessCounts(counts: { users?: number; groups?: number }): string;
  getSummaryForAccesses(accesses: readonly Access[]): string;
}

/** A user or a person to invite, who gets access once the new list or workspace exists. */
export type PreparedAccessUser =
  (User & { invite?: undefined }) | { id: string; invite: Invite; fullname: string; isImagePreferred: false; initials: string };

/** The result of the dialog that adds a member. */
export type AddMemberResult = { user: User; invite?: undefined } | { invite: Invite; user?: undefined };

/**
 * Each property is optional, and the type is merged into the parameters of
 * `openListAddMemberModal`, so callers can leave out the place completely.
 */
type DialogPlace = { containerKey?: string; mode?: DialogMode; toggleElement?: JQLite | Element };

/**
 * Lists and workspaces have separate methods. Those for lists also accept the workspace but do not
 * require it.
 */
export interface ShareDialogService {
  resendInvitationEmail(user: User): angular.IPromise<void>;
  /** Resolves with the user who was added or invited. */
  openListAddMemberModal(parameters: { list: List; workspace?: Workspace; initialSearch?: string } & DialogPlace): angular.IPromise<User>;
  /**
   * Resolves with null, unlike the methods that open a dialog: the caller passes the user in and
   * so already has it.
   */
  inviteOrReplaceExistingListUser(parameters: {
    list: List;
    workspace?: Workspace;
    user: User;
    containerKey?: string;
  }): angular.IPromise<null>;
  openWorkspaceAddMemberModal(parameters: { workspace: Workspace; containerKey?: string }): angular.IPromise<User>;
  inviteExistingWorkspaceUser(parameters: { workspace: Workspace; user: User; containerKey?: string }): angular.IPromise<null>;
}

/**
 * Both methods need the new owner to be chosen already, and resolve without a value.
 */
export interface TransferOwnershipService {
  transferOwnershipOfList(parameters: { user: User; list: List }): angular.IPromise<void>;
  transferOwnershipOfWorkspace(parameters: { user: User; workspace: Workspace }): angular.IPromise<void>;
}

export interface ListAccessService {
  /**
   * Accepts any string as well as null and undefined, so a caller can pass a role id that it has
   * not checked.
   */
  canSetRestrictionsForRoleId(parameters: { roleId: RoleId | string | null | undefined }): boolean;
  /** Returns true if the field can never be hidden from members. */
  isUnrestrictableElement(element: ListElement): boolean;
  /**
   * Asynchronous, unlike the other methods of this interface, so its result cannot be used
   * directly in a synchronous check.
   */
  getElementsForRestrictions(parameters: { listId: number }): angular.IPromise<ListElement[]>;
  getDefaultListRoleId(): RoleId;
}

/**
 * Both values are writable, so whoever receives them can change the restrictions and the owner of
 * the observables sees it. Null and undefined are both allowed and must be handled.
 */
type Restrictions = {
  elementRestrictions$: ObservableValue<ElementRestrictions | null | undefined>;
  entryRestrictions$: ObservableValue<EntryRestrictions | null | undefined>;
};

/**
 * Merges these names into the existing interface. This affects type checks alone: each name still
 * needs a factory that is registered under exactly the same string.
 */
declare module '../../framework/injectables' {
  interface Injectables {
    AccessService: AccessService;
    ShareDialogService: ShareDialogService;
    TransferOwnershipService: TransferOwnershipService;
    ListAccessService: ListAccessService;
    /** Grants access or sends invitations with the functions of the resource. Resolves with all users, including invited ones. */
    createPreparedAccesses: (
      users: readonly PreparedAccessUser[],
      target: {
        /**
         * Serves the entries that have an `invite`. Their `id` does not belong to a user yet; the
         * user comes from the promise.
         */
        invite(invite: Invite): PromiseLike<User>;
        /**
         * Serves entries that are users already. It returns the parameters of an action directly,
         * not a promise, and receives the uuid of the new access from its caller.
         */
        createAccess(access: { uuid: string; userUUID: string }): ActionParams;
      },
    ) => angular.IPromise<User[]>;
    /**
     * Takes the list instead of the two functions above, so callers need not know how a list
     * invites users or creates accesses. The next entry does the same for a workspace.
     */
    CreatePreparedAccessesForList: (parameters: { list: List; users: readonly PreparedAccessUser[] }) => angular.IPromise<User[]>;
    CreatePreparedAccessesForWorkspace: (parameters: {
      workspace: Workspace;
      users: readonly PreparedAccessUser[];
    }) => angular.IPromise<User[]>;

    // in the lazy module "tavrin.dialogs"
    AddMemberDialog: (parameters: {
      listId?: number;
      workspaceId?: number;
      initialSearch?: string;
      /**
       * Needs no more than ids, as numbers or strings, so both users and prepared people with a
       * string `id` can be passed.
       */
      disabledUsers?: readonly { id: number | string }[];
      title?: string;
      showInviteMember?: boolean;
    }) => DialogHandle<AddMemberResult>;
    /**
     * A partial invite is enough as input, and the parameter may be missing altogether, but the
     * dialog's result is a complete `Invite`.
     */
    InviteMemberDialog: (parameters?: { user?: Partial<Invite> }) => DialogHandle<Invite>;
    /** Asks first, and rejects if the user cancels. */
    removeMember: (access: Access, name: string) => PromiseLike<unknown>;
    /**
     * The type does not tie user to group or list to workspace, so the compiler accepts a call
     * without any of them. The result can be null; check it before using the handle.
     */
    RoleAccessDialog: (parameters: {
      access: Access;
      user?: User;
      group?: OrganizationGroup;
      list?: List;
      workspace?: Workspace;
    }) => DialogHandle | null;
    PublishListDialog: (parameters: { list: List }) => DialogHandle;
    PublishListPreviewDialog: (parameters: { list: List; publicViews: ViewModel[] }) => DialogHandle;
    /** Selects the permissions of everybody in a published list. */
    SelectPublicRoleDialog: (parameters: { list: Pick<List, 'publicAccess'> }) => DialogHandle<{ id: RoleId }>;
    /**
     * Takes an observable, so the dialog can follow changes to the views while it is open.
     * `PublishListPreviewDialog` gets a fixed array.
     */
    ListViewsPublicVisibilityDialog: (parameters: { privateViews$: ReadOnlyObservableValue<ViewModel[]> }) => DialogHandle;
    WorkspaceAccessDialog: (parameters: { workspace: Workspace }) => DialogHandle;
    /**
     * The workspace may be null as well as absent, which lets callers pass on the result of a
     * lookup that found nothing.
     */
    ListAccessDialog: (parameters: { list: List; workspace?: Workspace | null }) => DialogHandle;
    /**
     * Can return null or undefined instead of a handle, so test for both, for example with `?.`.
     */
    ListAccessDetailsDialog: (parameters: {
      access: Access;
      list: List;
      user?: User;
      group?: OrganizationGroup;
    }) => DialogHandle | null | undefined;
    /**
     * Takes no `access`, unlike `ListAccessDetailsDialog`. A role and restrictions can be given
     * instead, as plain values and not as observables.
     */
    CreateListAccessDialog: (parameters: {
      list: List;
      user?: User;
      group?: OrganizationGroup;
      roleId?: RoleId;
      elementRestrictions?: ElementRestrictions | null;
      entryRestrictions?: EntryRestrictions | null;
    }) => DialogHandle | null | undefined;
    CreatePasswordProtectedAccessDialog: (parameters: { list: List }) => DialogHandle;
    /**
     * The list is read-only here, while the two restrictions are writable observables through
     * which changes get back to the caller.
     */
    ListAccessRestrictionsDialog: (parameters: { list$: ReadOnlyObservableValue<List> } & Restrictions) => DialogHandle;
    /**
     * The index signature admits further properties of unknown type, so the compiler does not
     * report a misspelt name here.
     */
    TransferOwnershipDialog: (parameters: { list?: List; workspace?: Workspace; [more: string]: unknown }) => DialogHandle;
    /** These return null if the user owns no such list. */
    OwnershipTransferBeforeUninstallingAppDialog: () => DialogHandle | null;
    OwnershipTransferBeforeAccountDeletionDialog: () => DialogHandle | null;
  }
}
