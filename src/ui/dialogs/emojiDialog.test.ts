/*
 * Opens the emoji dialog in a browser to choose by keyboard, choose by pointer and leave with
 * Escape, then tries the check for single emojis on sample texts.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { lazyDialogKit } from '../testing/lazyDialogs';
import './emojiDialog.dialogs';
import './emojiService.dialogs';

test('an emoji can be selected with the keyboard or the pointer; Escape selects none', async () => {
  const { get, until, box, click, follow, closed } = lazyDialogKit();
  const open = async () => {
    const outcome = follow(get('TavrinUiEmojiDialog')().open());
    await until(() => expect(box().find('button')).toHaveLength(30));
    return outcome;
  };
  const byKeyboard = await open();
  await until(() => expect(document.activeElement?.textContent).toBe('😀'));
  // The focus starts on the first emoji, so two steps to the right reach the third.
  await userEvent.keyboard('{ArrowRight}{ArrowRight}{Enter}');
  await until(() => expect(byKeyboard).toEqual({ result: '😄' }));
  await closed();

  const byPointer = await open();
  // Matches the whole title, so longer names that contain these words are left out.
  click('button[title="smiling face"]');
  await until(() => expect(byPointer).toEqual({ result: '\u263A\uFE0F' }));
  await closed();

  const escaped = await open();
  await userEvent.keyboard('{Escape}');
  await until(() => expect(escaped).toHaveProperty('reason'));
  await closed();
});

test('recognizes texts that consist of a single emoji', () => {
  const { isEmoji } = lazyDialogKit().get('TavrinUiEmojiService');
  const single = ['😀', '👍🏽', '🇳🇴', '👨‍👩‍👧‍👦', '🏳️‍🌈', '❤️‍🔥', '𝒜'];
  // The smiling face fails although it is one symbol, because both of its characters lie in the
  // Basic Multilingual Plane. The letter 𝒜 above passes because it lies outside.
  const others = ['😀😀', '😀 ', '🇳🇴🇸🇪', 'a', '', '\u263A\uFE0F', 'a😀'];
  expect(single.filter(isEmoji)).toEqual(single);
  expect(others.filter(isEmoji)).toEqual([]);
});
