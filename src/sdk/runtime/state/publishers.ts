/*
 * Turns publications, which say what happened to a resource, into the events that are passed to
 * `emitResourceChanged`. Most publishers come from two factories: one for collections, whose
 * records are sent as an array, and one for single records. Both validate the publication, put the
 * resource under a key that matches the type of change, and emit nothing if that type is not
 * supported. Organizations, reminders and groups have their own publishers because their rules
 * differ.
 */
import type { Organization } from '../../../shared/records';
import type { ResourceKind } from '../../../shared/sdkConstants';
import { type ParameterDescriptions, validateParameters } from '../../../shared/utils/validateParameters';
import type { Identifiers, Publication, PublishType, ResourceChange, ResourceChanges } from '../../types';

export type EmitResourceChanged = (change: ResourceChange) => void;
type Publish = (publication: Publication) => void;

/**
 * Describes a publication for validation. The publishers differ only in what they accept as
 * `resource`, and the author may be missing.
 */
export const publicationOf = (resource: ParameterDescriptions[string]) => ({
  identifiers: { type: 'object' } as const,
  publishType: { type: 'string' } as const,
  resource,
  user: { type: ['object', 'null', 'undefined'] } as const,
});

/**
 * Maps the type of a change to its key in the event. DELETED and ACTIVATED are in the map but pass
 * `describeChange` only where a publisher names them as `further`.
 */
const keys = { ADDED: 'added', CHANGED: 'changed', REMOVED: 'removed', DELETED: 'deleted', ACTIVATED: 'activated' } as const;

/** Returns the resource under the key for this kind of change. Returns undefined if this kind of resource does not support it. */
function describeChange(
  changes: ResourceChanges,
  { publishType, resource }: Pick<Publication, 'publishType' | 'resource'>,
  further?: PublishType,
): ResourceChanges | undefined {
  // The first check is needed because `further` is often undefined: the array then contains
  // undefined, and a missing type would be found in it.
  if (!publishType || !['ADDED', 'CHANGED', 'REMOVED', further].includes(publishType)) {
    console.warn('unsupported publish type:', publishType);
    return undefined;
  }
  // Keeps what is already in `changes`, so { user } and CHANGED give { user, changed: resource }.
  return { ...changes, [keys[publishType as keyof typeof keys]]: resource };
}

interface CollectionPublisher {
  /** The kind of resource in the event. */
  kind: ResourceKind | ((identifiers: Identifiers) => ResourceKind);
  /** Null tells the pages to reload the data. */
  canReload?: boolean;
  /** Includes the author of the change. */
  namesUser?: boolean;
  /**
   * One more supported type besides ADDED, CHANGED and REMOVED.
   */
  further?: PublishType;
}

export function makePublishers(emitResourceChanged: EmitResourceChanged) {
  function collection({ kind, canReload, namesUser, further }: CollectionPublisher): Publish {
    // Without `canReload`, null is not an accepted type and fails validation.
    const parameters = publicationOf({ type: canReload ? ['object', 'null'] : ['object'] });
    // `renumbered` is split off first, since the parameter description does not contain it.
    return ({ renumbered, ...publication }) => {
      const { identifiers, publishType, resource } = validateParameters(publication, parameters);
      // Spreading false or undefined adds no key, so events of publishers without `namesUser` have
      // no `user` at all.
      const start: ResourceChanges = { ...(namesUser && { user: publication.user }), ...(renumbered && { renumbered }) };
      // Null is handled before the type is looked at, so it asks for a reload whatever the type
      // says. Otherwise arrays and maps both become arrays: { a: { uuid: 'a' } } is sent as [{
      // uuid: 'a' }].
      const changes =
        resource === null
          ? { ...start, reloadNeeded: true as const }
          : describeChange(start, { publishType: publishType as PublishType, resource: Object.values(resource as object) }, further);
      // `changes` is undefined for an unsupported type, which has already been logged.
      if (changes) emitResourceChanged({ resource: typeof kind === 'string' ? kind : kind(identifiers), identifiers, changes });
    };
  }

  /**
   * Publishes a single record, with its own id unless `keepIdentifiers` is set. An archived list or workspace is published as removed whatever
   * has changed, for example its owner, because the pages would show it again.
   */
  function single(kind: ResourceKind, { keepIdentifiers = false } = {}): Publish {
    const parameters = publicationOf({ type: 'object' });
    return (publication) => {
      const { identifiers, resource, publishType } = validateParameters(publication, parameters);
      // With an archive time set, CHANGED becomes REMOVED, and the event holds { user, removed:
      // resource }.
      const isArchived = Boolean((resource as { deprecated_at?: unknown }).deprecated_at);
      const changes = describeChange({ user: publication.user }, { resource, publishType: isArchived ? 'REMOVED' : publishType });
      if (changes)
        emitResourceChanged({
          resource: kind,
          identifiers: keepIdentifiers ? identifiers : { id: (resource as { id: number }).id },
          changes,
        });
    };
  }

  return {
    listEntries: collection({ kind: 'LIST_ENTRIES', canReload: true, namesUser: true, further: 'DELETED' }),
    listElements: collection({ kind: 'LIST_ELEMENTS', canReload: true, namesUser: true }),
    activities: collection({
      // One publisher serves both kinds of activities. Identifiers without a list id are taken to
      // be those of a workspace.
      kind: ({ listId }) => (listId ? 'ACTIVITIES' : 'ACTIVITIES_PER_WORKSPACE'),
      canReload: true,
      namesUser: true,
    }),
    views: collection({ kind: 'VIEWS' }),
    workspaceViews: collection({ kind: 'WORKSPACE_VIEWS' }),
    userViews: collection({ kind: 'USER_VIEWS' }),
    filters: collection({ kind: 'LIST_FILTERS' }),
    recurrenceRules: collection({ kind: 'RECURRENCE_RULES' }),

    list: single('LIST'),
    workspace: single('WORKSPACE'),
    categorySortOrder: single('CATEGORY_SORT_ORDER', { keepIdentifiers: true }),

    organization(publication: Publication) {
      const { resource } = validateParameters(publication, publicationOf({ type: 'object' }));
      // The type is only logged here. The event is sent as `changed` in either case.
      if (publication.publishType !== 'CHANGED') console.warn('Unsupported publish type for organizations');
      emitResourceChanged({
        resource: 'ORGANIZATION',
        identifiers: { id: (resource as Organization).id },
        changes: { changed: resource, user: publication.user },
      });
    },

    reminders(publication: Publication) {
      const { identifiers, resource } = validateParameters(publication, publicationOf({ type: ['array', 'null'] }));
      // A null resource means reload, as for collections. ACTIVATED is supported for reminders
      // alone.
      const changes = resource === null ? { reloadNeeded: true as const } : describeChange({}, publication, 'ACTIVATED');
      if (changes) emitResourceChanged({ resource: 'REMINDERS', identifiers, changes });
    },

    groups(publication: Publication) {
      // The resource goes into the event as it was given, without validation or conversion to an
      // array.
      const changes = describeChange({}, publication);
      if (changes) emitResourceChanged({ resource: 'GROUPS', identifiers: publication.identifiers, changes });
    },
  };
}
