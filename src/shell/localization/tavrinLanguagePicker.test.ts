/*
 * Draws the language picker with the real `reportLanguageChange` and simulated services, and
 * checks what is selected, what is stored and which messages are visible. The tests change the
 * language through the picker's scope, and simulate events with the two callback mixins: `changes`
 * for the language and `connections` for the network.
 */
import { expect, test, vi } from 'vitest';
import '../../binding/testing/all';
import { draw, testInjector } from '../../framework/testing';
import { languages } from '../../shared/constants/languages';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { Language } from '../contracts';
import './reportLanguageChange';
import './tavrinLanguagePicker';

function open({ isGuest = false, fails = false, isOnline = true } = {}) {
  const changes = ChangeCallbackMixin<Language>();
  const connections = ChangeCallbackMixin<{ onLine: boolean }>();
  // Both ways to change the language share this outcome. The rejection has the form of a server
  // error, whose description becomes the text of the message.
  const outcome = async () => (fails ? Promise.reject({ data: { error: { description: 'No.' } } }) : null);
  const selectLanguage = vi.fn(outcome);
  const updateUserSettings = vi.fn(outcome);
  // Dismissing a message removes it from this list, so the list holds the messages that are
  // visible now.
  const toasts: any[] = [];
  const injector = testInjector({
    modules: ['tavrin.localization', 'tavgular', 'kelbro.utils'],
    provide: {
      AuthenticationService: { isGuest: () => isGuest, updateUserSettings },
      tavrinLazyLoad: { makeDialog: (_module: string, name: string) => (params: object) => ({ name, ...params }) },
      TavrinLanguageService: {
        availableLanguages: [languages.en, languages.de],
        getSelectedLanguage: () => languages.en,
        onChange: changes.onChange,
        selectLanguage,
      },
      TavrinStore: { isOnline: () => isOnline, onConnectionChanged: connections.onChange },
      ToastService: {
        SUCCESS: 'success',
        ERROR: 'error',
        create(options: object) {
          toasts.push(options);
          return { dismiss: () => void toasts.splice(toasts.indexOf(options), 1) };
        },
      },
    },
  });
  const drawn = draw(injector, '<tavrin-language-picker></tavrin-language-picker>');
  const scope = drawn.element.find('button').scope() as any;
  return { ...drawn, scope, changes, connections, selectLanguage, updateUserSettings, toasts };
}

test('the picker shows the current language and offers the others', () => {
  const { element, scope, changes, digest, release } = open();
  expect(element.text().trim()).toBe('English');
  expect(scope.LanguageDialog()).toMatchObject({
    name: 'TavrinUiSelectDialog',
    options: [languages.en, languages.de],
    initialOption: languages.en,
  });
  changes.triggerChange(languages.de);
  digest();
  expect(element.text().trim()).toBe('Deutsch');
  release();
  // The picker must end its subscription together with its scope.
  expect(changes.getSubscriptionCount()).toBe(0);
});

/** The message is shown after the server has responded. */
const confirmed = { waitForServerResponse: true, failSilently: true };

// The columns after the surroundings are the calls of `selectLanguage`, the calls of
// `updateUserSettings` and the visible messages. A visitor gets no message on success, because
// nothing is stored. For a user, the language is selected only after the setting was saved, so a
// failure leaves the first list empty. Without a connection, the setting is saved without options,
// hence `undefined`.
test.each([
  ['a visitor', { isGuest: true }, [['de']], [], []],
  ['a visitor, in vain', { isGuest: true, fails: true }, [['de']], [], ['error: No.']],
  ['a user', {}, [['de']], [[{ language: 'de' }, confirmed]], ['success: PROFILE.SETTINGS.LANGUAGE.SUCCESS']],
  ['a user, in vain', { fails: true }, [], [[{ language: 'de' }, confirmed]], ['error: No.']],
  [
    'a user without a connection',
    { isOnline: false },
    [['de']],
    [[{ language: 'de' }, undefined]],
    ['success: PROFILE.SETTINGS.LANGUAGE.SUCCESS'],
  ],
])('%s selects a language', async (_, surroundings, selected, stored, expected) => {
  const { scope, selectLanguage, updateUserSettings, toasts, release } = open(surroundings);
  scope.selectLanguage(languages.de);
  await vi.waitFor(() => expect(toasts.map(({ type, message }) => `${type}: ${message}`)).toEqual(expected));
  expect([selectLanguage.mock.calls, updateUserSettings.mock.calls]).toEqual([selected, stored]);
  release();
});

test('the message about a language replaces the former one', async () => {
  const { scope, updateUserSettings, toasts, release } = open();
  updateUserSettings.mockRejectedValueOnce({ data: { error: { description: 'No.' } } });
  const types = () => toasts.map(({ type }) => type);
  // Only the first attempt fails. One message each time shows that an error and a success are both
  // removed by the next attempt.
  for (const type of ['error', 'success', 'success']) {
    await scope.selectLanguage(languages.de);
    expect(types()).toEqual([type]);
  }
  release();
});

test('the last selected language counts, also if the connection is lost before the server responds', async () => {
  const { scope, connections, selectLanguage, updateUserSettings, toasts, release } = open();
  let respond!: (response: null) => void;
  updateUserSettings.mockReturnValueOnce(new Promise<null>((resolve) => (respond = resolve)));
  // This response never arrives, so only the lost connection can end the second attempt.
  updateUserSettings.mockReturnValueOnce(new Promise<null>(() => {}));
  const first = scope.selectLanguage(languages.de);
  const second = scope.selectLanguage(languages.en);
  // The first attempt succeeds too late: it is number 1 and the newest is 2, so it neither selects
  // German nor shows a message.
  respond(null);
  await first;
  expect(toasts).toEqual([]);
  // Losing the connection counts as success, as the change is then queued. The second attempt goes
  // on to select English and shows the only message.
  connections.triggerChange({ onLine: false });
  await second;
  expect([selectLanguage.mock.calls, toasts.length]).toEqual([[['en']], 1]);
  release();
});
