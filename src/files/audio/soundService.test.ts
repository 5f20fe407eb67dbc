import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import { describeError } from '../../shared/utils/errorOf';
import type { PhoneShell } from '../../shell/contracts/phoneShell';
import './soundService';

const page = window as { tavrinPhone?: PhoneShell };
let microphones: MediaStreamTrack[];

beforeEach(() => {
  microphones = [];
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async () => {
    const { stream } = new AudioContext().createMediaStreamDestination();
    microphones.push(...stream.getTracks());
    return stream;
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  delete page.tavrinPhone;
});

const openMicrophones = () => microphones.filter(({ readyState }) => readyState === 'live').length;

function makeService({ isMobileApp = false, ...provide }: Record<string, any> = {}) {
  return testInjector({
    modules: ['kelbro.utils'],
    provide: {
      globals: { isMobileApp },
      AuthenticationService: { getUserSettings: () => ({ soundEnabled: 'yes' }) },
      TavrinDesktopService: { isDesktopApp: () => false },
      TavrinMobileService: {},
      TavrinMobileFileService: {},
      TavrinUrlService: { getStaticPath: (path: string) => (isMobileApp ? path : `/${path}`) },
      ...provide,
    },
  }).get('SoundService');
}

test('durations are formatted as minutes and seconds', () => {
  const { formatDuration, isSoundEnabled } = makeService();
  const seconds = [0, 5, 65, 59.9, 3600, 3661, 90_000];
  expect(seconds.map(formatDuration)).toEqual(['0:00', '0:05', '1:05', '0:59', '1:00:00', '1:01:01', '25:00:00']);
  expect(isSoundEnabled()).toBe(false);
});

test('the microphone is released however a recording ends', async () => {
  const supported = vi.spyOn(MediaRecorder, 'isTypeSupported').mockImplementation((type) => type === 'audio/webm');
  const { canRecordAudio, makeRecorder, isRecording$, isErrorAboutRecordingBeingCanceled: isCanceled } = makeService();
  const outcome = (promise: PromiseLike<unknown>) => promise.then(() => 'recorded', isCanceled);
  expect(canRecordAudio()).toBe(true);

  const saved = await makeRecorder();
  saved.stop();
  saved.start();
  expect([isRecording$.getValue(), openMicrophones()]).toEqual([true, 1]);
  await expect(makeRecorder()).rejects.toThrow('Already recording audio.');
  expect(microphones).toHaveLength(1);
  saved.stop();
  saved.cancel();
  const file = (await saved.promise) as File;
  expect([file.name, file.type, openMicrophones()]).toEqual(['recording.weba', 'audio/webm', 0]);
  await expect.poll(() => isRecording$.getValue()).toBe(false);

  const [unused, discarded] = [await makeRecorder(), await makeRecorder()];
  discarded.start();
  const outcomes = [unused, discarded].map(({ promise }) => outcome(promise));
  unused.cancel();
  expect([isRecording$.getValue(), openMicrophones()]).toEqual([true, 1]);
  discarded.cancel();
  expect([await Promise.all(outcomes), openMicrophones()]).toEqual([[true, true], 0]);

  const start = vi.spyOn(MediaRecorder.prototype, 'start').mockImplementation(() => {
    throw new Error('busy');
  });
  await expect.poll(() => isRecording$.getValue()).toBe(false);
  const broken = await makeRecorder();
  broken.start();
  await expect(broken.promise).rejects.toThrow('busy');
  start.mockRestore();
  supported.mockReturnValue(true);
  vi.stubGlobal(
    'MediaRecorder',
    class {
      constructor() {
        throw new Error('refused');
      }
    },
  );
  await expect(makeRecorder()).rejects.toThrow('refused');
  vi.unstubAllGlobals();
  expect(openMicrophones()).toBe(0);

  supported.mockReturnValue(false);
  const other = makeService();
  expect(other.canRecordAudio()).toBe(false);
  await expect(other.makeRecorder()).rejects.toThrow('No supported audio format found for browser.');
});

test.each([
  ['NotAllowedError', 'ACTIVITIES.RECORDING_DENIED'],
  ['NotFoundError', 'ACTIVITIES.NO_MICROPHONE'],
  ['AbortError', undefined],
])('a %s of the browser is described as %s', async (name, description) => {
  vi.spyOn(MediaRecorder, 'isTypeSupported').mockReturnValue(true);
  vi.mocked(navigator.mediaDevices.getUserMedia).mockRejectedValue(new DOMException('Not for users.', name));
  const { makeRecorder } = makeService({ $translate: { instant: (id: string) => id } });
  expect(await makeRecorder().then(() => 'recorded', describeError)).toBe(description);
});

test('the phone records to a temporary file, and stays awake meanwhile', async () => {
  const log: string[] = [];
  const note = (text: string) => async () => void log.push(text);
  let end: (error?: unknown) => void = () => {};
  page.tavrinPhone = {
    recorder: {
      openTemporaryFile: async (name) => ({ name, url: `tmp/${name}`, remove: note(`remove ${name}`) }),
      make(file, onEnd) {
        end = onEnd;
        return { start: note(`start ${file}`), stop: note('stop') };
      },
    },
  };
  const { makeRecorder, playMessageSentSound, isRecording$ } = makeService({
    isMobileApp: true,
    TavrinMobileService: {
      isAndroid: () => true,
      isIOS: () => false,
      canKeepAwake: () => true,
      keepAwake: note('awake'),
      allowSleepAgain: note('sleep'),
      canPlayAudio: () => true,
      preloadAudio: async (_id: string, path: string) => log.push(`preload ${path}`),
      playAudio: note('play'),
    },
    TavrinMobileFileService: { readFileEntryAsBlob: async ({ url }: { url: string }) => new Blob([url]) },
  });

  const recorder = await makeRecorder();
  recorder.start();
  await expect(playMessageSentSound()).rejects.toThrow('Recording audio.');
  recorder.stop();
  end();
  expect(await (await recorder.promise).text()).toBe('tmp/recording.aac');
  await expect.poll(() => log).toEqual(['start tmp/recording.aac', 'awake', 'stop', 'sleep', 'remove recording.aac']);

  await expect.poll(() => isRecording$.getValue()).toBe(false);
  log.length = 0;
  const failing = await makeRecorder();
  failing.start();
  end(new Error('no room'));
  await expect(failing.promise).rejects.toThrow('no room');
  await expect.poll(() => log.slice(2)).toEqual(['sleep', 'remove recording.aac']);

  log.length = 0;
  await expect.poll(() => isRecording$.getValue()).toBe(false);
  await playMessageSentSound();
  await playMessageSentSound();
  expect(log).toEqual(['preload sounds/message-sent.mp3', 'play', 'play']);
});
