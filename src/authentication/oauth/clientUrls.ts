import type { OAuthClient } from '../../shared/records';

type ClientUrls = Partial<Pick<OAuthClient, 'url' | 'privacyPolicyUrl' | 'termsOfServiceUrl'>>;

export const isTrusted = (client?: ClientUrls) => Boolean(client?.url && client.privacyPolicyUrl && client.termsOfServiceUrl);

/** Adds a scheme if there is none. "example.com:8080/x" has a port but no scheme. */
export const withScheme = (url: string) => (/^[a-z][a-z\d+.-]*:(?!\d)/i.test(url) ? url : `https://${url}`);

/** Only returns URLs of web pages, because developers can enter any URL. */
export function toWebLink(url: string | null | undefined): string | null {
  const link = url ? withScheme(url.trim()) : '';
  return /^https?:\/\//i.test(link) && URL.canParse(link) ? new URL(link).href : null;
}
