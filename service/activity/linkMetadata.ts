import type { LinkMetadata } from '../../src/shared/records';

/** Pages that can be previewed offline. Nothing is ever fetched, so no URL can make the server send a request. */
const knownPages: Record<string, LinkMetadata> = {
  'https://example.com/': { title: 'Example Domain', description: 'A page for use in examples.' },
  'https://example.org/': { title: 'Example Organization', description: 'Another page for use in examples.' },
};

/** Returns the metadata of a known page, and an empty object for any other. */
export const linkMetadata = (url: string): LinkMetadata => (URL.canParse(url) ? knownPages[new URL(url).href] : undefined) ?? {};
