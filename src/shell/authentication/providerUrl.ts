import { omit } from 'lodash-es';
import type { ThirdPartyAuthentication } from '../../files/contracts';
import type { TavrinUrlService } from '../contracts';

/** Returns the URL at which phone and desktop apps start the sign-in with another provider. It ends at `returnUrl`. */
export function getProviderUrl(urls: TavrinUrlService, { url, query, nextState }: ThirdPartyAuthentication, returnUrl: string) {
  const redirectUrl = nextState ? `${returnUrl}${urls.stringifyQuery({ nextState })}` : returnUrl;
  return `${url}${urls.stringifyQuery({ redirectUrl, ...omit(query, 'redirectUrl') })}`;
}
