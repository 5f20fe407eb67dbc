/**
 * What the shell of the phone app puts on the window as `tavrinPhone`: one part for each ability of the device. Any of them may
 * be missing. The shell also tells the document "deviceready", "pause" and "resume".
 */
export interface PhoneShell {
  /** Records sound into a file that the phone may throw away later. */
  recorder?: {
    /** Makes the file, or takes the one that is there. */
    openTemporaryFile(name: string): Promise<TemporaryFile>;
    /** Records into the file of that name on iOS, elsewhere of that address. `onEnd` is called once, with an error if it failed. */
    make(file: string, onEnd: (error?: unknown) => void): { start(): void; stop(): void };
  };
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

export interface TemporaryFile {
  name: string;
  url: string;
  remove(): Promise<unknown>;
}

export const getPhoneShell = (): PhoneShell => (window as { tavrinPhone?: PhoneShell }).tavrinPhone ?? {};
