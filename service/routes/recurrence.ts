import { recurrenceRules } from '../recurrence';
import { route } from '../route';

export default [
  route('GET /api/v1/lists/:listId/recurrence/rules', 'list: getListEntries', {
    handle: ({ list }) => recurrenceRules.where({ listId: list.id }),
  }),
];
