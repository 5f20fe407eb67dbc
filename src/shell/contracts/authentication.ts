import type { ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { ConnectorTokens, CurrentUser, User, UserSettings } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { DispatchOptions } from './sdkClient';

/** Manages the current user and their settings. */
export interface AuthenticationService {
  /** Null for visitors, and until the user has loaded for the first time. */
  currentUser: CurrentUser | null;
  readonly currentUser$: ReadOnlyObservableValue<CurrentUser | null>;
  /** Called after every change of the current user or of a visitor's settings. */
  onChange(callback: () => void): Unsubscribe;
  requestCurrentUser(): angular.IPromise<CurrentUser | null>;
  /** Sets the given user, or reloads the current user from the data SDK. */
  updateCurrentUser(change?: { user: CurrentUser | null }): angular.IPromise<CurrentUser | null>;
  getCurrentUserId(): number | undefined;
  getFullname(user?: User | null): string;
  getInitials(user?: User | null): string;

  isGuest(): boolean;
  /**
   * Whether an access token exists. The user may still be loading. The token for a password-protected list belongs to no user, so
   * features for users must check `isRegistered` instead.
   */
  readonly isAuthenticated$: ReadOnlyObservableValue<boolean>;
  isAuthenticated(): boolean;
  /** Resolves with the result as soon as the stored token was read. */
  checkAuthenticated(): angular.IPromise<boolean>;
  readonly isRegistered$: ReadOnlyObservableValue<boolean>;
  isRegistered(): boolean;
  isCurrentAppInstalled(): boolean;
  /** Resolves or rejects once, after the first synchronization of a signed-in user. Stays pending for visitors. */
  readonly whenInitialUserResourceSyncDone: angular.IPromise<unknown>;
  /** Resolves when the template is copied that the user has chosen before signing in. Undefined if there was none. */
  whenChosenTemplateIsCopied?: angular.IPromise<void>;

  login(emailOrUsername: string, password: string, token?: string | null, nextState?: string | null): angular.IPromise<unknown>;
  loginWithToken(token: string): angular.IPromise<CurrentUser>;
  /** Returns the user that a token belongs to, without signing them in. Null if the server rejects the token. */
  getOwnerOfToken(token: string): angular.IPromise<CurrentUser | null>;
  register(record: object): angular.IPromise<Pick<CurrentUser, 'emails'>>;
  logout(options?: { iframesource?: string | null }): angular.IPromise<null>;
  logoutOtherDevices(options?: { iframesource?: string | null }): angular.IPromise<unknown>;
  /** Returns the name if such a state exists, or else null. */
  sanitizeNextState(name: unknown): string | null;
  onAfterLogin(options: { nextState?: string | null }): angular.IPromise<unknown> | undefined;
  /** Makes the next sign-in in this tab return to the current page. */
  returnAfterLogin(): void;
  /** Whether the session has ended elsewhere, for example on another device. If so, the user is told and must sign in again. */
  hasSessionEnded(): PromiseLike<boolean>;
  /** Marks the next change of the current user as caused by this page. */
  startActiveUserAuth(): void;
  verifyEmail(link: {
    emailAllId: string | number;
    timestamp: string | number;
    hash: string;
    didRegister?: unknown;
  }): angular.IPromise<CurrentUser>;
  changePassword(record: { oldPassword: string; newPassword: string; newPasswordConfirmation: string }): angular.IPromise<unknown>;
  /** The tokens of connected services. Null removes a token. */
  changeConnectors(tokens: ConnectorTokens): angular.IPromise<ConnectorTokens>;

  /** The user's settings, merged over the edition's defaults. A visitor's settings last as long as the browser tab. */
  readonly userSettings$: ReadOnlyObservableValue<UserSettings>;
  getUserSettings(): UserSettings;
  updateUserSettings(settings: Partial<UserSettings>, options?: DispatchOptions): angular.IPromise<unknown>;
  setTimezone(name?: string): angular.IPromise<CurrentUser | null>;
  getTimezone(): string;

  profileDialog: DialogHandle | null | undefined;
  openProfileDialog(params?: { initialTab?: { id: string }; ignoreInitialTabIfThereIsNotEnoughSpace?: boolean }): null;
}

/** Signs in with an account of another provider. */
export interface ThirdPartyProvider {
  name: string;
  displayName: string;
  icon: string;
  sortOrder: number;
}

export interface ThirdPartyAuthenticationService {
  readonly providers: Readonly<Record<'GOOGLE' | 'APPLE' | 'MICROSOFT' | 'FACEBOOK' | 'TRELLO', ThirdPartyProvider>>;
  /** Opens the provider's page, or passes the request to the phone or desktop shell. */
  authenticate(options: { provider: ThirdPartyProvider; isLogin: boolean; nextState?: string | null }): unknown;
}

/** The tabs of the profile dialog. */
export type TavrinProfileTabs = Readonly<Record<'profile' | 'integrations' | 'appSettings', { id: string }>>;

declare module '../../framework/injectables' {
  interface Injectables {
    AuthenticationService: AuthenticationService;
    ThirdPartyAuthenticationService: ThirdPartyAuthenticationService;
    TavrinProfileTabs: TavrinProfileTabs;
  }
}
