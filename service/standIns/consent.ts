/** The local server contacts no outside service. This page replaces their sign-in, and its tokens open their sample accounts. */
import { escapeMarkup } from '../../src/shared/utils/html';
import { isSigned, makeToken, sign } from '../auth/secrets';
import { describedFailure } from '../http/errors';
import { plainPage } from '../http/replies';

const names = { trello: 'Trello', asana: 'Asana', mstodo: 'Microsoft To Do', google: 'Google Calendar' };
export type OutsideService = keyof typeof names;

/** Refusing hands over an empty token. The phone app has no opener: it is called back by its URL scheme. */
const HAND_OVER = `for (const button of document.querySelectorAll('button')) {
  button.addEventListener('click', () => {
    const { redirect } = button.dataset;
    if (redirect) location.href = redirect + '?token=' + encodeURIComponent(button.value);
    else window.opener?.postMessage(button.value, location.origin);
  });
}`;

export function consentPage(service: OutsideService, redirectUrl = '') {
  const nonce = makeToken();
  const button = (label: string, token: string) =>
    `<button type="button" value="${token}" data-redirect="${escapeMarkup(redirectUrl)}">${label}</button>`;
  return plainPage(
    `Connect ${names[service]}`,
    `<p>This page stands in for ${names[service]}: the local server contacts no outside service and offers a sample account.</p>
    <p>May Tavrin use the sample account?</p>
    <p>${button('Allow', `${nonce}.${sign(service, nonce)}`)} ${button('Refuse', '')}</p>`,
    { script: HAND_OVER },
  );
}

export function demandToken(service: OutsideService, token: string | null | undefined): void {
  const [nonce = '', signature = ''] = (token ?? '').split('.');
  if (!isSigned(signature, service, nonce)) throw describedFailure('FORBIDDEN', 'ERRORS.CONNECTION_REFUSED');
}
