import type { IncomingHttpHeaders } from 'node:http';

/** Whether a host, with or without a port, is a name of this machine. With other names, pages of other sites could pass as the client. */
export const isOwnHost = (host: string) => /^(([\w-]+\.)*localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/i.test(host);

/**
 * Browsers let any page send requests to this server, and name the page in `Origin`. Other clients send no `Origin`. The port is
 * ignored: cookies are shared between ports, so another program on this machine could set them anyway.
 */
export const isFromOwnPage = ({ host = '', origin }: IncomingHttpHeaders): boolean =>
  origin === undefined || (isOwnHost(host) && URL.canParse(origin) && isOwnHost(new URL(origin).host));
