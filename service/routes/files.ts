import { found } from '../errors';
import { files, sendFile } from '../files';
import { boolean, optional } from '../parameters';
import { route } from '../route';

export default [
  route('GET /api/v1/files/:fileAllId', 'public', {
    cookie: true,
    query: { dl: optional(boolean) },
    handle: ({ params, query }) => sendFile(found(files.find(params.fileAllId)), { asDownload: query.dl }),
  }),

  // the original will do: the client scales what it shows
  route('GET /api/v1/files/:fileAllId/convert', 'public', {
    cookie: true,
    handle: ({ params }) => sendFile(found(files.find(params.fileAllId))),
  }),
];
