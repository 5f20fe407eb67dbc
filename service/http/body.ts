import type { IncomingMessage } from 'node:http';
import { failure } from './errors';
import { fields, optional, uuid } from './parameters';
import type { Upload } from './route';

const MAXIMAL_SIZE = 256 * 1024 * 1024;

async function readBytes(request: IncomingMessage) {
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of request) {
    size += part.length;
    if (size > MAXIMAL_SIZE) throw failure('BAD_REQUEST', 'The request is too big.');
    parts.push(part);
  }
  return Buffer.concat(parts);
}

/** JSON, also with DELETE, or form data with one file. */
export async function readBody(request: IncomingMessage): Promise<{ body: unknown; file?: Upload }> {
  const bytes = await readBytes(request);
  const type = request.headers['content-type'] ?? '';
  if (!bytes.length) return { body: undefined };
  if (type.startsWith('multipart/form-data')) return readForm(bytes, type);
  // programs of others ask for their tokens like this
  if (type.startsWith('application/x-www-form-urlencoded'))
    return { body: Object.fromEntries(new URLSearchParams(bytes.toString('utf8'))) };
  try {
    return { body: JSON.parse(bytes.toString('utf8')) };
  } catch {
    throw failure('BAD_REQUEST', 'The body is no JSON.');
  }
}

async function readForm(bytes: Buffer, type: string) {
  const form = await new Response(new Uint8Array(bytes), { headers: { 'content-type': type } }).formData().catch(() => {
    throw failure('BAD_REQUEST', 'The form data cannot be read.');
  });
  const body = Object.fromEntries([...form].filter(([, value]) => typeof value === 'string'));
  const file = form.get('file');
  if (!(file instanceof File)) throw failure('MISSING_PARAMETERS', '"file" is missing.');
  const sent = fields({ uuid: optional(uuid) })(body, 'form');
  return { body, file: { ...sent, name: file.name, type: file.type, bytes: new Uint8Array(await file.arrayBuffer()) } };
}
