/*
 * Describes the products that share this client as plain constants: which tags mark their
 * resources, which of those tags serve features such as task lists, calendar feeds and imports,
 * and which marketing pages they use. Small shared constants come first, then one object per
 * edition, which `satisfies Edition` checks while `as const` keeps its literal types. The objects
 * are collected in `table` and exported as `apps`, typed so that a lookup by id yields both the
 * general shape and the exact tags of that edition. The shared constants are used by reference in
 * several editions, so changing one at runtime would change them all.
 */
import { mirrored } from './mirrored';
import type { AppType } from './records';

/** The tags of the fields and categories that a task list needs. */
export interface TaskInterface {
  /**
   * The tag of the field whose categories tell whether a task is open or done. It has to occur in
   * the `listElements` of the edition.
   */
  readonly listElement: string;
  /**
   * This and `done` are tags of categories, not of fields. Further categories have no place here,
   * such as `inProgress` in Corvano.
   */
  readonly todo: string;
  readonly done: string;
}

/** Maps the items of an external service's export to the tags of the imported resources. */
type ImportInterface = Readonly<Record<string, readonly string[] | string | null>>;

/**
 * Connects the features of the client to the tags in `resourceTags`. The values are plain strings,
 * so the compiler does not notice a tag that the edition lacks; both places have to be changed
 * together. An absent optional entry means that the edition defines no mapping for that feature,
 * and only `backgrounds` is required.
 */
interface EditionInterfaces {
  /** Keyed by the tag of the list. */
  readonly tasks?: Readonly<Record<string, TaskInterface>>;
  /** The fields for events in a calendar feed. */
  readonly iCal?: { readonly summary: string; readonly date: string; readonly description: string };
  /** The default fields for incoming e-mails. Null means that there is no default. */
  readonly emailToList?: Readonly<Record<'subject' | 'body' | 'assignTo' | 'attachments' | 'sender' | 'date', string | null>>;
  /**
   * Each value is a tag from the `backgrounds` group in `resourceTags`. The editions pass the same
   * constant to both places, which keeps them in step.
   */
  readonly backgrounds: { readonly visible: string; readonly darkDefault: string; readonly lightDefault: string };
  /**
   * The keys are the items in the export and the values are tags here. An array can name several
   * tags: in Fendra, `list` maps to both `list` and `tasks`.
   */
  readonly wunderlist?: ImportInterface;
  /**
   * Present only in Fendra, which maps just the board, and in Corvano, which also maps the fields
   * of a card.
   */
  readonly trello?: ImportInterface;
  readonly asana?: ImportInterface;
  /**
   * The word `folder` sits one level lower here than in `wunderlist`: it maps to a list tag, while
   * `group` maps to the workspace. Copying entries between the two would therefore mix up the
   * levels.
   */
  readonly mstodo?: ImportInterface;
}

/**
 * May be empty: editions without categories use `{}` to keep the group present.
 */
type TagGroup = Readonly<Record<string, string>>;

/**
 * Both `defaultPages` and `marketingPageIds` need an entry for every member, so a new page does
 * not compile until it has a default id. The editions that use `pagesOf` then inherit that id
 * unless it is overridden there.
 */
type MarketingPage =
  'home' | 'features' | 'apps' | 'integrations' | 'privacyPolicy' | 'termsOfService' | 'tutorials' | 'documentation' | 'bookDemo';

/** A product that is based on this client. All editions share the same data. */
export interface Edition {
  readonly name: string;
  /** The name of the edition without the name of the product. */
  readonly shortName?: string;
  /**
   * Has to equal the key of the edition in `apps`. The types only ensure that it is some valid
   * `AppType`, not that it is the matching one.
   */
  readonly type: AppType;
  /** The subdomain. */
  readonly subdomain: string;
  /**
   * Two class names separated by a space. The second one cannot be derived from `type`: Pemmo uses
   * `tvi-pemmo2` and Corvano uses `tvi-gantt-sf`.
   */
  readonly iconClassNames: string;
  /** The tags that mark the resources of the edition. */
  readonly resourceTags: Readonly<Record<string, TagGroup>>;
  readonly interfaces: EditionInterfaces;
  /**
   * The edition stays in `apps` even if this is set, so code that offers a choice of editions has
   * to check it. Absent means visible.
   */
  readonly hiddenInAppSelection?: boolean;
  readonly marketingPageIds: Readonly<Record<MarketingPage, string>>;
}

/**
 * Serves both as a tag group and as the `backgrounds` interface of each edition. Keys and values
 * differ, as in `darkDefault` and `dark-default`, so code has to use the value as the tag.
 */
const backgrounds = { visible: 'visible', darkDefault: 'dark-default', lightDefault: 'light-default' } as const;

/**
 * The complete set of ids without a prefix. Selvaro uses it as it is, the other editions through
 * `pagesOf`.
 */
const defaultPages: Record<MarketingPage, string> = {
  home: 'home',
  features: 'features',
  apps: 'apps',
  integrations: 'integrations',
  privacyPolicy: 'privacy-policy',
  termsOfService: 'terms-of-service',
  tutorials: 'tutorials',
  documentation: 'documentation',
  bookDemo: 'book-demo',
};

/**
 * Copies the defaults and then replaces four of them. The spread has to come first, otherwise the
 * defaults would overwrite the prefixed ids. For `murmo`, `home` becomes `murmo-home` and
 * `bookDemo` becomes `murmo-book-demo`, while `tutorials` stays `tutorials` and is shared with the
 * other editions.
 */
const pagesOf = (type: AppType): Record<MarketingPage, string> => ({
  ...defaultPages,
  home: `${type}-home`,
  features: `${type}-features`,
  apps: `${type}-apps`,
  bookDemo: `${type}-book-demo`,
});

const status = { stage: ['stage'], todo: ['todo'], done: ['done'] };
const task: TaskInterface = { listElement: 'stage', todo: 'todo', done: 'done' };
/**
 * Used by Pemmo and Corvano, which both have the fields `title`, `dueDate` and `notes`.
 */
const iCal = { summary: 'title', date: 'dueDate', description: 'notes' };
/**
 * All six keys are required by the type, so the sender and the date are set to null instead of
 * being left out.
 */
const emailToList = { subject: 'title', body: 'notes', assignTo: 'assignments', attachments: 'files', sender: null, date: null };

/**
 * Its only field tag is `stage`. That is why the imports map containers and states but no titles,
 * notes or dates, and why there is no `iCal` or `emailToList`.
 */
const fendra = {
  name: 'Tavrin Fendra',
  shortName: 'Fendra',
  type: 'fendra',
  subdomain: 'fendra',
  iconClassNames: 'tvi tvi-fendra',
  resourceTags: {
    workspaces: mirrored(['workspace']),
    lists: mirrored(['list', 'tasks']),
    listElements: mirrored(['stage']),
    categories: mirrored(['todo', 'done']),
    backgrounds,
    userViews: mirrored(['view']),
  },
  interfaces: {
    tasks: { tasks: task },
    backgrounds,
    wunderlist: { folder: ['workspace'], list: ['list', 'tasks'], ...status },
    trello: { board: ['list'] },
    asana: { project: ['list', 'tasks'], state: ['stage'], todo: ['todo'], done: ['done'] },
    mstodo: { group: ['workspace'], folder: ['list', 'tasks'], ...status },
  },
  marketingPageIds: pagesOf('fendra'),
} as const satisfies Edition;

/**
 * Both kinds of lists, `inbox` and `list`, work as task lists with the same fields, but imported
 * lists only become `list`. In the Wunderlist mapping, `defaultFolder` is a single tag and not an
 * array, which `ImportInterface` allows, so code that reads these mappings has to handle both
 * forms.
 */
const pemmo = {
  name: 'Tavrin Pemmo',
  shortName: 'Pemmo',
  type: 'pemmo',
  subdomain: 'pemmo',
  iconClassNames: 'tvi tvi-pemmo2',
  resourceTags: {
    workspaces: mirrored(['defaultFolder', 'folder']),
    lists: mirrored(['inbox', 'list']),
    listElements: mirrored(['title', 'stage', 'notes', 'dueDate', 'assignments', 'files', 'tags']),
    categories: mirrored(['todo', 'done']),
    backgrounds,
    userViews: mirrored(['view']),
  },
  interfaces: {
    tasks: { inbox: task, list: task },
    iCal,
    emailToList,
    backgrounds,
    wunderlist: {
      folder: ['folder'],
      defaultFolder: 'defaultFolder',
      list: ['list'],
      title: ['title'],
      notes: ['notes'],
      dueDate: ['dueDate'],
      files: ['files'],
      assignedTo: ['assignments'],
      ...status,
    },
    asana: {
      project: ['list'],
      name: ['title'],
      notes: ['notes'],
      dueDate: ['dueDate'],
      assignedTo: ['assignments'],
      files: ['files'],
      state: ['stage'],
      tags: ['tags'],
      todo: ['todo'],
      done: ['done'],
    },
    mstodo: {
      group: ['folder'],
      folder: ['list'],
      title: ['title'],
      notes: ['notes'],
      dueDate: ['dueDate'],
      files: ['files'],
      assignedTo: ['assignments'],
      ...status,
    },
  },
  marketingPageIds: pagesOf('pemmo'),
} as const satisfies Edition;

/**
 * Wunderlist's `defaultFolder` is null because, unlike Pemmo, this edition has no workspace with
 * such a tag. Imported containers become `folder` or `project`, never `dashboard`, and no import
 * fills `workload` or `dependencies`. It is the only edition with a `workspaceViews` group, so
 * shared code cannot rely on that group.
 */
const corvano = {
  name: 'Tavrin Corvano',
  shortName: 'Corvano',
  type: 'corvano',
  subdomain: 'corvano',
  iconClassNames: 'tvi tvi-gantt-sf',
  resourceTags: {
    workspaces: mirrored(['folder', 'dashboard']),
    lists: mirrored(['project']),
    listElements: mirrored(['title', 'stage', 'notes', 'dueDate', 'assignments', 'files', 'workload', 'tags', 'subtasks', 'dependencies']),
    categories: mirrored(['todo', 'inProgress', 'done']),
    backgrounds,
    userViews: mirrored(['view']),
    workspaceViews: mirrored(['view']),
  },
  interfaces: {
    tasks: { project: task },
    iCal,
    emailToList,
    backgrounds,
    wunderlist: {
      folder: ['folder'],
      defaultFolder: null,
      list: ['project'],
      title: ['title'],
      notes: ['notes'],
      dueDate: ['dueDate'],
      files: ['files'],
      assignedTo: ['assignments'],
      ...status,
    },
    trello: {
      board: ['project'],
      name: ['title'],
      description: ['notes'],
      dueDate: ['dueDate'],
      members: ['assignments'],
      attachments: ['files'],
      labels: ['tags'],
      ...status,
    },
    asana: {
      project: ['project'],
      name: ['title'],
      notes: ['notes'],
      dueDate: ['dueDate'],
      assignedTo: ['assignments'],
      files: ['files'],
      subtasks: ['subtasks'],
      state: ['stage'],
      tags: ['tags'],
      todo: ['todo'],
      done: ['done'],
    },
    mstodo: {
      group: ['folder'],
      folder: ['project'],
      title: ['title'],
      notes: ['notes'],
      dueDate: ['dueDate'],
      files: ['files'],
      assignedTo: ['assignments'],
      ...status,
    },
  },
  marketingPageIds: pagesOf('corvano'),
} as const satisfies Edition;

/**
 * There is no `shortName`, because `name` does not contain the name of the product; code that
 * shows the short form needs a fallback. Of the three list tags, only `tasks` has a task
 * interface, so `chat` and `list` are not task lists.
 */
const murmo = {
  name: 'Murmo',
  type: 'murmo',
  subdomain: 'murmo',
  iconClassNames: 'tvi tvi-murmo',
  resourceTags: {
    workspaces: mirrored(['privateChat', 'organizationGroupChat', 'groupChat']),
    lists: mirrored(['chat', 'tasks', 'list']),
    listElements: mirrored(['title', 'stage', 'notes', 'dueDate', 'assignments', 'files']),
    categories: mirrored(['todo', 'done']),
    backgrounds,
    userViews: mirrored(['view']),
  },
  interfaces: { tasks: { tasks: task }, backgrounds },
  marketingPageIds: pagesOf('murmo'),
} as const satisfies Edition;

/**
 * The tag `notes` marks both a list and a field here. This works because tags are grouped by the
 * kind of resource, so a lookup has to start from the right group. Only the lists tagged `tasks`
 * have a task interface.
 */
const quillory = {
  name: 'Quillory',
  type: 'quillory',
  subdomain: 'quillory',
  iconClassNames: 'tvi tvi-quillory',
  resourceTags: {
    workspaces: mirrored(['notebook']),
    lists: mirrored(['notes', 'tasks']),
    listElements: mirrored([
      'title',
      'files',
      'description',
      'subpages',
      'mentions',
      'mentionsMirror',
      'attachedTasks',
      'diaryDate',
      'contentVerifiedAt',
      'stage',
      'dueDate',
      'assignments',
      'notes',
      'attachedTasksMirror',
    ]),
    categories: mirrored(['todo', 'done']),
    backgrounds,
    userViews: mirrored(['view']),
  },
  interfaces: { tasks: { tasks: task }, backgrounds },
  marketingPageIds: pagesOf('quillory'),
} as const satisfies Edition;

/**
 * Has no `stage` field and no categories, so it defines only the required `backgrounds` interface.
 */
const quessa = {
  name: 'Quessa',
  type: 'quessa',
  subdomain: 'quessa',
  iconClassNames: 'tvi tvi-quessa',
  resourceTags: {
    workspaces: mirrored(['workspace']),
    lists: mirrored(['results']),
    listElements: mirrored(['title']),
    categories: {},
    backgrounds,
    userViews: mirrored(['view']),
  },
  interfaces: { backgrounds },
  marketingPageIds: pagesOf('quessa'),
} as const satisfies Edition;

/**
 * All lists of an edition share one flat group of field tags. The prefixes keep similar fields
 * apart, such as `applicationAssignments` and `jobAssignments`, and a new field needs one for the
 * same reason. Unlike the other editions it has no `userViews` group, and its marketing pages are
 * the ones without a prefix, so `home` is `home` and not `selvaro-home`.
 */
const selvaro = {
  name: 'Tavrin Selvaro',
  shortName: 'Selvaro',
  type: 'selvaro',
  subdomain: 'selvaro',
  iconClassNames: 'tvi tvi-resource6-o',
  resourceTags: {
    workspaces: mirrored(['agency', 'workspace']),
    lists: mirrored(['candidates', 'clients', 'contacts', 'jobs', 'applications', 'list']),
    listElements: mirrored([
      // applications
      'applicationTitle',
      'applicationStages',
      'applicationCandidates',
      'applicationJobs',
      'applicationAssignments',
      'applicationReasonsForRejection',
      'applicationSource',
      // candidates
      'candidateName',
      'candidateResume',
      'candidateSkills',
      'candidateDesiredSalary',
      'candidateLanguages',
      'candidatePeriodOfNotice',
      'candidateProfileLink',
      'candidateApplications',
      'candidatePreferredLocation',
      // clients
      'clientName',
      'clientAddress',
      'clientContacts',
      'clientJobs',
      // contacts
      'contactName',
      'contactPhone',
      'contactEmail',
      'contactClients',
      'contactJobs',
      // jobs
      'jobTitle',
      'jobStages',
      'jobDescription',
      'jobSalaryRange',
      'jobNotes',
      'jobRequiredExperience',
      'jobLanguages',
      'jobLocation',
      'jobAssignments',
      'jobClients',
      'jobContacts',
      'jobApplications',
    ]),
    categories: {},
    backgrounds,
  },
  interfaces: { backgrounds },
  hiddenInAppSelection: true,
  marketingPageIds: defaultPages,
} as const satisfies Edition;

/**
 * The order of the keys is the order of display, so it must not be sorted. Without a type
 * annotation, the literal types of the editions survive and `apps` can combine them with
 * `Edition`. A new `AppType` does not compile until it has an entry here.
 */
const table = { fendra, pemmo, corvano, murmo, quillory, quessa, selvaro };

/** The editions by their id, in the order in which they are displayed. */
export const apps: { readonly [Type in AppType]: Edition & (typeof table)[Type] } = table;
