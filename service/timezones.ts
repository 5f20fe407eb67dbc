import { createRequire } from 'node:module';
import { moment } from '../src/shared/dateTime';

/**
 * The client's time zones begin in 2015, since it reads older times with those of the browser. The server loads all years, or the summer times
 * before would be off by an hour in imports and exports.
 */
const { version, zones, links }: Record<'zones' | 'links', string[]> & { version: string } = createRequire(import.meta.url)(
  'moment-timezone/data/packed/latest.json',
);

const rulesOf = new Map(zones.map((zone) => [zone.slice(0, zone.indexOf('|')), zone.slice(zone.indexOf('|'))]));
// links would not replace the zones of the same name that are already there
const aliases = links.map((link) => {
  const [one, other] = link.split('|');
  return rulesOf.has(one) ? other + rulesOf.get(one) : one + rulesOf.get(other);
});
moment.tz.load({ version, zones: [...zones, ...aliases], links: [], countries: [] });
