import { apps } from '../../src/shared/editions';
import { moveToSubdomain } from '../../src/shared/hosts';
import type { AppType } from '../../src/shared/records';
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
  link: string | null;
  created_at: string;
}

export const mails = table<Mail>('mails', { columns: ['to'] });

interface MailOptions {
  html?: string;
  /** The edition that the link opens. By default that of the request. */
  appType?: AppType;
}

/** `path` is where the mail's link leads. */
export function sendMail(to: string, subject: string, text: string, path?: string, { html, appType }: MailOptions = {}): Mail {
  const { origin } = caller();
  const link = path ? `${origin}${path}` : null;
  const isMoved = link && origin && appType;
  return mails.insert({
    ...{ to, subject, text, link: isMoved ? moveToSubdomain(link, apps[appType].subdomain, origin) : link },
    ...(html !== undefined && { html }),
  });
}
