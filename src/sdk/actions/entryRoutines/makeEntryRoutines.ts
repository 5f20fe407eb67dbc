import type { FamilyTools } from '../actionHandler';
import { makeAffectedEntries } from './affectedEntries';
import { makeCreateDeprecateRestore } from './createDeprecateRestore';
import { makeDerivedKeys } from './derivedKeys';
import { makeMirrorReferences } from './mirrorReferences';
import { makeStoredEntries } from './storedEntries';
import { makeSubentryPaths } from './subentryPaths';
import { makeSubtasks } from './subtasks';

/**
 * Helpers shared by the actions on entries. Changing an entry also affects others: those that it references, its parents and
 * descendants, and the positions of the rest. All of them must be stored and marked as updated, or the pages miss the change.
 */
export function makeEntryRoutines(tools: FamilyTools) {
  const base = { ...tools, ...makeDerivedKeys(tools), ...makeStoredEntries(tools) };
  const related = { ...base, ...makeSubentryPaths(base), ...makeMirrorReferences(base), ...makeSubtasks(base) };
  return { ...related, ...makeCreateDeprecateRestore(related), ...makeAffectedEntries(related) };
}
