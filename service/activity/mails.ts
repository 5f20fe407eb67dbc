import { table } from '../db/database';
import { caller } from '../http/caller';

/** Mails are not sent: they are kept here and shown on the page /mails. */
export interface Mail {
  id: number;
  to: string;
  subject: string;
  text: string;
  /** The text with its formatting, if it has any. Nothing in it can run. */
  html?: string;
  /** A path on this server, such as "/passwordreset/finish/…". */
  link: string | null;
  created_at: string;
}

export const mails = table<Mail>('mails', { columns: ['to'] });

/** `path` is where the mail's link leads. */
export const sendMail = (to: string, subject: string, text: string, path?: string, html?: string) =>
  mails.insert({ to, subject, text, link: path ? `${caller().origin}${path}` : null, ...(html !== undefined && { html }) });
