import '../embedRenderer';
import '../htmlToMarkdown.dialogs';
import type { testInjector } from '../../framework/testing';
import type { TavrinUrlService } from '../../shell/contracts';
import '../convertHtmlTableToMarkdown.dialogs';
import { ecMap } from '../../shared/testing/ecMap';
import { controlInjector } from './controlKit';

/**
 * Creates an injector with the text editors. Each dialog resolves to the result of the next function in `results`. `opened` records its name and
 * parameters, and then where it was opened.
 */
export async function editorKit(
  { $sanitize, ...patterns }: { $sanitize: (html: unknown) => string } & Partial<TavrinUrlService>,
  provide: Parameters<typeof controlInjector>[0] = {},
) {
  const results: ((parameters: any) => Promise<any>)[] = [];
  const opened: any[] = [];
  const loadModule = async (_modules: unknown, names: string[] = []) =>
    Object.fromEntries(names.map((name) => [name, injector.get(name as 'makeMarkdownRenderer')]));
  const injector: ReturnType<typeof testInjector> = controlInjector({
    TavrinStore: { getEcMap: () => ecMap },
    TextDrafts: { get: () => null, set: () => {}, remove: () => {} },
    TavrinUrlService: {
      isInAppUrl: (url: string) => url.startsWith('https://app.test'),
      parseUrl: (url: string) => URL.parse(url),
      parseEntryUrl: () => null,
      parseFileUrl: () => null,
      isAppUrl: (url: string) => url.endsWith('.test'),
      getAbsolutePath: (path: string) => `https://app.test${path}`,
      getBaseHostname: () => 'app.test',
      getAttributesForLink: ({ url }: any) => ({ href: url }),
      ...patterns,
    },
    $sanitize,
    TavrinUiDialogService: { createDialog: (options: any) => ({ open: async () => opened.push(options) }) },
    TavrinFileService: {
      shouldPastedFilesBeIgnored: () => false,
      shouldPastedTextBeIgnored: () => false,
      imageUrl: ({ fileId }: any) => `/files/${fileId}`,
    },
    ClipboardService: { wasPastedFromMSExcel: ({ clipboardData }: any) => clipboardData.getData('text/html').includes('ProgId') },
    tavrinLazyLoad: {
      load: (modules: unknown, names: string[]) => injector.get('$q').when(loadModule(modules, names)),
      makeDialog: (_module: string, name: string) => (parameters: object) => {
        const $q = injector.get('$q');
        opened.push([name, parameters]);
        return $q.resolve({ open: (place: object) => $q.when(results.shift()!(parameters)).finally(() => opened.push(place)) });
      },
    },
    globals: { appType: 'fendra', serverUrl: 'https://app.test' },
    appConfig: { get: (key: string) => (/transform/.test(key) ? (value: unknown) => value : true) },
    TavrinMobileService: { isIOS: () => false },
    ...({ translateFilter: (id: string) => id } as object),
    ...provide,
  });
  (injector as any).loadNewModules(['tavrin.markdown.plugins', 'tavrin.controls.richTextEditor']);
  await injector.get('TextfieldControlService').loadMarkdown();
  return { injector, results, opened };
}
