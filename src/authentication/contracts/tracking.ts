import type { ReadOnlyObservableValue } from '../../binding/contracts';

/** Provides the support chat and the link to the support page. */
export interface UserFeedbackService {
  init(): void;
  isChatSupported(): boolean;
  isChatVisible$: ReadOnlyObservableValue<boolean>;
  /** The following functions show a toast and reject if the chat cannot be loaded. */
  showChat(): Promise<void>;
  hideChat(): Promise<void>;
  toggleChat(): Promise<void>;
  openSupportPage(): void;
}

/** Reports conversions to the advertising networks that are configured for the current edition. */
export interface TavrinUserTrackingService {
  readonly isErrorTrackingEnabled: boolean;
  startStatCounter(): void;
  trackRegisterConversion(): void;
  trackEmailVerificationConversion(): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    UserFeedbackService: UserFeedbackService;
    TavrinUserTrackingService: TavrinUserTrackingService;
  }
}
