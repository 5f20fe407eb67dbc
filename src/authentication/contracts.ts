/** The door of accounts, sign-in and onboarding: what other areas may use. */
import type { ReadOnlyObservableValue } from '../binding/contracts';
import type { AllId, List, ShortId } from '../shared/records';
import type { DialogHandle } from '../ui/contracts';

/** The support chat and the way to the support page. */
export interface UserFeedbackService {
  init(): void;
  isChatSupported(): boolean;
  isChatVisible$: ReadOnlyObservableValue<boolean>;
  toggleChat(): void;
  openSupportPage(): void;
}

/** Reports to the advertising networks that are set for the running edition. */
export interface TavrinUserTrackingService {
  startStatCounter(): void;
  trackRegisterConversion(): void;
  trackEmailVerificationConversion(): void;
}

type OpenDialog<Parameters = void> = (parameters: Parameters) => DialogHandle;

declare module '../framework/injectables' {
  interface Injectables {
    UserFeedbackService: UserFeedbackService;
    TavrinUserTrackingService: TavrinUserTrackingService;

    // of the lazy modules "tavrin.auth.password-protected-access" and "tavrin.auth.passwordReset"
    AuthenticatePasswordProtectedAccessDialog: OpenDialog<{ accessAllId: AllId }>;
    AuthenticationControllerPasswordResetInitDialog: {
      PasswordResetDialog: OpenDialog<{ state: unknown }>;
      /** INIT: asking for the address. */
      readonly STATES: { readonly INIT: unknown; readonly [state: string]: unknown };
    };

    // of the lazy module "tavrin.dialogs"
    /** The second step of signing in: asks for the code and signs in with it. */
    Login2FADialog: OpenDialog<{ email: string; password: string; nextState?: string | null }>;
    RegisterVerificationInfoDialog: OpenDialog<{ emailAddress: string; nextState?: string | null }>;
    ChoosePasswordHelpDialog: OpenDialog;
    UserInstalledAppsDialog: OpenDialog;
    /** What a developer's client signs in with; the secret is shown only here. */
    OAuthClientCredentialsDialog: OpenDialog<{ clientId: string; clientSecret: string }>;
    AuthenticationControllerPasswordResetFinishDialog: OpenDialog<{ userShortId: ShortId; hash: string }>;
    OAuthClientsDialog: OpenDialog;
    /** The request, or the error that answers it. */
    OAuthAuthorizationDialog: OpenDialog<Record<string, any>>;
    /** Archived lists, workspaces and entries. */
    UserArchiveDialog: OpenDialog;
    UserProfileDialog: (parameters?: { initialTab?: any; ignoreInitialTabIfThereIsNotEnoughSpace?: boolean }) => DialogHandle;
    GuestProfileDialog: OpenDialog;

    // of the lazy modules "tavrin.fendra.dialogs" and "tavrin.fendra.onboarding"
    FendraWelcomeDialog: OpenDialog;
    FendraHelpDialog: OpenDialog;
    FendraMatchListDialog: OpenDialog<{ list: List }>;
    FendraGeneralAppSettingsDialog: OpenDialog;
    FendraAppSettingsOfflineDialog: OpenDialog;
    FendraPreAppSetupService: { startPreAppSetup(): angular.IPromise<List | undefined> };
    FendraOnboardingFlow: (parameters: { list: List }) => unknown;
  }
}
