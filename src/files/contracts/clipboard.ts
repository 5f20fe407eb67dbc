type FromClipboard<Options = object> = (options: { clipboardData: DataTransfer } & Options) => boolean;

/** Tells where a paste comes from. */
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
