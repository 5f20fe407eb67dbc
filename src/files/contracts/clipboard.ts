type FromClipboard<Options = object> = (options: { clipboardData: DataTransfer } & Options) => boolean;

/** Detects the application from which content was pasted. */
export interface ClipboardService {
  wasPastedFromMSOfficeDesktopApp: FromClipboard<{ appName?: 'word' | 'excel' }>;
  wasPastedFromMSWord: FromClipboard;
  wasPastedFromMSExcel: FromClipboard;
  wasPastedFromVSCode: FromClipboard<{ mode?: string }>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ClipboardService: ClipboardService;
  }
}
