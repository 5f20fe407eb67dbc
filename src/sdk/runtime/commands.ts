import type { Commands, CommandTools } from '../types';

/**
 * The default export of every file in the folder creates commands. A command takes one value and returns data that can be copied into
 * a message. If it fails, it throws or rejects.
 *
 *     // commands/greetings.ts
 *     export default ({ tavrinFetch }: CommandTools): Commands => ({
 *       greet: ({ userId }) => tavrinFetch.post(tavrinFetch.buildUrl('users/:userId/greetings', { userId })),
 *     });
 */
const families = import.meta.glob(['./commands/*.ts', '!./commands/*.test.ts'], { eager: true, import: 'default' });

export function makeCommands(tools: Omit<CommandTools, 'commands'>): Required<Commands> {
  const commands = {} as Required<Commands>;
  for (const make of Object.values(families) as ((tools: CommandTools) => Commands)[]) {
    Object.assign(commands, make({ ...tools, commands }));
  }
  return commands;
}
