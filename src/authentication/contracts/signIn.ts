import type { AllId, ShortId } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';

declare module '../../framework/injectables' {
  interface Injectables {
    // in the lazy modules "tavrin.auth.password-protected-access" and "tavrin.auth.passwordReset"
    AuthenticatePasswordProtectedAccessDialog: (parameters: { accessAllId: AllId }) => DialogHandle;
    AuthenticationControllerPasswordResetInitDialog: {
      PasswordResetDialog: (parameters: { state: unknown; email?: string }) => DialogHandle;
      /** INIT asks for the email address. */
      readonly STATES: { readonly INIT: unknown; readonly [state: string]: unknown };
    };

    // in the lazy module "tavrin.dialogs"
    /** The second step of signing in, which asks for the code. */
    Login2FADialog: (parameters: { email: string; password: string; nextState?: string | null }) => DialogHandle;
    RegisterVerificationInfoDialog: (parameters: { emailAddress: string; nextState?: string | null }) => DialogHandle;
    ChoosePasswordHelpDialog: () => DialogHandle;
    AuthenticationControllerPasswordResetFinishDialog: (parameters: { userShortId: ShortId; hash: string }) => DialogHandle;
  }
}
