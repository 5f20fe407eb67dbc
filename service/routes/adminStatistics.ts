import Papa from 'papaparse';
import {
  activeUserData,
  automationRuns,
  coldStorageChart,
  liveUsers,
  lostUsers,
  registrationsSince,
  retention,
  sections,
  userActivitySince,
} from '../admin/statistics';
import { failure } from '../http/errors';
import { boolean, type Check, day, integer, listOf, oneOf, optional, record, stamp, text } from '../http/parameters';
import { Reply } from '../http/replies';
import { route } from '../http/route';

const upTo =
  (most: number): Check<number> =>
  (value, name) => {
    const count = integer(value, name);
    if (count < 1 || count > most) throw failure('API_VALIDATION_FAILED', `"${name}" must be between 1 and ${most}.`);
    return count;
  };
const lostUsersQuery = { date: stamp, minActivities: optional(integer) };

export default [
  route('GET /api/internal/admin/summary', 'admin', { handle: () => ({ users: liveUsers().length }) }),
  ...Object.entries(sections).map(([name, handle]) => route(`GET /api/internal/admin/${name}`, 'admin', { handle: () => handle() })),
  route('GET /api/internal/admin/user-activity-info-from-date', 'admin', {
    query: { date: stamp },
    handle: ({ query }) => userActivitySince(query.date),
  }),
  route('GET /api/internal/admin/lost-users', 'admin', {
    query: lostUsersQuery,
    handle: ({ query: { date, minActivities = 300 } }) => ({ lostUsers: lostUsers(date, minActivities).length }),
  }),
  route('GET /api/internal/admin/lost-users/csv', 'admin', {
    query: lostUsersQuery,
    handle({ query: { date, minActivities = 300 } }) {
      const table = { fields: ['id', 'name', 'email', 'activities'], data: lostUsers(date, minActivities) };
      return new Reply(Papa.unparse(table, { escapeFormulae: true }), { 'content-type': 'text/csv; charset=utf-8' });
    },
  }),
  route('GET /api/internal/admin/active-user-data', 'admin', {
    query: { days: optional(upTo(1000)), includeHotTableCount: optional(boolean) },
    handle: ({ query: { days = 5, includeHotTableCount = false } }) => activeUserData(days, includeHotTableCount),
  }),
  route('GET /api/internal/admin/cold-storage-data', 'admin', { handle: () => ({ graphConfig: coldStorageChart() }) }),
  route('GET /api/internal/admin/automations', 'admin', {
    query: { durationUnit: oneOf('hour', 'day', 'week', 'month', 'year'), startDate: stamp, endDate: stamp },
    handle: ({ query }) => ({ data: automationRuns(query.durationUnit, query.startDate, query.endDate) }),
  }),
  route('GET /api/internal/admin/registrations', 'admin', {
    query: { sinceDays: upTo(36_500) },
    handle: ({ query }) => ({ users: registrationsSince(query.sinceDays) }),
  }),
  route('POST /api/internal/admin/retention', 'admin', {
    body: {
      periodEnd: day,
      periodX: upTo(100),
      periodY: upTo(400),
      periodUnit: oneOf('day', 'week', 'month', 'year'),
      originProviders: listOf(oneOf('none', 'scim', 'saml', 'invitation')),
      language: optional(text),
      appType: optional(text),
      abTestFilter: optional(record),
    },
    handle: ({ body }) => ({ retention: retention(body) }),
  }),
];
