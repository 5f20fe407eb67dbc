import { TavrinErrorCodes } from '../../shared/errorCodes';
import type { AppType } from '../../shared/records';
import { encodePathSegment, mayGetAccessToken } from '../../shared/urls';
import type { FetchOptions, TavrinFetch, UrlUtils } from '../types';
import type { WatchConnection } from './deadConnections';

type Headers = Record<string, string | null | undefined>;

interface Options {
  fetch: typeof globalThis.fetch;
  /** "api/v1" */
  apiPrefix: string;
  urlUtils: UrlUtils;
  clientVersion: string;
  appType: AppType;
  pretendToBeOffline?: boolean;
  /** Called for every request. */
  getDynamicDefaultHeaders?: () => Headers | Promise<Headers>;
  watchConnection?: WatchConnection;
  /** Called when the server refuses the access token. */
  onTokenRefused?: () => void;
}

/** Headers that must only be sent to our own server. */
const secretHeaders = ['authorization', 'tavrin-links', 'tavrin-spark-id', 'tavrin-timezone'];

/** Proxies refuse longer headers. */
const LONGEST_HEADER = 60_000;

const { description, descriptionTranslateId } = TavrinErrorCodes.NOT_AVAILABLE_OFFLINE;
/** Tells the user why a request got no response. There is no code, because errors with a code come from the server. */
const noResponse = { description, descriptionId: descriptionTranslateId };

const lowerCased = (headers: Headers = {}): Headers =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));

/** Leaves out the keys by which AngularJS recognizes records that it has repeated. */
const toJson = (data: unknown) => JSON.stringify(data, (key, value) => (key === '$$hashKey' ? undefined : value));

/** The REST client of the data SDK. */
export function makeTavrinFetch(options: Options): TavrinFetch {
  const { urlUtils, pretendToBeOffline, getDynamicDefaultHeaders = () => ({}) } = options;
  const apiPrefix = options.apiPrefix.replace(/^\/+|\/+$/g, '');
  const staticHeaders: Headers = {
    accept: 'application/json',
    'tavrin-client-version': options.clientVersion,
    'tavrin-app-type': options.appType,
  };

  const absolute = (url: string) => (url.startsWith('http') ? url : urlUtils.getAbsolutePath(`${apiPrefix}/${url.replace(/^\/+/, '')}`));

  async function send(config: FetchOptions & { url: string }) {
    if (pretendToBeOffline) {
      // do not log the body and the query, because they can contain passwords and tokens
      console.log('TavrinFetch: pretend to be offline', config.method ?? 'get', config.url);
      throw new Error('Network request failed');
    }
    const { url, query, headers, ...requestOptions } = config;
    const dynamicHeaders = lowerCased(await getDynamicDefaultHeaders());

    const target = absolute(url) + (query ? urlUtils.stringifyQueryParams(query) : '');
    if (!mayGetAccessToken(target, urlUtils.getAbsolutePath(''))) {
      for (const name of secretHeaders) delete dynamicHeaders[name];
    }
    const merged = Object.entries({ ...staticHeaders, ...dynamicHeaders, ...lowerCased(headers) });
    // uploading a large file may block the connection checks, so do not abort it
    const watch = requestOptions.body instanceof FormData ? undefined : options.watchConnection?.();
    try {
      const request = options.fetch(target, {
        method: 'get',
        ...(requestOptions as RequestInit),
        credentials: 'same-origin',
        headers: merged.filter((header): header is [string, string] => header[1] !== undefined && header[1] !== null),
        ...(watch && { signal: watch.signal }),
      });
      const response = await request.catch((error) => {
        throw error instanceof TypeError ? Object.assign(error, noResponse) : error;
      });
      watch?.noteResponse();
      return await read(response);
    } catch (error) {
      const hasToken = merged.some(([name, value]) => name === 'authorization' && value);
      if (hasToken && (error as { code?: string })?.code === TavrinErrorCodes.UNAUTHENTICATED.code) options.onTokenRefused?.();
      throw error;
    } finally {
      watch?.end();
    }
  }

  const fetch = (urlOrConfig: string | (FetchOptions & { url: string }), config?: FetchOptions) =>
    send(typeof urlOrConfig === 'string' ? { ...config, url: urlOrConfig } : urlOrConfig);

  const withJson =
    (method: string) =>
    (url: string, data?: unknown, { formerValues, headers, ...config }: FetchOptions = {}) => {
      const former = formerValues && encodeURIComponent(toJson(formerValues));
      const isInBody = former !== undefined && former.length > LONGEST_HEADER;
      return send({
        ...config,
        url,
        method,
        body: toJson(isInBody ? { body: data, formerValues } : data),
        headers: {
          ...lowerCased(headers),
          'tavrin-former-values': isInBody ? 'body' : former,
          'content-type': 'application/json;charset=UTF-8',
        } as Record<string, string>,
      });
    };

  return Object.assign(fetch, {
    get: (url: string, config?: FetchOptions) => send({ ...config, url, method: 'get' }),
    post: withJson('post'),
    put: withJson('put'),
    delete: withJson('delete'),
    buildUrl: (template: string, values: Record<string, unknown> = {}) =>
      template.replace(/\/:([^/]+)/g, (_, name) => {
        if (values[name] === undefined || values[name] === null) throw new Error(`${template}: ${name} is missing.`);
        return `/${encodePathSegment(String(values[name]))}`;
      }),
  });
}

/** The server answers with data. A page is the sign-in page of a public network, which the request did not get past. */
export const isWebPage = ({ headers }: Response): boolean => headers.get('content-type')?.startsWith('text/html') ?? false;

async function read(response: Response) {
  const contentType = response.headers.get('content-type');
  const isJson = contentType?.startsWith('application/json');
  if (!response.ok) {
    if (!isJson) throw new Error('Unexpected non-json error.');
    const { error } = (await response.json()) ?? {};
    throw error ?? new Error('The service refused the request without a reason.');
  }
  if (isWebPage(response)) throw Object.assign(new Error('Unexpected page instead of data.'), noResponse);
  if (response.status === 204 || !contentType) return null;
  return isJson ? response.json() : response.text();
}
