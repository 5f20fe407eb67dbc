/*
 * Records sound either with the browser's MediaRecorder or with the recorder of the phone shell.
 * Both factories wrap their device in makeHandle, which owns the state and the promise of the
 * recording. Calls go from the handle to the device, and the device reports back through Outcome,
 * possibly long after stop. A handle serves for one recording.
 */
import { noop } from 'lodash-es';
import type { ObservableValue } from '../../binding/contracts';
import type { Injector } from '../../framework/injectables';
import { describedError } from '../../shared/utils/errorOf';
import { getPhoneShell, type TemporaryFile } from '../../shell/contracts/phoneShell';
import type { AudioRecorder } from '../contracts';
import { type AudioFormat, canUseMicrophone } from './audioFormats';

/** A recorder, regardless of the browser or device API that it uses. */
interface Device {
  start(): void;
  /** Ends the recording, which is then passed to `resolve`. */
  stop(): void;
  /** Releases the microphone. Can be called after `stop`, and more than once. */
  release(): void;
}

/**
 * The first call settles the recording; the promise ignores later ones.
 */
interface Outcome {
  resolve(recording: Blob): void;
  reject(error: unknown): void;
}

/** Creates the handle of a recording. Its states are "ready", "recording" and "ended". Once it has ended, it ignores all calls. */
function makeHandle($injector: Injector, isRecording$: ObservableValue<boolean>, makeDevice: (outcome: Outcome) => Device): AudioRecorder {
  const { promise, resolve, reject } = $injector.get('$q').defer<Blob>();
  let state: 'ready' | 'recording' | 'ended' = 'ready';

  // Also runs after stop has set the state to "ended", since the recording arrives later. The
  // microphone is released before the promise settles.
  function end(settle: () => void) {
    state = 'ended';
    device.release();
    settle();
  }
  // end uses device, so makeDevice must not report an outcome before it has returned; the constant
  // would not be initialized yet.
  const device = makeDevice({ resolve: (recording) => end(() => resolve(recording)), reject: (error) => end(() => reject(error)) });

  return {
    promise,
    start() {
      if (state !== 'ready') return;
      state = 'recording';
      isRecording$.setValue(true);
      // Tied to the promise, this covers success, failure and cancellation alike. After stop,
      // isRecording$ therefore stays true until the recording has been delivered.
      const isOver = () => isRecording$.setValue(false);
      promise.then(isOver, isOver);
      try {
        device.start();
      } catch (error) {
        end(() => reject(error));
      }
    },
    stop() {
      if (state !== 'recording') return;
      state = 'ended';
      device.stop();
    },
    // Rejects before stopping the device, so a recording that the device still delivers is
    // ignored. A handle that was not started has no recording to stop, but may already hold the
    // microphone. The canceled flag lets callers tell this from a failure.
    cancel() {
      if (state === 'ended') return;
      const wasRecording = state === 'recording';
      state = 'ended';
      reject(Object.assign(new Error('Recording was canceled.'), { canceled: true }));
      if (wasRecording) device.stop();
      device.release();
    },
  };
}

/** The texts for errors of the browser that users can do something about. */
const microphoneTexts: Readonly<Record<string, string>> = {
  NotAllowedError: 'ACTIVITIES.RECORDING_DENIED',
  NotFoundError: 'ACTIVITIES.NO_MICROPHONE',
};

async function openMicrophone($injector: Injector) {
  try {
    return await navigator.mediaDevices.getUserMedia({ audio: true, video: false });
  } catch (error) {
    const text = microphoneTexts[(error as Error).name];
    // Errors without a text of their own are passed on unchanged.
    throw text ? describedError($injector.get('$translate').instant(text)) : error;
  }
}

export async function makeBrowserRecorder(
  $injector: Injector,
  isRecording$: ObservableValue<boolean>,
  format: AudioFormat | undefined,
): Promise<AudioRecorder> {
  if (!format) throw new Error('No supported audio format found for browser.');
  if (!canUseMicrophone()) throw new Error('getUserMedia is not implemented in this browser');
  const { mimeType, extension } = format;
  // The user is asked for permission here, before a handle exists. From now on the microphone is
  // open until release.
  const stream = await openMicrophone($injector);

  const release = () => {
    for (const track of stream.getTracks()) track.stop();
  };
  // If the MediaRecorder cannot be created, there is no handle that could release the microphone.
  try {
    const recorder = new MediaRecorder(stream, { mimeType });
    return makeHandle($injector, isRecording$, ({ resolve, reject }) => {
      const chunks: Blob[] = [];
      recorder.addEventListener('dataavailable', ({ data }) => {
        if (data.size > 0) chunks.push(data);
      });
      recorder.addEventListener('error', (event) => reject((event as ErrorEvent).error));
      // The browser sends the last data before this event, so chunks is complete. After an error
      // the event comes too, but the promise is already rejected.
      recorder.addEventListener('stop', () =>
        resolve(new File(chunks, `recording${extension}`, { type: mimeType, lastModified: Date.now() })),
      );
      return {
        start: () => recorder.start(),
        // the recorder stops automatically when the microphone is disconnected
        stop: () => recorder.state !== 'inactive' && recorder.stop(),
        release,
      };
    });
  } catch (error) {
    release();
    throw error;
  }
}

export async function makePhoneRecorder($injector: Injector, isRecording$: ObservableValue<boolean>): Promise<AudioRecorder> {
  const shell = getPhoneShell().recorder;
  if (!shell) throw new Error('Media plugin is not installed.');
  const phone = $injector.get('TavrinMobileService');
  const extension = phone.isAndroid() ? '.aac' : phone.isIOS() ? '.wav' : '.mp3';
  const file: TemporaryFile = await shell.openTemporaryFile(`recording${extension}`);
  // A failed removal is logged and does not affect the recording.
  const remove = () => file.remove().catch((error) => console.error('failed to remove temporary recording file', error));

  return makeHandle($injector, isRecording$, ({ resolve, reject }) => {
    // Called when the recording has ended or failed. The file has to be read into a blob before it
    // is removed, and it is removed in both cases.
    const recorder = shell.make(phone.isIOS() ? file.name : file.url, async (error) => {
      try {
        if (error) throw error;
        resolve(await $injector.get('TavrinMobileFileService').readFileEntryAsBlob(file));
      } catch (failure) {
        reject(failure);
      }
      await remove();
    });
    // Remembers whether this recording keeps the phone awake, so that repeated calls of release
    // allow sleep once, and not at all if start failed.
    let isAwake = false;
    return {
      start() {
        recorder.start();
        isAwake = phone.canKeepAwake();
        if (isAwake) phone.keepAwake().catch(noop);
      },
      stop: () => recorder.stop(),
      release() {
        if (isAwake) phone.allowSleepAgain().catch(noop);
        isAwake = false;
      },
    };
  });
}
