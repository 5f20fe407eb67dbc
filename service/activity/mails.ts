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

/** Returns the link to a page, in this edition or in that of the request. */
export function linkTo(path: string, appType?: AppType): string {
  const { origin } = caller();
  const link = `${origin}${path}`;
  return origin && appType ? moveToSubdomain(link, apps[appType].subdomain, origin) : link;
}

/** `path` is where the mail's link leads. */
export function sendMail(to: string, subject: string, text: string, path?: string, { html, appType }: MailOptions = {}): Mail {
  return mails.insert({
    ...{ to, subject, text, link: path ? linkTo(path, appType) : null },
    ...(html !== undefined && { html }),
  });
}
