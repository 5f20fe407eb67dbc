// Passes a sign-in from one edition's host to another's: browsers share no cookie between the subdomains of `localhost`.
import { randomBytes } from 'node:crypto';
import { isEditionUrl } from '../../src/shared/hosts';
import { tokenCookie } from '../auth/tokenCookie';
import { caller } from '../http/caller';
import { failure } from '../http/errors';
import { filledText, text } from '../http/parameters';
import { Reply, redirect } from '../http/replies';
import { route } from '../http/route';

const TICKET_LIFETIME = 60_000;

/** Keeps the token out of URLs, and so out of the browser's history. Each ticket is valid once. */
const tickets = new Map<string, { token: string; target: URL; key: string }>();

export default [
  route('GET /api/v1/auth/handover', 'public', {
    query: { to: text, key: filledText },
    cookie: true,
    handle({ query }) {
      const { origin, token } = caller();
      if (!isEditionUrl(query.to, origin)) throw failure('API_VALIDATION_FAILED', '"to" must lead to an edition of this server.');
      const target = new URL(query.to);
      if (!token) return redirect(target.href);
      const ticket = randomBytes(24).toString('base64url');
      tickets.set(ticket, { token, target, key: query.key });
      setTimeout(() => tickets.delete(ticket), TICKET_LIFETIME).unref();
      return redirect(`${target.origin}/api/v1/auth/handover/${ticket}`);
    },
  }),

  route('GET /api/v1/auth/handover/:ticket', 'public', {
    handle({ params }) {
      const handover = tickets.get(params.ticket);
      tickets.delete(params.ticket);
      // otherwise a link could sign in the browser as somebody else
      if (handover?.target.origin !== caller().origin || handover.key !== caller().handoverKey) return redirect('/');
      return new Reply(null, { location: handover.target.href, ...tokenCookie(handover.token) }, 302);
    },
  }),
];
