import { noop } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import { expose, onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';

const startedEvent = 'tavrin-audio-player-playing';
/** A position in seconds after the end of any recording. Seeking there makes browsers determine the duration of a new recording. */
const beyondTheEnd = 1e101;

/** Plays a sound. Only one player on the page plays at a time. */
lazyModule('tavrin.dialogs').component('tavrinAudioPlayer', {
  templateUrl: '/templates/shared/tavrin-audio-player',
  controller: inject(
    ['$attrs', '$element', '$rootScope', '$scope', '$translate', 'SoundService', 'tavgularComponentBindings'],
    function (this: angular.IController, $attrs, $element, $rootScope, $scope, $translate, { formatDuration }, tavgularComponentBindings) {
      const { blob$ } = tavgularComponentBindings<{ blob$: ReadOnlyObservableValue<Blob | undefined> }>($scope, $attrs, { blob$: '$' });
      const playing$ = ObservableValue(false);
      const seeking$ = ObservableValue(false);
      const duration$ = ObservableValue(0);
      const currentTime$ = ObservableValue(0);
      /** Position of the slider. It follows the playback, and moving it seeks. */
      const position$ = ObservableValue(0);

      let audio: HTMLAudioElement | undefined;
      const play = () => {
        // if the sound cannot be played or is paused immediately, the player stays paused
        if (audio?.paused) audio.play().catch(noop);
      };
      const pause = () => audio?.pause();

      expose($scope, {
        blob$,
        playing$,
        seeking$,
        duration$,
        position$,
        currentTime$,
        positionLabel: $translate.instant('AUDIO_PLAYER.POSITION'),
        getToggleTitle: (playing: boolean) => $translate.instant(playing ? 'AUDIO_PLAYER.PAUSE' : 'AUDIO_PLAYER.PLAY'),
        togglePlaying: () => (playing$.getValue() ? pause() : play()),
        formatProgressTime(currentTime: number, duration: number, playing: boolean) {
          if (playing) return formatDuration(Math.max(currentTime, 0));
          return Number.isFinite(duration) ? formatDuration(duration) : '';
        },
      });

      let wasPlaying = false;
      const releases = [
        currentTime$.onChange((time) => position$.setValue(time)),
        position$.onChange((time) => {
          if (audio && time !== currentTime$.getValue() && time !== audio.currentTime) audio.currentTime = time;
        }),
        seeking$.onChange((isSeeking) => {
          if (isSeeking) {
            // read the state from the element, since its events arrive later
            wasPlaying = audio?.paused === false;
            pause();
          } else if (wasPlaying) play();
        }),
        playing$.onChange((isPlaying) => {
          if (isPlaying) $rootScope.$emit(startedEvent, { id: $scope.$id });
        }),
        $rootScope.$on(startedEvent, (_event, { id }) => {
          if (id !== $scope.$id && playing$.getValue()) pause();
        }),
        // an audio element that is removed from the page keeps playing
        pause,
      ];
      for (const release of releases) onScopeEnd($scope, release);

      this.$postLink = () => {
        const element = $element.find('audio')[0] as HTMLAudioElement;
        audio = element;
        const readDuration = () => duration$.setValue(element.duration || 0);
        const stopped = () => playing$.setValue(false);

        element.addEventListener('play', () => playing$.setValue(true));
        element.addEventListener('pause', stopped);
        element.addEventListener('ended', () => {
          stopped();
          currentTime$.setValue(0);
        });
        element.addEventListener('timeupdate', () => currentTime$.setValue(element.currentTime));
        element.addEventListener('durationchange', readDuration);
        element.addEventListener('loadedmetadata', () => {
          readDuration();
          if (Number.isFinite(element.duration)) return;
          const goBack = () => {
            element.currentTime = 0;
          };
          element.addEventListener('durationchange', goBack, { once: true });
          element.currentTime = beyondTheEnd;
        });
        readDuration();
      };
    },
  ),
});

/** Shows the player as soon as the recording has loaded. */
lazyModule('tavrin.dialogs').component('tavrinAudioFile', {
  templateUrl: '/templates/shared/tavrin-audio-file',
  controller: inject(['$attrs', '$scope', 'tavgularComponentBindings'], ($attrs, $scope, tavgularComponentBindings) => {
    expose($scope, tavgularComponentBindings<{ blob$: ReadOnlyObservableValue<Blob | undefined> }>($scope, $attrs, { blob$: '$' }));
  }),
});
