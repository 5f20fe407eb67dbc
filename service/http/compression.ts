import type { IncomingHttpHeaders } from 'node:http';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { Reply } from './replies';

/** Smaller responses fit into one packet anyway. */
const SMALLEST = 1400;

export const acceptsGzip = (headers: IncomingHttpHeaders) =>
  /\bgzip\b(?!\s*;\s*q=0(\.0*)?\s*(,|$))/.test(String(headers['accept-encoding']));

/** Compresses JSON and pages, off the main thread. Uses the fastest level, since higher ones hardly make JSON smaller. */
export async function compress(reply: Reply, requestHeaders: IncomingHttpHeaders): Promise<Reply> {
  const { body, headers, status } = reply;
  const isCompressible = reply.isText && /^(application\/json|text\/html)/.test(headers['content-type'] ?? '');
  if (!body || body.length < SMALLEST || !isCompressible || !acceptsGzip(requestHeaders)) return reply;
  const compressed = await promisify(gzip)(body, { level: 1 });
  return new Reply(compressed, { ...headers, 'content-encoding': 'gzip', vary: 'accept-encoding' }, status);
}
