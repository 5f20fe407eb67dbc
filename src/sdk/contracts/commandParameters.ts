/** The parameter of every command that takes one. */
import type { Activity, ResourceTagChange, Uuid } from '../../shared/records';
import type { NewAction, SyncOptions } from '../types';

interface ByUuid {
  uuid: Uuid;
}
interface ByList {
  listId: number;
}
interface ByWorkspace {
  workspaceId: number;
}
/** The hash comes from a mail, and proves that the caller has read it. */
interface ByHash {
  hash: string;
}
/** An update clears with null. */
interface OAuthClientValues<Url = string> {
  name?: string;
  redirectUri?: string;
  isPublic?: boolean;
  url?: Url;
  privacyPolicyUrl?: Url;
  termsOfServiceUrl?: Url;
}
/** Pages say when they no longer need it. */
type Following = Partial<ByList> & { isOver?: boolean };

export interface CommandParameters {
  login: { emailOrUsername: string; password: string; token?: string | null };
  loginViaToken: { token: string };
  authenticatePasswordProtectedAccess: { accessAllId: string | number; password: string };
  checkAccess: { accessAllId: string | number };
  /** What the form holds. The server checks it. */
  register: object;
  internalLogout: { keepsChanges?: boolean };
  logout: object | undefined;
  logoutOtherDevices: object | undefined;
  resendInvitationEmail: { userId: number };
  changeTimezone: string;
  verifyEmail: ByHash & { emailAllId: string | number; timestamp: string | number };
  setEmailToPrimary: { emailId: number; password: string };
  completePasswordReset: object;
  confirmOrganizationInvite: object;
  getOrganizationAcquisition: ByHash & { organizationId: number | string };
  confirmOrganizationAcquisition: ByHash & { organizationId: number | string };
  getOAuthAuthorizationRequestData: { requestKey: string };
  authorizeOAuthRequest: { requestKey: string };
  disconnectOAuthClientAccess: { clientId: number };
  deleteOAuthClient: { clientId: number };
  registerOAuthClient: OAuthClientValues & { name: string; redirectUri: string; isPublic: boolean };
  updateOAuthClient: OAuthClientValues<string | null> & { clientId: number };
  resetOAuthClientSecret: { clientId: number };
  /** The notifications come by the socket as well. */
  handlePushNotificationData: { activities: Activity[]; notifications?: object[] };
  getLinkMetadata: { url: string };
  getNotifications: Record<string, unknown>;
  finish2FASetup: { token: string; password: string };
  setLastUsedWorkspaceView: ByWorkspace & { viewUuid: Uuid };
  getExternalOembedSnippet: { url: string };
  createThirdPartyWebhook: ByList & { provider: string; locale?: string; triggerType: number; url: string };
  deleteThirdPartyWebhook: number;
  getThirdPartyWebhook: number;
  getWebhooksForList: number;
  clearQueue: { keptFor?: number } | undefined;
  takeLeftChanges: { userId: number | null; actions: NewAction[] };
  requestSocketRoom: string;
  releaseSocketRoom: string;
  isSocketRoomActive: string;
  setLanguage: string;
  /** The short id of a published list. */
  openLink: string;
  retryAction: ByUuid;
  dropAction: ByUuid;
  revertAction: ByUuid;
  getActionErrorDetails: ByUuid;
  ensureSynchronizations: {
    listIds: number[];
    workspaceIds: number[];
    syncOptionsByListId?: Record<number, SyncOptions>;
    syncOptionsByWorkspaceId?: Record<number, SyncOptions>;
  };
  createListSynchronization: SyncOptions & ByList;
  deleteListSynchronization: ByList;
  deactivateListSynchronization: ByList;
  triggerListSynchronization: ByList;
  createWorkspaceSynchronization: SyncOptions & ByWorkspace;
  deleteWorkspaceSynchronization: ByWorkspace;
  triggerWorkspaceSynchronization: ByWorkspace;
  followTree: Following;
  showList: Following;
  getListSynchronization: ByList;
  isListAvailableOffline: ByList;
  getWorkspaceSynchronization: ByWorkspace;
  isWorkspaceAvailableOffline: ByWorkspace;
  updateRecentlyChangedResourcesOfList: ByList & { fromDate: string };
  getOrganizationUsers: { organizationId: number };
  createOrganizationUser: { organizationId: number; name: string; email: string };
  deleteOrganizationUser: { organizationId: number; userId: number };
  getDefaultBackground: { dark?: boolean };
  getBackground: { backgroundId: number; hasChanged?: boolean };
  addResourceTags: readonly ResourceTagChange[];
  removeResourceTags: readonly ResourceTagChange[];
  registerDevice: object;
  commitTransaction: { transactionId: string; waitForServerResponse?: boolean };
  rollbackTransaction: { transactionId: string };
  getCaptchaChallenge: { inWords?: boolean };
  validateCaptchaSolution: { key: string; solution: string };
  getReleaseNotes: { deviceType: string };
  abort: { abortKey: string };
}
