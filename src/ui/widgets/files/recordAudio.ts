/*
 * Runs one recording from start to finished file. An interval counts the seconds into the text of
 * a confirm dialog, and the answer to that dialog decides whether the recorder is stopped or
 * cancelled.
 */
import { noop } from 'lodash-es';
import { ObservableValue } from '../../../binding/observableValue';
import type { Injector } from '../../../framework/injectables';
import type { TextId } from '../../../shared/textIds';

/** Records audio until the user saves or discards it. The dialog shows the duration. */
export async function recordAudio($injector: Injector): Promise<File[]> {
  const SoundService = $injector.get('SoundService');
  // If this fails, neither the timer nor the dialog exists yet, so there is nothing to undo.
  const recorder = await SoundService.makeRecorder();
  recorder.start();

  let seconds = 0;
  const text$ = ObservableValue(SoundService.formatDuration(seconds));
  const timer = setInterval(() => {
    seconds += 1;
    text$.setValue(SoundService.formatDuration(seconds));
  }, 1000);

  try {
    const translate = (id: TextId) => $injector.get('$translate').instant(id);
    await $injector
      .get('TavrinConfirmService')
      .confirm({ title: translate('FILES.RECORDING'), text$, okButtonText: translate('BUTTONS.SAVE') });
  } catch (reason) {
    // cancelling rejects the promise, which is expected
    recorder.promise.catch(noop);
    recorder.cancel();
    // Passed on so that the caller can tell a discarded recording from a saved one.
    throw reason;
  } finally {
    clearInterval(timer);
  }
  recorder.stop();
  return [(await recorder.promise) as File];
}
