import type { WorkBook, WorkSheet } from '@e965/xlsx';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { TextType } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { AndroidIntent } from './phoneShell';

/** Passes links on: the phone's share sheet, elsewhere the clipboard with a toast. */
export interface TavrinShareService {
  shareLink(params: { link: string; text?: string }): angular.IPromise<unknown>;
}

export interface TavrinMobileRatingService {
  isSupported(): boolean;
  openRatings(): angular.IPromise<unknown>;
}

/** Reads the Android intents that start the app or reach it while it runs. */
export interface TavrinMobileIntentService {
  isSupported(): boolean;
  getIntent(): angular.IPromise<AndroidIntent | undefined>;
  /** Called at once with the current intent and with every later one. */
  registerListener(listener: (intent: AndroidIntent | undefined) => unknown): void;
}

/** Spreadsheet files. The reader loads on first use. */
export interface TavrinExcelService {
  parseAsWorkbook(params: { buffer: ArrayBuffer }): angular.IPromise<WorkBook>;
  /** Rows of cells, as they are displayed. */
  getSheetAsTwoDimensionalArray(params: { sheet: WorkSheet }): angular.IPromise<string[][]>;
}

/** Documents of word processors. The converter loads on first use. */
export interface TavrinWordService {
  convertToHtml(input: { arrayBuffer: ArrayBuffer }, options?: object): angular.IPromise<{ value: string }>;
  convertToMarkdown(input: { arrayBuffer: ArrayBuffer }, options?: object): angular.IPromise<{ value: string }>;
  preloadDependencies(): angular.IPromise<void>;
}

/** What is new in a version. */
export interface Release {
  id: number;
  text: string;
  textType: TextType;
  watermark: string;
}

/** The settings of the build that other areas show or link to. */
export interface OperatorSettings {
  contactEmail: string;
  mimeTypesHelpUrl: string;
  patternsHelpUrl: string;
  /** Whether `RecaptchaService` has a script to load. */
  hasExternalCaptcha: boolean;
}

export interface RecaptchaService {
  preloadDependencies(): angular.IPromise<void>;
  getRecaptchaToken(): angular.IPromise<string>;
}

interface FailureOptions {
  /** The caller shows a refusal itself: no general dialog explains it. */
  showsFailure?: boolean;
}

/** Requests to the server that do not go through the data SDK. Paths are relative to the client's root. */
export interface RestClient {
  /** With "arraybuffer" the response is raw bytes: a PDF document, for example. */
  get<Result = unknown>(
    path: string,
    query?: Record<string, unknown>,
    options?: { responseType?: 'arraybuffer' },
  ): angular.IPromise<Result>;
  post<Result = unknown>(path: string, body?: unknown, query?: Record<string, unknown>, options?: FailureOptions): angular.IPromise<Result>;
  put<Result = unknown>(path: string, body?: unknown, query?: Record<string, unknown>): angular.IPromise<Result>;
  /** Rejects, like the others, with the response; the server's error is its `data.error`. */
  delete<Result = unknown>(
    path: string,
    body?: unknown,
    query?: Record<string, unknown>,
    options?: FailureOptions,
  ): angular.IPromise<Result>;
}

declare module '../../framework/injectables' {
  interface Injectables {
    /** Phone or tablet. */
    tavrinIsOnMobile: boolean;
    tavrinIsOnMobilePhone: boolean;
    tavrinIsOnTablet: boolean;
    /** Some pointer of the device is coarse. */
    tavrinIsOnTouchScreen: boolean;
    tavrinIsInsideAnIframe: boolean;
    /** True in the desktop shell. */
    tavrinIsInsideElectron: boolean;
    tavrinInWindowsStore: boolean;
    tavrinIsInLegacyBrowser: boolean;
    /** Container in which the API documentation shows its dialogs. */
    apiDocumentationContainerKey: 'tavrin-api-documentation-container';

    /** True while the phone app is in the background. */
    mobileAppIsPaused$: ReadOnlyObservableValue<boolean>;
    TavrinShareService: TavrinShareService;
    TavrinMobileRatingService: TavrinMobileRatingService;
    TavrinMobileIntentService: TavrinMobileIntentService;
    TavrinExcelService: TavrinExcelService;
    TavrinWordService: TavrinWordService;
    RecaptchaService: RecaptchaService;
    operatorSettings: OperatorSettings;

    /** Under /api/v1. */
    TavrinRest: RestClient;
    /** Under /api/internal. */
    TavrinRestInternal: RestClient;

    ReleaseNotesDialog: (params: { release: Release }) => DialogHandle;
    QueueDialog: () => DialogHandle;
    SynchronizationStatusDialog: () => DialogHandle;
  }
}
