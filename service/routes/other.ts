import { optional, text } from '../parameters';
import { route } from '../route';

export default [route('GET /alive', 'public', { query: { nostatus: optional(text) }, handle: () => {} })];
