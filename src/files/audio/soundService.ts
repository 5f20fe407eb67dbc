import { noop, once } from 'lodash-es';
import { ObservableValue } from '../../binding/observableValue';
import { uniqueId } from '../../binding/utils/uniqueId';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import { getPhoneShell } from '../../shell/contracts/phoneShell';
import type { AudioRecorder, SoundService } from '../contracts';
import { canUseMicrophone, findAudioFormat } from './audioFormats';

/** Formats seconds as "1:05", or as "1:01:05" from an hour on. */
function formatDuration(duration: number): string {
  const [hours, minutes, seconds] = [duration / 3600, (duration / 60) % 60, duration % 60].map(Math.floor);
  const [first, ...others] = hours > 0 ? [hours, minutes, seconds] : [minutes, seconds];
  return [first, ...others.map((part) => String(part).padStart(2, '0'))].join(':');
}

module('kelbro.utils').factory(
  'SoundService',
  inject(
    ['$injector', '$q', 'AuthenticationService', 'TavrinDesktopService', 'TavrinMobileService', 'TavrinUrlService', 'globals'],
    ($injector, $q, AuthenticationService, TavrinDesktopService, TavrinMobileService, TavrinUrlService, { isMobileApp }): SoundService => {
      const isRecording$ = ObservableValue(false);
      const getFormat = once(findAudioFormat);

      function makeSound(path: string) {
        const id = uniqueId('sound_');
        const url = TavrinUrlService.getStaticPath(path);
        const preload = once(() => TavrinMobileService.preloadAudio(id, url));
        const getElement = once(() => new Audio(url));
        return () => {
          if (isMobileApp && TavrinMobileService.canPlayAudio()) {
            if (isRecording$.getValue()) return $q.reject(new Error('Recording audio.'));
            return preload().then(() => TavrinMobileService.playAudio(id));
          }
          // browsers may block sounds until the user has clicked
          getElement().play().catch(noop);
          return undefined;
        };
      }

      async function makeRecorder(): Promise<AudioRecorder> {
        if (isRecording$.getValue()) throw new Error('Already recording audio.');
        const { makeBrowserRecorder, makePhoneRecorder } = await import('./recorders');
        return isMobileApp ? makePhoneRecorder($injector, isRecording$) : makeBrowserRecorder($injector, isRecording$, getFormat());
      }

      return {
        isRecording$: isRecording$.readOnly(),
        isSoundEnabled: () => AuthenticationService.getUserSettings()?.soundEnabled === true,
        playTaskCompleteSound: makeSound('sounds/task-complete.wav'),
        playMessageReceivedSound: makeSound('sounds/new-message.mp3'),
        playMessageSentSound: makeSound('sounds/message-sent.mp3'),
        canRecordAudio() {
          if (isMobileApp) return Boolean(getPhoneShell().recorder);
          if (TavrinDesktopService.isDesktopApp() && TavrinDesktopService.isMacOS()) return false;
          return Boolean(getFormat()) && canUseMicrophone();
        },
        makeRecorder: () => $q.when(makeRecorder()),
        formatDuration,
        isErrorAboutRecordingBeingCanceled: (error) => (error as { canceled?: boolean } | undefined)?.canceled ?? false,
      };
    },
  ),
);
