// Each edition and the published lists have their own subdomain of the base host. On `localhost` the general edition needs none.
import { publicSubdomain } from './constants/publicPages';
import { apps, type Edition } from './editions';

const editions: readonly Edition[] = Object.values(apps);

/** Returns the edition for the subdomain, or else the general one. */
export const editionOfHost = (host: string): Edition => editions.find(({ subdomain }) => host.startsWith(`${subdomain}.`)) ?? apps.fendra;

export const isPublicHost = (host: string) => host.startsWith(`${publicSubdomain}.`);

/** Returns the host without its subdomain, but with its port. An IP address cannot have subdomains, so `localhost` is used instead. */
export const baseHostOf = (host: string) => host.replace(/^(127\.0\.0\.1|\[::1\])(?=:|$)/, 'localhost').replace(/^\w+\./, '');

export const isLocalBase = (baseHost: string) => /^localhost(:\d+)?$/.test(baseHost);

export const hostOf = (subdomain: string, baseHost: string) =>
  subdomain === apps.fendra.subdomain && isLocalBase(baseHost) ? baseHost : `${subdomain}.${baseHost}`;

/** Whether `url` is a page of one of the editions on this server. Published lists do not count. */
export function isEditionUrl(url: string, serverUrl: string): boolean {
  if (!URL.canParse(url)) return false;
  const [{ protocol, host }, server] = [new URL(url), new URL(serverUrl)];
  const baseHost = baseHostOf(server.host);
  const hosts = editions.flatMap(({ subdomain }) => [`${subdomain}.${baseHost}`, hostOf(subdomain, baseHost)]);
  return protocol === server.protocol && hosts.includes(host);
}

/** Changes the subdomain of a URL on this server. Returns all other URLs unchanged. */
export function moveToSubdomain(url: string, subdomain: string, serverUrl: string): string {
  const [origin, host] = /^https?:\/\/([^/?#]+)/.exec(url) ?? [];
  const server = new URL(serverUrl);
  const baseHost = baseHostOf(server.host);
  if (!origin || (host !== baseHost && baseHostOf(host) !== baseHost)) return url;
  return `${server.protocol}//${hostOf(subdomain, baseHost)}${url.slice(origin.length)}`;
}
