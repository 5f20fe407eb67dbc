// Writes the time zones from 2015 to 2037 with all their names to src/shared/zones.json. Run it after updating moment-timezone.
import { writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';

const require = createRequire(import.meta.url);
const { tz } = require('moment-timezone/moment-timezone-utils.js');
const all = require('moment-timezone/data/packed/latest.json');

// create a record for each name before limiting the years, because the library's own filter loses names that are only links
const zones = new Map(all.zones.map((zone) => [zone.split('|')[0], tz.unpack(zone)]));
for (const link of all.links) {
  const [one, other] = link.split('|');
  const [from, name] = zones.has(one) ? [one, other] : [other, one];
  zones.set(name, { ...zones.get(from), name });
}

const names = new Map();
for (const zone of zones.values()) {
  const [, ...data] = tz.pack(tz.filterYears(zone, 2015, 2037)).split('|');
  const rules = data.slice(0, 4).join('|');
  names.set(rules, [...(names.get(rules) ?? []), zone.name]);
}

const packed = { version: all.version, zones: [], links: [] };
for (const [rules, [first, ...others]] of names) {
  packed.zones.push(`${first}|${rules}`);
  for (const other of others) packed.links.push(`${first}|${other}`);
}
const file = new URL('../src/shared/zones.json', import.meta.url);
writeFileSync(file, `${JSON.stringify(packed, null, 2)}\n`);
console.log(`${zones.size} names, ${packed.zones.length} zones, version ${packed.version}`);
