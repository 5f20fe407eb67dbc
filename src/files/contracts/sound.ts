import type { ReadOnlyObservableValue } from '../../binding/contracts';

export interface AudioRecorder {
  /** Resolves to the recording, or rejects if it was cancelled. */
  promise: angular.IPromise<Blob>;
  start(): void;
  stop(): void;
  cancel(): void;
}

export interface SoundService {
  isRecording$: ReadOnlyObservableValue<boolean>;
  /** Check this before playing a sound. */
  isSoundEnabled(): boolean;
  playTaskCompleteSound(): unknown;
  playMessageReceivedSound(): unknown;
  playMessageSentSound(): unknown;
  canRecordAudio(): boolean;
  makeRecorder(): angular.IPromise<AudioRecorder>;
  /** Formats a number of seconds, for example as "1:05". */
  formatDuration(seconds: number): string;
  isErrorAboutRecordingBeingCanceled(error: unknown): boolean;
}

declare module '../../framework/injectables' {
  interface Injectables {
    SoundService: SoundService;
  }
}

declare module '../../framework/rootScope' {
  interface RootScopeEvents {
    'tavrin-audio-player-playing': [player: { id: number }];
  }
}
