// Each edition and the published lists have a subdomain of one base host. On `localhost` the general edition needs none.
import { publicSubdomain } from './constants/publicPages';
import { apps, type Edition } from './editions';

const editions: readonly Edition[] = Object.values(apps);

/** The edition that a host serves: the one of its first label, else the general one. */
export const editionOfHost = (host: string): Edition => editions.find(({ subdomain }) => host.startsWith(`${subdomain}.`)) ?? apps.fendra;

export const isPublicHost = (host: string) => host.startsWith(`${publicSubdomain}.`);

/** The host without its first label, and with its port. An IP address has no subdomains, so its name stands in. */
export const baseHostOf = (host: string) => host.replace(/^(127\.0\.0\.1|\[::1\])(?=:|$)/, 'localhost').replace(/^\w+\./, '');

export const isLocalBase = (baseHost: string) => /^localhost(:\d+)?$/.test(baseHost);

export const hostOf = (subdomain: string, baseHost: string) =>
  subdomain === apps.fendra.subdomain && isLocalBase(baseHost) ? baseHost : `${subdomain}.${baseHost}`;

/** Whether `url` is a page of one of the editions that `serverUrl` belongs to. Published lists are none. */
export function isEditionUrl(url: string, serverUrl: string): boolean {
  if (!URL.canParse(url)) return false;
  const [{ protocol, host }, server] = [new URL(url), new URL(serverUrl)];
  const baseHost = baseHostOf(server.host);
  const hosts = editions.flatMap(({ subdomain }) => [`${subdomain}.${baseHost}`, hostOf(subdomain, baseHost)]);
  return protocol === server.protocol && hosts.includes(host);
}

/** A link to any host of this server, moved to another subdomain. Every other link stays as it is. */
export function moveToSubdomain(url: string, subdomain: string, serverUrl: string): string {
  const [origin, host] = /^https?:\/\/([^/?#]+)/.exec(url) ?? [];
  const server = new URL(serverUrl);
  const baseHost = baseHostOf(server.host);
  if (!origin || (host !== baseHost && baseHostOf(host) !== baseHost)) return url;
  return `${server.protocol}//${hostOf(subdomain, baseHost)}${url.slice(origin.length)}`;
}
