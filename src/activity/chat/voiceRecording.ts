/*
 * Starts, stops and cancels a microphone recording and counts its seconds. The recorder in
 * `audioRecorder$` is the shared state: setting it starts the counter, and clearing it stops and
 * resets the counter. `startRecording` waits on the promise of the recorder for the whole
 * recording and reports its failure, while `stopRecording` waits on the same promise for the file
 * and hands it to `addFile`.
 */
import { noop } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { onScopeEnd } from '../../binding/screen';
import type { Injector } from '../../framework/injectables';
import { describeError } from '../../shared/utils/errorOf';
import type { ChatInput } from '../contracts';

const holdMilliseconds = 300;
const holdTolerance = 20;

/** Records a voice message for a comment input. */
export function makeVoiceRecording(
  $injector: Injector,
  scope: angular.IScope,
  { audioRecorder$ }: ChatInput,
  addFile: (file: File) => void,
) {
  const SoundService = $injector.get('SoundService');
  const pointer = $injector.get('TavrinGlobalEventService');
  const recordingSeconds$ = ObservableValue(0);
  // True from the request for a recorder until the recording is over, so that a hold followed by a
  // click does not start a second one.
  let isBusy = false;
  let isDestroyed = false;
  let counter: number | undefined;
  let holdTimer: number | undefined;

  // Canceling also ends the promise with an error, which is no news to the user and is dropped. An
  // error without a description is logged and shown with a general text.
  function report(error: Partial<Error> | undefined) {
    if (SoundService.isErrorAboutRecordingBeingCanceled(error)) return;
    const description = describeError(error);
    if (!description) console.error('Error recording audio:', error);
    const message = description ?? $injector.get('$translate').instant('ERRORS.UNKNOWN_ERROR.DESCRIPTION');
    $injector.get('ToastService').create({ type: 'error', message, timeout: 5000, showOkayButton: true });
  }

  async function giveHapticFeedback() {
    const haptics = $injector.get('TavrinMobileHapticFeedbackService');
    if (haptics.isSupported()) await haptics.triggerSelection();
  }

  async function startRecording() {
    if (isBusy) return;
    isBusy = true;
    try {
      const recorder = await SoundService.makeRecorder();
      // Not awaited and allowed to fail, so that the recording does not depend on the feedback.
      giveHapticFeedback().catch(noop);
      audioRecorder$.setValue(recorder);
      recorder.start();
      // the input was removed while the browser asked for permission to use the microphone
      if (isDestroyed) recorder.cancel();
      await recorder.promise;
    } catch (error) {
      report(error as Error);
    } finally {
      isBusy = false;
      // Needed after a cancellation or a failure. After a normal stop `stopRecording` has cleared
      // the value already.
      audioRecorder$.setValue(null);
    }
  }

  /** Resolves to whether a recording was added. `startRecording` reports failures. */
  async function stopRecording() {
    const recorder = audioRecorder$.getValue();
    if (!recorder) return false;
    recorder.stop();
    // Cleared before the file is ready, so the counter stops at once and a second call returns
    // false.
    audioRecorder$.setValue(null);
    const file = await recorder.promise.catch(noop);
    if (file) addFile(file as File);
    return Boolean(file);
  }

  const cancelRecording = () => audioRecorder$.getValue()?.cancel();
  const cancelHold = () => clearTimeout(holdTimer);
  document.addEventListener('touchend', cancelHold);

  onScopeEnd(
    scope,
    audioRecorder$.onChange((recorder) => {
      // Clears the former interval first, so that no more than one is counting.
      clearInterval(counter);
      if (recorder) counter = window.setInterval(() => recordingSeconds$.setValue(recordingSeconds$.getValue() + 1), 1000);
      else if (recordingSeconds$.getValue() > 0) recordingSeconds$.setValue(0);
    }),
    () => {
      // Set for a `startRecording` that is still waiting for its recorder: it cancels the recorder
      // on receiving it.
      isDestroyed = true;
      clearInterval(counter);
      cancelHold();
      cancelRecording();
      document.removeEventListener('touchend', cancelHold);
    },
  );

  return {
    recordingSeconds$: recordingSeconds$.readOnly(),
    stopRecording,
    cancelRecording,
    onRecordButtonClicked(event: { detail?: number }) {
      // the second half of a double click on "Send", which this button replaces
      if ((event.detail ?? 0) > 1) return;
      // a click with the keyboard has no pointer position
      if (event.detail === 0 || !pointer.didCursorMoveDuringLastClick()) void startRecording();
    },
    /** Pressing and holding the button also starts the recording. */
    onRecordButtonTouched(event: JQuery.TriggeredEvent) {
      const [x, y] = [pointer.getClientX(event) ?? 0, pointer.getClientY(event) ?? 0];
      cancelHold();
      holdTimer = window.setTimeout(() => {
        // The larger distance of the two axes counts. Moving by 15 and 18 gives 18 and starts a
        // recording, 5 and 21 gives 21 and does not. Without a known pointer position the distance
        // is 0.
        const distance = Math.max(Math.abs((pointer.clientX$.getValue() ?? x) - x), Math.abs((pointer.clientY$.getValue() ?? y) - y));
        if (distance <= holdTolerance) void startRecording();
      }, holdMilliseconds);
    },
  };
}
