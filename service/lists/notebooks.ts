import { CODES, type List, type ResourceTag, type Workspace } from '../../src/shared/records';
import { findByResourceTag } from '../../src/shared/utils/entries/tasks';
import { may } from '../access/rights';
import type { StoredUser } from '../db/tables';
import { caller } from '../http/caller';
import { type DefaultName, defaultName } from './defaultNames';
import { changeElement, makeElement } from './elementChanges';
import { categoryIdOf, findElement } from './elements';
import { makeList } from './lists';
import { makeWorkspace, visibleLists, workspacesWithLists } from './workspaces';

/** A notebook of the notes edition: a workspace with a list of pages and a list of tasks. Its screens find the fields by tag. */

type StoredWorkspace = Omit<Workspace, 'lists'>;
type ListValues = Parameters<typeof makeList>[1];

const appType = 'quillory';
const owned = (tag: string): ResourceTag[] => [{ appType, tag, isOwner: true }];
const tagged = (name: DefaultName, tag: string) => ({ name: defaultName(name), resourceTags: [{ appType, tag }] satisfies ResourceTag[] });
const field = (name: DefaultName, tag: string, category: Parameters<typeof categoryIdOf>[0], elementData?: Record<string, unknown>) => ({
  ...tagged(name, tag),
  elementcategory: categoryIdOf(category),
  elementData,
});

const makeTaskList = (workspace: StoredWorkspace) =>
  makeList(workspace, { name: defaultName('Tasks'), iconClassNames: 'tvi tvi-to-do2', resourceTags: owned('tasks') }, [
    field('Title', 'title', 'Textfield'),
    field('Status', 'stage', 'Categories', {
      multiple: false,
      predefinedCategories: [tagged('To do', 'todo'), { ...tagged('Done', 'done'), colorHex: '#3d814f' }],
    }),
    field('Due date', 'dueDate', 'Date'),
    field('Assigned to', 'assignments', 'Persons', { multiple: true }),
    field('Notes', 'notes', 'Textfield'),
  ]);

function addReferences(notes: List, target: List, [name, tag]: [DefaultName, string], [mirrorName, mirrorTag]: [DefaultName, string]) {
  const { elementData } = makeElement(notes, field(name, tag, 'References', { childListUUID: target.uuid, multiple: true }));
  if (!elementData.mirrorElementUUID) return;
  const mirror = findElement(target.id, elementData.mirrorElementUUID);
  changeElement(mirror, { ...tagged(mirrorName, mirrorTag), elementData: { ...mirror.elementData, multiple: true } });
}

/** All lists of pages in a workspace share one list of tasks. */
export function makeNotesList(workspace: StoredWorkspace, values: ListValues): List {
  const defaults = { iconClassNames: 'tvi tvi-quillory', defaultViewModus: CODES.viewTypes.OUTLINE };
  const notes = makeList(workspace, { ...defaults, ...values, resourceTags: owned('notes') }, [
    field('Title', 'title', 'Textfield'),
    field('Blocks', 'subpages', 'Subentries', { showPath: false }),
    field('Files', 'files', 'Files', { multiple: true }),
    field('Diary date', 'diaryDate', 'Date'),
    field('Verified at', 'contentVerifiedAt', 'Date'),
  ]);
  const tasks = findByResourceTag(visibleLists(caller().holder, workspace.id), { appType, tag: 'tasks' }) ?? makeTaskList(workspace);
  addReferences(notes, notes, ['References', 'mentions'], ['Referenced by', 'mentionsMirror']);
  addReferences(notes, tasks, ['Tasks', 'attachedTasks'], ['Blocks', 'attachedTasksMirror']);
  return notes;
}

/** Creates the lists of a new workspace in the notes edition. */
export function fillNotebook<Made extends StoredWorkspace>(workspace: Made): Made {
  if (!findByResourceTag([workspace], { appType, isOwner: true })) return workspace;
  makeNotesList(workspace, { name: defaultName('Notes') });
  return { ...workspace, lists: visibleLists(caller().holder, workspace.id) };
}

/** Creates a user's first notebook, unless they have one already or may not create workspaces. */
export function makeFirstNotebook(user: StoredUser): void {
  const { holder } = caller();
  const { organizationId } = user;
  if (findByResourceTag(workspacesWithLists(holder), { appType })) return;
  if (organizationId && !may(holder, 'createWorkspaceInOrganization', 'organization', organizationId)) return;
  fillNotebook(makeWorkspace(user, { name: defaultName('My notebook'), organizationId, resourceTags: owned('notebook') }));
}
