import type { Step } from '../database';

/** The JSON types of what the requests of others read. */
const expected: Record<string, Record<string, string>> = {
  users: {
    'settings.language': 'text',
    'settings.dateFormat': 'text',
    'settings.timeFormat': 'text',
    'settings.startOfTheWeek': 'text',
    'settings.decimalFormat': 'integer or text',
    'settings.chats': 'array',
  },
  lists: { 'settings.iCalLink.hash': 'text', 'settings.emails.hash': 'text' },
  elements: { 'elementData.formula': 'text', 'elementData.format.name': 'text', 'elementData.currencyFormat.symbol': 'text' },
};

/**
 * Any value was stored in the settings of users, lists, fields and forms. Those of other types made the requests of others fail, and would also
 * stop the later steps, which work out what somebody may see.
 */
export const dropOddValues: Step = (database) => {
  for (const [table, types] of Object.entries(expected)) {
    const drop = database.prepare(
      `UPDATE "${table}" SET data = json_remove(data, ?1) WHERE json_type(data, ?1) != 'null' AND instr(?2, json_type(data, ?1)) = 0`,
    );
    for (const [path, type] of Object.entries(types)) drop.run(`$.${path}`, type);
  }
  const pages = `json_each(data, '$.settings.pages')`;
  const type = `json_type(data, '$.settings.pages')`;
  database.exec(
    `UPDATE views SET data = json_set(data, '$.settings.pages', (SELECT json_group_array(json(value)) FROM ${pages} WHERE type = 'object'))
      WHERE ${type} = 'object' OR ${type} != 'null' AND EXISTS (SELECT 1 FROM ${pages} WHERE type != 'object')`,
  );
};
