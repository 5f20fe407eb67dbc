import { inject } from '../framework/injectables';
import { module } from '../framework/modules';
import type { ClipboardService } from './contracts';

const officeNamespace = 'urn:schemas-microsoft-com:office:';
const htmlOf = (clipboardData: DataTransfer) => clipboardData.getData('text/html');

/** Detects the application from which content was pasted. */
export const clipboardOrigin: ClipboardService = {
  wasPastedFromMSOfficeDesktopApp({ clipboardData, appName }) {
    if (!appName) return htmlOf(clipboardData).includes(`xmlns:o="${officeNamespace}office"`);
    if (appName !== 'word' && appName !== 'excel') {
      console.warn(`wasPastedFromMSOfficeDesktopApp: Unexpected app name "${appName}"`);
    }
    return htmlOf(clipboardData).includes(`xmlns:x="${officeNamespace}${appName}`);
  },
  wasPastedFromMSWord: ({ clipboardData }) => htmlOf(clipboardData).includes('<meta name=ProgId content=Word.Document>'),
  wasPastedFromMSExcel: ({ clipboardData }) => htmlOf(clipboardData).includes('<meta name=ProgId content=Excel.Sheet>'),
  wasPastedFromVSCode({ clipboardData, mode }) {
    const data = clipboardData.getData('vscode-editor-data');
    if (!data || !mode) return Boolean(data);
    try {
      return JSON.parse(data)?.mode === mode;
    } catch {
      return false;
    }
  },
};

module('kelbro.utils').factory(
  'ClipboardService',
  inject([], () => clipboardOrigin),
);
