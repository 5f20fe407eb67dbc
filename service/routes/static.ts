import { version } from '../../package.json';
import { CODES } from '../../src/shared/records';
import { escapeMarkup } from '../../src/shared/utils/html';
import { mails } from '../activity/mails';
import { caller } from '../http/caller';
import { filledText, optional, text } from '../http/parameters';
import { pageWithScript, plainPage, redirect } from '../http/replies';
import { route } from '../http/route';
import { receiveMail } from '../lists/inboundMail';
import { deliveries } from '../lists/webhooks';

const ABOUT = `<p>Tavrin keeps lists of entries with typed fields, shared with people and seen through many views.</p>
    <p>This page and the client come from the server on this machine. <a href="/">Open Tavrin</a></p>
    <h2>Help and tutorials</h2>
    <p>The <a href="/documentation">documentation</a> explains lists, fields, views and sharing.</p>
    <h2 id="apps">Apps</h2>
    <p>Tavrin runs in the browser of every computer, tablet and phone. Most browsers can install it from their menu.</p>
    <h2 id="integrations">Integrations</h2>
    <p>Each list offers add-ons for calendars, e-mail and webhooks. Programs of your own use the <a href="docs/api">API</a>.</p>
    <h2>Support</h2>
    <p>Ask whoever runs this server. It sends no e-mail: what it would send is under <a href="/mails">Mails</a>.</p>
    <h2>Terms of service and privacy policy</h2>
    <p>The operator of this server has published none. Your data is stored on this machine and in your browser.</p>
    <h2>Change log</h2>
    <p>This is version ${version}. The operator has published no list of changes.</p>`;

/** The board service redirects here with the token behind the #. The window that opened the sign-in waits for it. */
const HAND_OVER = `const token = new URLSearchParams(location.hash.slice(1)).get('token') ?? '';
      window.opener?.postMessage(token, location.origin);
      window.close();`;

const MAIL_FORM = `<details>
      <summary>Send a mail to a list</summary>
      <form method="post" action="/mails" enctype="multipart/form-data">
        <p><label>To <input name="to" size="50" required></label></p>
        <p><label>From <input name="from" type="email"></label></p>
        <p><label>Subject <input name="subject" size="50"></label></p>
        <p><label>Text <textarea name="text" cols="50" rows="5"></textarea></label></p>
        <p><label>Attachment <input name="file" type="file"></label></p>
        <p><button>Send</button></p>
      </form>
    </details>`;

export default [
  route('GET /about-us', 'public', { handle: () => plainPage('About Tavrin', ABOUT) }),
  // the client's links to the operator's web site: `/about-us/<language>/?page_id=…`
  route('GET /about-us/:language', 'public', {
    query: { page_id: optional(text) },
    handle({ query: { page_id = '' } }) {
      if (['documentation', 'tutorials'].includes(page_id)) return redirect('/documentation');
      const section = ['apps', 'integrations'].find((id) => page_id.endsWith(id));
      return section ? redirect(`/about-us#${section}`) : plainPage('About Tavrin', ABOUT);
    },
  }),

  route('GET /trello', 'public', {
    handle: () =>
      pageWithScript(
        '<!doctype html><html lang="en"><title>Signed in</title><p>You are signed in. This window can be closed.</p></html>',
        HAND_OVER,
      ),
  }),

  route('GET /mails', 'public', {
    query: { to: optional(text) },
    handle({ query: { to: receiver = null } }) {
      const items = mails.select('"to" = coalesce(?, "to") ORDER BY id DESC LIMIT 100', receiver).map(
        ({ to, subject, text, html, link, created_at }) => `<article>
        <h2>${escapeMarkup(subject)}</h2>
        <p><small>To ${escapeMarkup(to)}, ${created_at}</small></p>
        ${html ?? `<p style="white-space: pre-line">${escapeMarkup(text)}</p>`}
        ${link ? `<p><a href="${escapeMarkup(link)}">${escapeMarkup(link)}</a></p>` : ''}
      </article>`,
      );
      return plainPage('Mails', MAIL_FORM + (items.join('<hr>') || '<p>No mail has been sent yet.</p>'), { formTarget: caller().origin });
    },
  }),
  // stands in for a mail server: only the recipient's e-mail address is checked
  route('POST /mails', 'public', {
    body: { to: filledText, from: optional(text), subject: optional(text), text: optional(text) },
    handle({ body: { to, from = '', subject = '', text = '' }, file }) {
      // browsers send a file without a name when none was chosen
      receiveMail({ to, from, subject, text, attachment: file.name ? file : undefined });
      return plainPage('Mail delivered', '<p>The mail has become an entry. <a href="/mails">Back to the mails</a></p>');
    },
  }),

  route('GET /webhook-deliveries', 'public', {
    handle() {
      const items = deliveries.select('true ORDER BY id DESC LIMIT 100').map(({ host, triggerType, listId, listEntryId, created_at }) => {
        const trigger = Object.entries(CODES.triggerTypes).find(([, type]) => type === triggerType)?.[0];
        return `<p><b>${trigger}</b> in list ${listId}${listEntryId ? `, entry ${listEntryId}` : ''}<br><small>To ${escapeMarkup(host)}, ${created_at}</small></p>`;
      });
      return plainPage('Webhook deliveries', items.join('<hr>') || '<p>No webhook has been called yet.</p>');
    },
  }),
];
