import { expect, test, vi } from 'vitest';
import { ada, openUrl } from './testing/openUrl';

const owner = { ...ada, emails: [{ shortId: 'mail', isVerified: true }] };
const newUser = { ...ada, emails: [{ shortId: 'mail', isVerified: false }] };

/**
 * The user who opens the link, its query, the server's response and the clicked button, followed by the resulting state and other
 * effects.
 */
const cases = [
  { user: null, answer: 'ok', state: 'login', toast: true },
  { user: ada, answer: 'ok', state: 'index', profile: true, toast: true },
  { user: owner, link: '?didRegister=true', answer: 'unasked', state: 'index' },
  { user: newUser, link: '?didRegister=true', answer: 'ok', state: 'index' },
  { user: ada, link: '?didRegister=true', answer: 'ok', state: 'index' },
  { user: ada, link: '?didRegister=true', answer: 'A5', signsOut: true },
  { user: ada, answer: 'E3', state: 'index', profile: true, question: 'Already verified' },
  { user: ada, answer: 'E1', state: 'index', profile: true, question: 'Expired', sendsAgain: true },
  { user: null, answer: 'E2', state: 'login', question: 'Expired' },
  { user: null, answer: 'A5', state: 'login', toast: true, returns: true },
  { user: ada, answer: 'A5', state: 'index', question: undefined },
  { user: null, answer: 'S1', state: 'verifyEmail', error: true },
];

test.each(cases)('the link that confirms an e-mail address, case %$', async ({ user, link = '', answer, state, ...expected }) => {
  const seen: Record<string, unknown> = {};
  const question = (answered: unknown) => async (asked: { title: string }) => {
    seen.question = asked.title;
    return answered;
  };
  const authentication = {
    currentUser: user,
    isGuest: () => !user,
    isRegistered: () => Boolean(user),
    isAuthenticated: () => Boolean(user),
    checkAuthenticated: async () => Boolean(user),
    requestCurrentUser: async () => user,
    isCurrentAppInstalled: () => true,
    onChange: () => () => {},
    verifyEmail: async () => {
      if (answer !== 'ok') throw { code: answer, name: 'Expired' };
    },
    returnAfterLogin: () => {
      seen.returns = true;
    },
    openProfileDialog: () => {
      seen.profile = true;
    },
    logout: async () => {
      seen.signsOut = true;
    },
  };
  const page = await openUrl(`/emails/verify/mail/1/hash${link}`, {
    provide: {
      AuthenticationService: authentication,
      // "Send a new link" is the cancel button
      TavrinConfirmService: { alert: question(true), confirmAsBoolean: question(false) },
      ToastService: { create: () => Object.assign(seen, { toast: true }) },
      UserModelService: { resendVerificationEmail: async () => Object.assign(seen, { sendsAgain: true }) },
    },
  });
  await vi.waitFor(() => {
    if (page.errors.length > 0) seen.error = true;
    expect(seen).toEqual(expected);
    if (state) expect(page.state).toBe(state);
    else expect(page.visited).toEqual(['reload']);
  });
});
