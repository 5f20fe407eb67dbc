/**
 * What the shell of the phone app puts on the window as `tavrinPhone`: one part for each ability of the device. Any of them may
 * be missing. The shell also tells the document "deviceready", "pause" and "resume".
 */
export interface PhoneShell {
  ratings?: {
    isInAppRatingSupported(): boolean | Promise<boolean>;
    rateInApp(): Promise<unknown>;
    openStorePage(): Promise<unknown>;
  };
  /** What started the app on Android, and what is asked of it later. */
  intents?: {
    getIntent(): Promise<unknown>;
    onNewIntent(listener: (intent: unknown) => void): void;
  };
  /** Content that other apps hand over. */
  sharedContent?: {
    init(): void;
    addHandler(handler: (content: any) => void): void;
  };
}

export const getPhoneShell = (): PhoneShell => (window as { tavrinPhone?: PhoneShell }).tavrinPhone ?? {};
