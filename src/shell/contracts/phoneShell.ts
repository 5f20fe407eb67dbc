import type { Activity } from '../../shared/records';
import type { SharedContent } from './apps';

/** An intent that starts an Android app, or is sent to the running app. */
export interface AndroidIntent {
  extras?: Record<string, unknown>;
}

/**
 * The API of the phone shell at `window.tavrinPhone`, with one member for each feature of the device. Any member may be missing. The
 * shell also dispatches "deviceready", "pause" and "resume" on the document.
 */
export interface PhoneShell {
  /** True after the "deviceready" event, for code that loads later. */
  isReady?: boolean;
  /** Set by the page. The shell calls it with URLs of the app's own scheme. */
  handleOpenUrl?: (url: string) => void;
  /** `platform` is "iOS" or "Android", and `version` is that of the operating system. */
  device?: { platform: string; version?: string };
  appVersion?: { get(): Promise<string> };
  splashScreen?: { hide(): void };
  browserTab?: { isAvailable(): Promise<boolean>; open?(url: string): void; close(): void };
  systemBrowser?: { open?(url: string): void };
  /** Links to the app's web domains. */
  universalLinks?: { subscribe(listener: (link: PhoneLink) => void): void };
  cookies?: { set?(cookie: PhoneCookie): Promise<unknown>; clearAll?(): Promise<unknown> };
  /** Also sends "keyboardWillShow" and "keyboardDidHide" to the window. */
  keyboard?: { hideAccessoryBar?(): void; setAppearance?(appearance: 'light' | 'dark'): void };
  statusBar?: {
    getHeight?(): Promise<number>;
    overlayWebView(): void;
    show(): void;
    setStyle(style: 'default' | 'lightContent'): void;
    setBackgroundColor(color: string): void;
  };
  webView?: { setBackgroundColor(color: string): void };
  haptics?: { selection(): Promise<unknown> };
  share?: { open(options: { subject?: string; url?: string; files?: readonly string[] }): Promise<unknown> };
  audio?: { preload(id: string, path: string): Promise<unknown>; play(id: string): Promise<unknown>; unload(id: string): Promise<unknown> };
  contacts?: { pick?(): Promise<unknown>; find(query: ContactQuery): Promise<unknown[]> };
  wakeLock?: { acquire(): Promise<unknown>; release(): Promise<unknown> };
  push?: { hasPermission(): Promise<{ isEnabled?: unknown }>; init?(settings: object): PushChannel };
  /** Replaces the web bundle. The shell verifies each bundle before it can be installed. */
  updates?: {
    fetch(): Promise<unknown>;
    install(): Promise<unknown>;
    getVersionInfo(): Promise<unknown>;
    /** Rejects if there is no update. */
    checkDownloaded(): Promise<unknown>;
    on(event: 'readyToInstall' | 'loadFailed' | 'installFailed', listener: () => void): void;
  };
  /** The quick actions of the home screen on Android. Tapping one sends an intent. */
  shortcuts?: {
    isSupported(): Promise<boolean>;
    set(shortcuts: { id: string; shortLabel: string; icon: string; intent: { extras: Record<string, string> } }[]): Promise<unknown>;
  };
  /** The quick actions of the home screen on iOS. */
  quickActions?: {
    isSupported(): Promise<boolean>;
    set(actions: { type: string; title: string; iconType: string }[]): Promise<unknown>;
    onChosen(listener: (payload: { type: string }) => void): void;
  };
  files?: PhoneFileSystem;
  fileOpener?: { open(uri: string, mimetype: string): Promise<unknown> };
  /** Resolves with the URI of the photo or video. */
  camera?: { getPicture?(options: CameraOptions): Promise<string> };
  mediaCapture?: { captureVideo?(options: { limit: number }): Promise<{ url: string; name: string; type: string; size: number }[]> };
  fileChooser?: { choose(accept?: string): Promise<{ uri: string; name: string; mediaType: string } | null | undefined> };
  /** Resolves when the print dialog is closed. */
  printer?: { print?(content: string, options: { name: string }): Promise<unknown> };
  /** Records audio to a temporary file. */
  recorder?: {
    /** Creates the file, or opens the existing one. */
    openTemporaryFile(name: string): Promise<TemporaryFile>;
    /**
     * Records to a file: `file` is its name on iOS, and its URL on other systems. Calls `onEnd` once, with an error if recording
     * failed.
     */
    make(file: string, onEnd: (error?: unknown) => void): { start(): void; stop(): void };
  };
  ratings?: {
    isInAppRatingSupported(): boolean | Promise<boolean>;
    rateInApp(): Promise<unknown>;
    openStorePage(): Promise<unknown>;
  };
  /** The Android intent that has started the app, and later ones. */
  intents?: {
    getIntent(): Promise<AndroidIntent | undefined>;
    onNewIntent(listener: (intent: AndroidIntent | undefined) => void): void;
  };
  /** Content that other apps have shared. */
  sharedContent?: {
    init(): void;
    addHandler(handler: (content: SharedContent) => void): void;
  };
}

export interface PhoneLink {
  path?: string;
  params?: Record<string, string>;
  hash?: string;
}

interface PhoneCookie {
  url: string;
  name: string;
  value: string;
  domain: string;
  secure: boolean;
  sameSite: 'None';
}

export interface ContactQuery {
  searchFields?: readonly string[];
  multiple?: boolean;
  filter?: string;
  desiredFields?: readonly string[];
  hasPhoneNumber?: boolean;
}

export interface CameraOptions {
  source: 'camera' | 'photoLibrary';
  mediaType: 'pictures' | 'all';
  encoding: 'jpeg';
  quality: number;
  correctOrientation: boolean;
  allowEdit: boolean;
  saveToPhotoAlbum: boolean;
}

export interface PushMessage {
  additionalData?: { foreground?: boolean; tavrinNotification?: object; tavrinActivity?: Activity };
}

export interface PushChannel {
  onRegistration(listener: (registration: { registrationId: string }) => void): void;
  onPush(listener: (message: PushMessage) => void): void;
  getDelivered?(): Promise<PushMessage[]>;
  clearAll(): Promise<unknown>;
  setIconNumber(count: number): Promise<unknown>;
}

export interface PhoneFileEntry {
  url: string;
  name: string;
  type: string;
  size: number;
  lastModified: number;
  isFile: boolean;
}

/** Files and folders are identified by their URIs. */
interface PhoneFileSystem {
  cacheDirectory: string;
  externalCacheDirectory?: string | null;
  documentsDirectory?: string | null;
  externalDataDirectory?: string | null;
  /** Resolves with null if there is no file at the URI. */
  stat(uri: string): Promise<PhoneFileEntry | null>;
  read(uri: string): Promise<Blob>;
  /** Does nothing if the folder exists. */
  makeFolder(uri: string): Promise<unknown>;
  /** Replaces an existing file. */
  write(uri: string, content: Blob): Promise<PhoneFileEntry>;
}

export interface TemporaryFile {
  name: string;
  url: string;
  remove(): Promise<unknown>;
}

export const getPhoneShell = (): PhoneShell => (window as { tavrinPhone?: PhoneShell }).tavrinPhone ?? {};

/** Calls back when the shell's plugins are ready, or immediately if they already are. */
export function onDeviceReady(callback: () => void) {
  if (getPhoneShell().isReady) callback();
  else document.addEventListener('deviceready', callback, { once: true });
}

export const isLocalFileUri = (text: string) => /^(?:file|content|cdvfile):\/\//.test(text);
