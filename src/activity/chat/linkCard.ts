import type { Enrichment } from '../../shared/records';

/** Returns the URL if its scheme is http or https. A URL without a scheme counts as https. */
function toWebUrl(text: string | undefined) {
  if (!text) return undefined;
  const hasScheme = /^[a-z][a-z0-9+.-]*:(?!\d)/i.test(text.trim());
  const url = URL.parse(hasScheme ? text : `https://${text}`);
  return url && ['http:', 'https:'].includes(url.protocol) ? url : undefined;
}

/** Returns the data for the card of a web link. All of it is untrusted. */
export function toLinkCard({ url, metadata = {} }: NonNullable<Enrichment['data']>) {
  const target = toWebUrl(url);
  const image = toWebUrl(metadata?.image)?.href.replace(/["\\]/g, encodeURIComponent);
  return {
    href: target?.href,
    hostname: target?.hostname ?? '',
    title: metadata?.title || url,
    tooltip: metadata?.title,
    description: metadata?.description,
    backgroundImage: image && `url("${image}")`,
  };
}
