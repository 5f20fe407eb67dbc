export interface MenuEntry {
  /** Already translated. */
  label?: string;
  accelerator?: string;
  click?: () => void;
  role?: string;
  type?: 'separator';
  submenu?: MenuEntry[];
}

/** The API that the desktop shell exposes as `window.tavrinElectron`. Any member may be missing. */
export interface DesktopBridge {
  version?: string;
  is?: { macos?: boolean; windows?: boolean; development?: boolean; windowsStore?: boolean };
  openUrl?(url: string): unknown;
  openPopup?(url: string, options: { frameless: boolean }): unknown;
  /** Resolves with the URL of a local server that displays `data` after the sign-in. */
  startOAuthServer?(parameters: { data: string }): Promise<string>;
  closeOtherWindows?(): void;
  clearStorageData?(options?: object): unknown;
  getCurrentWindow?(): { isFullScreen(): boolean; on(event: 'enter-full-screen' | 'leave-full-screen', handler: () => void): void };
  getApplicationNameForProtocol?(protocol: string): string;
  download?(url: string): Promise<unknown>;
  openWindow?(path: string): void;
  menu?: { setMenu?(template: MenuEntry[]): void; setContextMenu?(): void };
  dock?: { setMenu?(template: MenuEntry[]): void; setBadgeCount?(count: number): void };
  icon?: { setOverlayIconFromDataURL?(image: string | null, description: string): void };
}

/** Older shells define the version and the download function on the window itself. */
export const desktopWindow = window as {
  tavrinElectron?: DesktopBridge;
  electronAppVersion?: string;
  electronDownload?: DesktopBridge['download'];
};

/** Returns undefined outside the desktop shell, and for an empty bridge. */
export function getDesktopBridge(): DesktopBridge | undefined {
  const bridge = desktopWindow.tavrinElectron;
  return bridge && Object.keys(bridge).length > 0 ? bridge : undefined;
}
