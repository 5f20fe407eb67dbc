import { ELEMENT_CATEGORIES } from '../../src/shared/records';
import { route } from '../route';

export default [route('GET /api/v1/elementcategories', 'public', { handle: () => ELEMENT_CATEGORIES })];
