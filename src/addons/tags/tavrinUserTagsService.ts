/*
 * Keeps the signed-in user's tags and their assignments to list entries in memory and answers
 * lookups from them. Whatever the two TavrinStore models publish goes through follow into tags$
 * and tagAssignments$. A change of the user id empties both and, if someone is signed in, loads
 * them again. Lookups read the current values at each call.
 */
import { ObservableValue } from '../../binding/observableValue';
import { inject } from '../../framework/injectables';
import { module } from '../../framework/modules';
import type { TagAssignment, UserTag } from '../../shared/records';
import type { TavrinUserTagsService } from '../contracts';
import { sortTags } from './tagRules';

interface Model<Item> {
  load(): PromiseLike<Item[]>;
  subscribe(callback: (items: Item[]) => void): unknown;
}

/** Passes on everything that a model publishes. The returned function loads the model, unless something is published in the meantime. */
function follow<Item>(model: Model<Item>, take: (items: Item[]) => void) {
  // Counts publications and reload requests alike. Suppose a reload takes number 4: anything
  // published raises it to 5, so the older answer of the load is dropped. A late answer for a
  // previous user is dropped in the same way.
  let version = 0;
  model.subscribe((items) => {
    version++;
    take(items);
  });
  return (isSignedIn: boolean) => {
    const requested = ++version;
    take([]);
    if (isSignedIn) model.load().then((items) => version === requested && take(items), console.warn);
  };
}

module('tavrin.viewModi.userTags').factory(
  'TavrinUserTagsService',
  inject(['AuthenticationService', 'TavrinStore'], ({ currentUser$ }, TavrinStore): TavrinUserTagsService => {
    const tags$ = ObservableValue<UserTag[]>([]);
    const tagAssignments$ = ObservableValue<TagAssignment[]>([]);
    let tagIdsByEntry = new Map<string, number[]>();

    const reloads = [
      follow(TavrinStore.userTags(), (tags) => tags$.setValue(tags.filter(({ deprecated_at }) => !deprecated_at))),
      follow(TavrinStore.userTagAssignments(), (assignments) => {
        // The map has to be replaced before tagAssignments$ is set, because its listeners may call
        // getTagsForListEntry. The tag ids of entry 12 in list 5 are under "5/12".
        tagIdsByEntry = new Map(assignments.map(({ listId, listEntryId, tagIds }) => [`${listId}/${listEntryId}`, tagIds]));
        tagAssignments$.setValue(assignments);
      }),
    ];
    let userId: number | undefined;
    ObservableValue.stream([currentUser$], (user) => {
      // Other changes to the user record keep the id and must not empty the tags.
      if (user?.id === userId) return;
      userId = user?.id;
      for (const reload of reloads) reload(Boolean(user));
    });

    return {
      tags$: tags$.readOnly(),
      tagAssignments$: tagAssignments$.readOnly(),
      onTagsChanged: (callback) => tags$.onChange(callback),
      onTagAssignmentsChanged: (callback) => tagAssignments$.onChange(callback),
      getTags: () => sortTags(tags$.getValue()),
      getTagsForListEntry(entry) {
        const tagIds = tagIdsByEntry.get(`${entry?.listId}/${entry?.id}`);
        return tagIds ? sortTags(tags$.getValue().filter(({ id }) => tagIds.includes(id))) : [];
      },
      getSingleModeTag: () => tags$.getValue().find(({ isPrimary }) => isPrimary),
      getIconForAssignedTag: () => 'tvi tvi-favorites',
      getIconForUnassignedTag: () => 'tvi tvi-favorites-o',
    };
  }),
);
