import type { ReadOnlyObservableValue } from '../../binding/contracts';

/** The support chat and the way to the support page. */
export interface UserFeedbackService {
  init(): void;
  isChatSupported(): boolean;
  isChatVisible$: ReadOnlyObservableValue<boolean>;
  /** These reject when the chat cannot be loaded, after showing a toast. */
  showChat(): Promise<void>;
  hideChat(): Promise<void>;
  toggleChat(): Promise<void>;
  openSupportPage(): void;
}

/** Reports to the advertising networks that are set for the running edition. */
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
