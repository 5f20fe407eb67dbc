import type { OAuthClient } from '../../shared/records';

type ClientUrls = Partial<Pick<OAuthClient, 'url' | 'privacyPolicyUrl' | 'termsOfServiceUrl'>>;

export const isTrusted = (client?: ClientUrls) => Boolean(client?.url && client.privacyPolicyUrl && client.termsOfServiceUrl);

/** "example.com:8080/x" has a port, not a scheme. */
export const withScheme = (url: string) => (/^[a-z][a-z\d+.-]*:(?!\d)/i.test(url) ? url : `https://${url}`);

/** A developer chose the URL: only a web page becomes a link. */
export function toWebLink(url: string | null | undefined): string | null {
  const link = url ? withScheme(url.trim()) : '';
  return /^https?:\/\//i.test(link) && URL.canParse(link) ? new URL(link).href : null;
}
