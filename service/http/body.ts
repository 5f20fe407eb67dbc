import type { IncomingMessage } from 'node:http';
import { failure } from './errors';
import { parseJson } from './json';
import { fields, optional, text, uuid } from './parameters';
import type { Upload } from './route';

const MAXIMAL_UPLOAD = 256 * 1024 * 1024;
/** Parsing blocks every other request. */
const MAXIMAL_JSON = 16 * 1024 * 1024;

async function readBytes(request: IncomingMessage, most: number) {
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of request) {
    size += part.length;
    if (size <= most) parts.push(part);
    // The rest is read and dropped: leaving the loop closes the connection, and the client would never get the error.
    else if (size > 2 * MAXIMAL_UPLOAD) break;
  }
  if (size > most) throw failure('BAD_REQUEST', `The request is too big: the limit is ${most / 1024 / 1024} MB.`);
  return Buffer.concat(parts);
}

/** JSON, also with DELETE, or form data with one file. */
export async function readBody(request: IncomingMessage): Promise<{ body: unknown; file?: Upload }> {
  const type = request.headers['content-type'] ?? '';
  const isUpload = type.startsWith('multipart/form-data');
  const bytes = await readBytes(request, isUpload ? MAXIMAL_UPLOAD : MAXIMAL_JSON);
  if (!bytes.length) return { body: undefined };
  if (isUpload) return readForm(bytes, type);
  // programs of others ask for their tokens like this
  if (type.startsWith('application/x-www-form-urlencoded'))
    return { body: Object.fromEntries(new URLSearchParams(bytes.toString('utf8'))) };
  return { body: parseJson(bytes.toString('utf8'), () => failure('BAD_REQUEST', 'The body is no JSON.')) };
}

async function readForm(bytes: Buffer, type: string) {
  const form = await new Response(new Uint8Array(bytes), { headers: { 'content-type': type } }).formData().catch(() => {
    throw failure('BAD_REQUEST', 'The form data cannot be read.');
  });
  const body = Object.fromEntries([...form].filter(([, value]) => typeof value === 'string'));
  const file = form.get('file');
  if (!(file instanceof File)) throw failure('MISSING_PARAMETERS', '"file" is missing.');
  const { fileName: name, ...sent } = fields({ uuid: optional(uuid), fileName: text })({ ...body, fileName: file.name }, 'form');
  return { body, file: { ...sent, name, type: file.type, bytes: new Uint8Array(await file.arrayBuffer()) } };
}
