import { forgetExpiredKeys, lookUpResponse } from '../http/idempotency';
import { route } from '../http/route';

export const due = forgetExpiredKeys;

export default [
  route('GET /api/v1/idempotency-keys/:key', 'public', {
    handle: ({ params }) => ({ key: params.key, response: lookUpResponse(params.key) ?? null }),
  }),
];
