import { ObservableValue } from '../binding/observableValue';
import type { Pending } from '../framework/standIns';
import type { FileRecord } from '../shared/records';
import type { PreviewParameters, TavrinFileService } from './contracts';
import { canBePreviewed, canBeShownAsImage, getIconForFile, hasThumbnail } from './fileKinds';
import { onFilesPasted, shouldPastedFilesBeIgnored, shouldPastedTextBeIgnored } from './pastedFiles';

const never = () => Promise.reject(new Error('Only the phone or desktop app can do this.')) as any;

export default {
  TavrinFileService: {
    meanwhile: 'Pictures open in a tab of their own, other files are downloaded: there is no preview.',
    make: ($injector) => {
      const open = ({ id, listId }: FileRecord, query = '') => {
        const { fileUrl, openInNewTab } = $injector.get('TavrinUrlService');
        return openInNewTab(`${fileUrl({ fileId: id, listId })}${query}`);
      };
      const downloadFile = (file: FileRecord) => open(file, '?dl=true');
      const openPreview = ({ file }: PreviewParameters) => (canBeShownAsImage(file) ? open(file) : downloadFile(file));
      return {
        // texts keep these addresses, so they are whole unless somebody asks for less
        imageUrl({ fileId, listId, width, height, relative }) {
          const sizes = Object.entries({ w: width, h: height }).filter(([, size]) => size);
          const query = sizes.map(([name, size]) => `${name}=${Math.round(size! * devicePixelRatio)}`).join('&');
          const address = $injector.get('TavrinUrlService').fileUrl({ fileId, listId, relative });
          return query ? `${address}/convert?${query}` : address;
        },
        createObjectURL: (blob) => URL.createObjectURL(blob),
        canBePreviewed,
        canBeShownAsImage,
        getIconForFile,
        hasThumbnail,
        getFileInfoString({ size, userDisplayName, created_at }) {
          const filter = $injector.get('$filter') as (name: string) => (value: unknown) => string;
          return [size && filter('filesize')(size), userDisplayName, created_at && filter('dateLocaleHumanized')(created_at)]
            .filter(Boolean)
            .join(' · ');
        },
        downloadFile,
        openPreview,
        openPreviewForElement: openPreview,
        onFilesPasted,
        shouldPastedTextBeIgnored,
        shouldPastedFilesBeIgnored,
      } satisfies Partial<TavrinFileService> as Partial<TavrinFileService> as TavrinFileService;
    },
  },
  TavrinMobileService: {
    meanwhile: 'The page counts as running in a browser.',
    make: () => ({
      isMobileApp: () => false,
      isAndroid: () => false,
      isIOS: () => false,
      hasAppVersion: () => false,
      getAppVersion: () => '',
      isKeyboardOpen: () => false,
      accessoryBarIsVisible$: ObservableValue(false).readOnly(),
      authenticateThirdParty: never,
      canPlayAudio: () => false,
      preloadAudio: never,
      playAudio: never,
      canKeepAwake: () => false,
      keepAwake: never,
      allowSleepAgain: never,
      isShareAvailable: () => false,
      share: never,
    }),
  },
  TavrinMobileFileService: { meanwhile: 'The phone app reaches no files.' },
  TavrinMobileHapticFeedbackService: {
    meanwhile: 'The phone gives no ticks.',
    make: () => ({ isSupported: () => false, triggerSelection() {} }),
  },
  TavrinMobilePushNotificationService: { meanwhile: 'The phone gets no messages.', make: () => ({ getDevice: () => null }) },
  TavrinDesktopService: {
    meanwhile: 'The page counts as running in a browser.',
    make: () => ({
      isDesktopApp: () => false,
      isMacOS: () => false,
      getAppVersion: () => '0.0.0',
      isLatestVersion: () => true,
      isFullScreen$: ObservableValue(false).readOnly(),
      closeOtherWindows() {},
      oAuthSupported: () => false,
      authenticateThirdParty: never,
      isAppInstalled: () => false,
      openUrlInApp: never,
    }),
  },
  ListExportDialog: { meanwhile: 'Lists are not exported.' },
  ListExportFilesDialog: { meanwhile: 'The files of a list are not exported.' },
} satisfies Pending;
