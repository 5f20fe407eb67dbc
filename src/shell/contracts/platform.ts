import type { WorkBook, WorkSheet } from '@e965/xlsx';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import type { TextType } from '../../shared/records';
import type { DialogHandle } from '../../ui/contracts';
import type { AndroidIntent } from './phoneShell';

/** Shares links: with the phone's share sheet, or else by copying them to the clipboard. */
export interface TavrinShareService {
  shareLink(params: { link: string; text?: string }): angular.IPromise<unknown>;
}

export interface TavrinMobileRatingService {
  isSupported(): boolean;
  openRatings(): angular.IPromise<unknown>;
}

/** Receives the Android intents that start the app or are sent to it later. */
export interface TavrinMobileIntentService {
  isSupported(): boolean;
  getIntent(): angular.IPromise<AndroidIntent | undefined>;
  /** Called immediately with the current intent, and with every later one. */
  registerListener(listener: (intent: AndroidIntent | undefined) => unknown): void;
}

/** Reads spreadsheet files. The library is loaded on first use. */
export interface TavrinExcelService {
  parseAsWorkbook(params: { buffer: ArrayBuffer }): angular.IPromise<WorkBook>;
  /** Returns the rows with their cells as displayed texts. */
  getSheetAsTwoDimensionalArray(params: { sheet: WorkSheet }): angular.IPromise<string[][]>;
}

/** Converts text documents. The library is loaded on first use. */
export interface TavrinWordService {
  convertToHtml(input: { arrayBuffer: ArrayBuffer }, options?: object): angular.IPromise<{ value: string }>;
  convertToMarkdown(input: { arrayBuffer: ArrayBuffer }, options?: object): angular.IPromise<{ value: string }>;
  preloadDependencies(): angular.IPromise<void>;
}

/** The release notes of a version. */
export interface Release {
  id: number;
  text: string;
  textType: TextType;
  watermark: string;
}

/** The build settings that other areas display or link to. */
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
  /** Set if the caller displays errors itself, so that no general dialog opens. */
  showsFailure?: boolean;
}

/** Sends requests to the server without the data SDK. Paths are relative to the client's root. */
export interface RestClient {
  /** With "arraybuffer" the response is binary data, for example a PDF document. */
  get<Result = unknown>(
    path: string,
    query?: Record<string, unknown>,
    /** Without `timeout`, in milliseconds, the request can wait indefinitely. */
    options?: { responseType?: 'arraybuffer'; timeout?: number },
  ): angular.IPromise<Result>;
  post<Result = unknown>(path: string, body?: unknown, query?: Record<string, unknown>, options?: FailureOptions): angular.IPromise<Result>;
  put<Result = unknown>(path: string, body?: unknown, query?: Record<string, unknown>): angular.IPromise<Result>;
  /** Like the others, rejects with the response, whose `data.error` is the server's error. */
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
    /** Whether the device has a touch screen. */
    tavrinIsOnTouchScreen: boolean;
    tavrinIsInsideAnIframe: boolean;
    /** True in the desktop shell. */
    tavrinIsInsideElectron: boolean;
    tavrinInWindowsStore: boolean;
    tavrinIsInLegacyBrowser: boolean;
    /** The container in which the API documentation opens its dialogs. */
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
