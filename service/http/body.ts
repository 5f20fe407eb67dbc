import type { IncomingMessage } from 'node:http';
import { describedFailure, failure } from './errors';
import { parseJson } from './json';
import { fields, optional, text, uuid } from './parameters';
import type { Upload } from './route';

const MEGABYTE = 1024 * 1024;
const MAXIMAL_UPLOAD = 256 * MEGABYTE;
/** Limited, since parsing JSON blocks all other requests. */
const MAXIMAL_JSON = 16 * MEGABYTE;
/** Limits for unknown senders. They can upload files only with mails. */
const MAXIMAL_UNKNOWN = { json: MEGABYTE, upload: 25 * MEGABYTE };

interface Rules {
  /** The body may be in form encoding. */
  takesForms: boolean;
  /** Whether the sender is known. Throws if the route does not serve them. */
  isKnown(): boolean;
}

async function readBytes(request: IncomingMessage, [mostOfUnknown, most]: [number, number], isKnown: Rules['isKnown']) {
  const parts: Buffer[] = [];
  let size = 0;
  let limit = mostOfUnknown;
  let refusal: unknown;
  for await (const part of request) {
    const wasWithin = size <= limit;
    size += part.length;
    if (size > limit && wasWithin && limit !== most) {
      try {
        if (isKnown()) limit = most;
      } catch (error) {
        refusal = error;
      }
    }
    if (size <= limit) parts.push(part);
    else {
      parts.length = 0;
      // Read and drop the rest. Leaving the loop would close the connection, and the client would never get the error.
      if (size > 2 * MAXIMAL_UPLOAD) break;
    }
  }
  if (refusal) throw refusal;
  if (size > limit) throw describedFailure('BAD_REQUEST', 'ERRORS.TOO_BIG', { size: limit / MEGABYTE });
  return Buffer.concat(parts);
}

/** Reads JSON, also with DELETE, or form data with one file. */
export async function readBody(request: IncomingMessage, { takesForms, isKnown }: Rules): Promise<{ body: unknown; file?: Upload }> {
  const type = request.headers['content-type'] ?? '';
  const isUpload = type.startsWith('multipart/form-data');
  const bytes = await readBytes(
    request,
    isUpload ? [MAXIMAL_UNKNOWN.upload, MAXIMAL_UPLOAD] : [MAXIMAL_UNKNOWN.json, MAXIMAL_JSON],
    isKnown,
  );
  if (!bytes.length) return { body: undefined };
  if (isUpload) return readForm(bytes, type);
  if (takesForms && type.startsWith('application/x-www-form-urlencoded'))
    return { body: Object.fromEntries(new URLSearchParams(bytes.toString('utf8'))) };
  return { body: parseJson(bytes.toString('utf8'), () => failure('BAD_REQUEST', 'The body is no JSON.')) };
}

async function readForm(bytes: Buffer, type: string) {
  const form = await new Response(new Uint8Array(bytes), { headers: { 'content-type': type } }).formData().catch(() => {
    throw failure('BAD_REQUEST', 'The form data cannot be read.');
  });
  const body = Object.fromEntries([...form].filter(([, value]) => typeof value === 'string'));
  if ([...form.values()].filter((value) => value instanceof File).length > 1)
    throw failure('BAD_REQUEST', 'Send each file with a request of its own.');
  const file = form.get('file');
  if (!(file instanceof File)) throw failure('MISSING_PARAMETERS', '"file" is missing.');
  const { fileName: name, ...sent } = fields({ uuid: optional(uuid), fileName: text })({ ...body, fileName: file.name }, 'form');
  return { body, file: { ...sent, name, type: file.type, bytes: new Uint8Array(await file.arrayBuffer()) } };
}
