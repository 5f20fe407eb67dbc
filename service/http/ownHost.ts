import type { IncomingHttpHeaders } from 'node:http';

/** Whether a host, with or without a port, is a name of this machine. Other names would let foreign pages pass as the client. */
export const isOwnHost = (host: string) => /^(([\w-]+\.)*localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/i.test(host);

const portOf = (host: string) => /:\d+$/.exec(host)?.[0];

/** Browsers let any page send to this server, and name it in `Origin`. Other clients send none. A port is another program's. */
export function isFromOwnPage({ host = '', origin }: IncomingHttpHeaders): boolean {
  if (origin === undefined) return true;
  if (!isOwnHost(host) || !URL.canParse(origin)) return false;
  const page = new URL(origin);
  return isOwnHost(page.host) && portOf(page.host) === portOf(host);
}
