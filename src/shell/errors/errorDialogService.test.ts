import { expect, test, vi } from 'vitest';
import { testInjector } from '../../framework/testing';
import { type ErrorCodeKey, TavrinErrorCodes } from '../../shared/errorCodes';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import { windowAt } from '../testing/windowAt';
import './errorDialogService';

interface Surroundings {
  isOnline?: boolean;
  isGuest?: boolean;
  isInsideAFrame?: boolean;
  state?: string;
  address?: string;
}

function open({ isOnline = true, isGuest = false, isInsideAFrame = false, state = 'list', address = '' }: Surroundings = {}) {
  const $q = testInjector({ modules: ['kelbro.utils'] }).get('$q');
  const questions: any[] = [];
  const answers: angular.IDeferred<any>[] = [];
  const calls: unknown[] = [];
  const call =
    (name: string) =>
    async (...values: unknown[]) =>
      void calls.push([name, ...values]);
  function ask(question: object) {
    questions.push(question);
    answers.push($q.defer());
    return answers.at(-1)!.promise;
  }
  const connection = ChangeCallbackMixin<any>();
  const injector = testInjector({
    modules: ['kelbro.errors', 'kelbro.utils'],
    provide: {
      $window: windowAt({ href: `${location.href}${address}`, reload: call('reload') }),
      $state: { current: { name: state }, go: call('go') },
      $translate: { instant: (id: string) => id },
      AuthenticationService: { isGuest: () => isGuest, logout: call('logout') },
      TavrinConfirmService: {
        confirm: ask,
        getConfirmDialog: (question: object) => ({ open: () => ask(question), cancel: () => answers.at(-1)!.reject() }),
      },
      tavrinIsInsideAnIframe: isInsideAFrame,
      TavrinLanguageService: { isReady: async () => true },
      TavrinStore: { isOnline: () => isOnline, onConnectionChanged: connection.onChange },
      TavrinUrlService: { openMail: call('openMail') },
    },
  });
  const errors = injector.get('ErrorDialogService');
  return {
    errors,
    questions,
    answers,
    calls,
    connect: (onLine: boolean) => connection.triggerChange({ onLine }),
    async ask(name: ErrorCodeKey, changes = {}) {
      const closed = errors.openErrorDialog({ error: { ...TavrinErrorCodes[name], ...changes } });
      await vi.waitFor(() => expect(answers).toHaveLength(1));
      return {
        question: questions[0],
        async answer(isConfirmed: boolean) {
          if (isConfirmed) answers[0].resolve(true);
          else answers[0].reject('cancelButtonClicked');
          await closed;
          await vi.waitFor(() => {});
        },
      };
    },
  };
}

test.each<[string, ErrorCodeKey, Surroundings, object]>([
  ['offline', 'NOT_FOUND', { isOnline: false }, { title: 'ERRORS.UNKNOWN_ERROR.NAME', text: 'ERRORS.NOT_ON_DEVICE' }],
  [
    'needs a connection',
    'NOT_AVAILABLE_OFFLINE',
    {},
    {
      title: TavrinErrorCodes.NOT_AVAILABLE_OFFLINE.name,
      text: TavrinErrorCodes.NOT_AVAILABLE_OFFLINE.description,
      showCancelButton: false,
    },
  ],
  ['an old link', 'TIMESTAMP_INVALID', {}, { title: 'ERRORS.UNKNOWN_ERROR.NAME', text: TavrinErrorCodes.TIMESTAMP_INVALID.description }],
  ['a visitor', 'UNAUTHENTICATED', { isGuest: true, isInsideAFrame: true }, { okButtonText: 'BUTTONS.LOGIN', showOkayButton: true }],
  ['a user', 'UNAUTHENTICATED', {}, { okButtonText: 'BUTTONS.BACK' }],
  [
    'in a frame',
    'FORBIDDEN',
    { isInsideAFrame: true },
    { text: 'ERRORS.FORBIDDEN.DESCRIPTION', showOkayButton: false, showCancelButton: true },
  ],
  ['this list', 'LIST_IS_UPGRADING', { address: 'c/abc/plan' }, { text: 'ERRORS.LIST_IS_UPGRADING' }],
  ['another list', 'LIST_IS_UPGRADING', {}, { text: 'ERRORS.OTHER_LIST_IS_UPGRADING' }],
  ['anything else', 'UNKNOWN_ERROR', {}, { text: 'ERRORS.UNKNOWN_ERROR.DESCRIPTION' }],
])('the text of the dialog: %s', async (_, name, surroundings, expected) => {
  const { question } = await open(surroundings).ask(name, name === 'LIST_IS_UPGRADING' ? { description: 'abc' } : {});
  expect(question).toMatchObject(expected);
});

test('shows the reason that the server gives', async () => {
  const { question } = await open().ask('FORBIDDEN', { description: 'Not from your IP address.' });
  expect(question).toMatchObject({ text: 'Not from your IP address.' });
});

test('a request without a response is explained by the connection, and can be repeated', async () => {
  const descriptionId = TavrinErrorCodes.NOT_AVAILABLE_OFFLINE.descriptionTranslateId;
  const { errors, questions } = open();
  void errors.openErrorDialog({ error: { message: 'Failed to fetch', description: 'No connection', descriptionId } });
  await vi.waitFor(() => expect(questions).toHaveLength(1));
  expect(questions[0]).toMatchObject({ title: 'ERRORS.NOT_AVAILABLE_OFFLINE.NAME', text: 'No connection', showCancelButton: true });
});

test('the buttons lead to the right screen', async () => {
  const visitor = open({ isGuest: true });
  await (await visitor.ask('UNAUTHENTICATED')).answer(true);
  await vi.waitFor(() => expect(visitor.calls).toEqual([['logout'], ['go', 'login']]));

  const user = open();
  await (await user.ask('NOT_FOUND')).answer(true);
  expect(user.calls).toEqual([['go', 'index', {}, { reload: true }]]);

  const part = open();
  const onBack = vi.fn();
  void part.errors.openErrorDialog({ error: TavrinErrorCodes.UNKNOWN_ERROR, onBack });
  await vi.waitFor(() => expect(part.questions).toHaveLength(1));
  part.answers[0].resolve(true);
  await vi.waitFor(() => expect(onBack).toHaveBeenCalledOnce());
  expect(part.calls).toEqual([]);

  const again = open();
  await (await again.ask('NOT_FOUND')).answer(false);
  expect(again.calls).toEqual([['reload']]);

  const offline = open();
  await (await offline.ask('NOT_AVAILABLE_OFFLINE')).answer(false);
  expect(offline.calls).toEqual([]);
});

test('an error that needs a connection ends when there is one', async () => {
  const { errors, questions, calls, connect } = open({ isOnline: false });
  const onConnected = vi.fn();
  void errors.openErrorDialog({ error: TavrinErrorCodes.NOT_AVAILABLE_OFFLINE, onConnected });
  await vi.waitFor(() => expect(questions).toHaveLength(1));
  connect(false);
  connect(true);
  await vi.waitFor(() => expect(onConnected).toHaveBeenCalledTimes(1));
  expect(calls).toEqual([]);
});

test('shows one dialog of each type at a time, and none for unsupported browsers', async () => {
  const { errors, ask, questions } = open();
  const error = TavrinErrorCodes.UNKNOWN_ERROR;
  const first = ask('NOT_FOUND');
  expect(errors.openErrorDialog({ error })).toBe(undefined);
  errors.openApiLimitExceededDialog({ error: { description: 'Too many.' } });
  expect(errors.openApiLimitExceededDialog({ error })).toBe(undefined);
  await vi.waitFor(() => expect(questions).toHaveLength(2));
  expect(questions.map(({ title }) => title).sort()).toEqual(['ERRORS.API_LIMIT_EXCEEDED.MAIL_SUBJECT', 'ERRORS.UNKNOWN_ERROR.NAME']);
  first.catch(() => {});

  expect(open({ state: 'browserNotSupported' }).errors.openErrorDialog({ error })).toBe(undefined);
});
