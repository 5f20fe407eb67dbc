import type { FamilyTools } from '../actionHandler';
import { makeAffectedEntries } from './affectedEntries';
import { makeCreateDeprecateRestore } from './createDeprecateRestore';
import { makeDerivedKeys } from './derivedKeys';
import { makeMirrorReferences } from './mirrorReferences';
import { makeStoredEntries } from './storedEntries';
import { makeSubentryPaths } from './subentryPaths';
import { makeSubtasks } from './subtasks';

/**
 * What the actions on entries share. Each change of an entry touches others: those that it names, its parents and what is
 * below it, and the places of the rest. All of them are stored and named, else the pages miss them.
 */
export function makeEntryRoutines(tools: FamilyTools) {
  const base = { ...tools, ...makeDerivedKeys(tools), ...makeStoredEntries(tools) };
  const related = { ...base, ...makeSubentryPaths(base), ...makeMirrorReferences(base), ...makeSubtasks(base) };
  return { ...related, ...makeCreateDeprecateRestore(related), ...makeAffectedEntries(related) };
}
