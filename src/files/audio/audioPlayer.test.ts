/*
 * Plays a generated sound in two real audio elements that share one blob, and follows how the
 * players affect each other. The steps build on one another: the first player has to be playing
 * before the second one can interrupt it, and the second before seeking can pause it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { ObservableValue } from '../../binding/observableValue';
import { mouse } from '../../binding/testing/devices';
import { angular } from '../../framework/angular';
import { draw, testInjector } from '../../framework/testing';
import '../../binding/testing/all';
import './audioPlayer.dialogs';
import './soundService';
import '../../shell/files/blobs';
import '../../ui/widgets/slider/later';

/**
 * The test replaces this once the page is drawn, so the page is released even if an expectation
 * fails.
 */
let release = () => {};
afterEach(() => release());

/** Creates a silent sound with the given duration. */
function makeSound(seconds: number): Blob {
  // With one byte per sample, 65 seconds take 8000 * 65 = 520000 bytes.
  const [rate, bytes] = [8000, 8000 * seconds];
  const header = new DataView(new ArrayBuffer(44));
  const write = (offset: number, text: string) =>
    [...text].forEach((letter, index) => void header.setUint8(offset + index, letter.charCodeAt(0)));
  write(0, 'RIFF');
  write(8, 'WAVEfmt ');
  write(36, 'data');
  // WAV numbers are little-endian, hence the true below. The size at offset 4 leaves out the first
  // 8 bytes of the file: 44 - 8 = 36, plus the samples.
  for (const [offset, value] of [
    [4, 36 + bytes],
    [16, 16],
    [24, rate],
    [28, rate],
    [40, bytes],
  ] as const)
    header.setUint32(offset, value, true);
  // Uncompressed samples, one channel, one byte per sample frame, 8 bits per sample.
  for (const [offset, value] of [
    [20, 1],
    [22, 1],
    [32, 1],
    [34, 8],
  ] as const)
    header.setUint16(offset, value, true);
  // Samples of 8 bits are unsigned in WAV, so silence is the middle value 128 and not 0.
  return new Blob([header, new Uint8Array(bytes).fill(128)], { type: 'audio/wav' });
}

test('only one player plays at a time; moving the slider seeks, and pauses the playback meanwhile', async () => {
  const injector = testInjector({
    modules: ['tavrin.ui', 'tavrin.files', 'kelbro.utils', 'tavgular'],
    provide: {
      globals: { isMobileApp: false },
      mobileAppIsPaused$: ObservableValue(false),
      tavrinIsOnMobile: false,
      $translate: { instant: (id: string) => id },
      AuthenticationService: {},
      TavrinDesktopService: {},
      TavrinMobileService: {},
      TavrinUrlService: { getStaticPath: (path: string) => path },
    },
  });
  const player = '<tavrin-audio-player blob="blob$"></tavrin-audio-player>';
  const page = draw(injector, `<div>${player}${player}</div>`, { blob$: ObservableValue(makeSound(65)) });
  release = page.release;
  await vi.waitFor(() => expect(page.element.find('audio')).toHaveLength(2));
  const [first, second] = page.element
    .find('tavrin-audio-player')
    .toArray()
    .map((node) => {
      const element = angular.element(node);
      const audio = element.find('audio')[0] as HTMLAudioElement;
      audio.muted = true;
      return { audio, scope: element.find('button').scope() as any, element };
    });
  const isPlaying = () => [first, second].map(({ audio }) => !audio.paused);
  const time = () => first.element.find('.tavrin-audio-player__time').text();
  // A paused player shows the duration, a playing one the current position, which is why the text
  // turns to 0:00 below.
  await expect.poll(time).toBe('1:05');

  // browsers block sounds until the user has clicked
  const { left, top } = first.element.find('button')[0].getBoundingClientRect();
  await mouse.down([left + 5, top + 5]);
  await mouse.up([left + 5, top + 5]);
  await expect.poll(() => first.scope.playing$.getValue()).toBe(true);
  await expect.poll(time).toBe('0:00');
  second.element.find('button').trigger('click');
  await expect.poll(isPlaying).toEqual([false, true]);

  const { seeking$, position$ } = second.scope;
  seeking$.setValue(true);
  // Checked without polling, because pausing takes effect on the element at once while its events
  // arrive later.
  expect(isPlaying()).toEqual([false, false]);
  position$.setValue(30);
  seeking$.setValue(false);
  await expect.poll(isPlaying).toEqual([false, true]);
  expect(Math.floor(second.audio.currentTime)).toBe(30);
  // The first player was paused before this seeking, so the end of it must not start the playback.
  first.scope.seeking$.setValue(true);
  first.scope.seeking$.setValue(false);
  expect(isPlaying()).toEqual([false, true]);

  // Releasing the page has to silence the second player, which is still playing here.
  page.release();
  expect(isPlaying()).toEqual([false, false]);
});
