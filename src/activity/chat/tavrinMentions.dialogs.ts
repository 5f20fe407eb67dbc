/*
 * Provides the candidates for mentions in an editable element and writes the chosen one into its
 * text. The list begins with the entry for everybody and is replaced once the users are loaded,
 * which is started at most once, by the first focus. `getSuggestions` reads the current list at
 * each call, so it works before and after that. A mention can also come from a
 * `tavrin-assign-user` event on the surrounding row, which appends it to the text.
 */
import { once, uniqBy } from 'lodash-es';
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { hasRight } from '../../binding/followRight';
import { onScopeEnd } from '../../binding/screen';
import { inject } from '../../framework/injectables';
import { lazyModule } from '../../framework/modules';
import { usernameToMentionAllUsers } from '../../shared/constants/texts';
import type { List, User, Workspace } from '../../shared/records';
import type { AutocompleteConfiguration, AutocompleteState } from '../../ui/contracts';
import { findMentionAtCaret } from './mentions';

/**
 * The id can be a string because the entry for everybody uses its user name as id.
 */
type Candidate = Pick<User, 'username' | 'fullname' | 'initials'> & { id: number | string };

interface Bindings {
  list$?: ReadOnlyObservableValue<List | null>;
  workspace$?: ReadOnlyObservableValue<Workspace | null>;
  configuration?: Pick<AutocompleteConfiguration, 'getMobileOffsetBottomAnchor'>;
}

/** Suggests the users of the list and its workspace when the user types "@" in an editable element. */
lazyModule('tavrin.dialogs').directive(
  'tavrinMentions',
  inject(
    ['$translate', 'tavgularBindings', 'TavrinStore', 'TavrinUiAutocomplete', 'utils', 'WorkspacesAndListsLiveCache'],
    ($translate, tavgularBindings, TavrinStore, TavrinUiAutocomplete, utils, { allWorkspaces$ }) => ({
      restrict: 'A',
      link(scope: angular.IScope, element: JQLite, attributes: angular.IAttributes) {
        const bindings = tavgularBindings<Bindings>(scope, attributes, {
          list$: '?<',
          workspace$: '?<',
          configuration: '?*tavrinMentions',
        });
        // List and workspace are read once, when the directive is linked. Without a bound
        // workspace, that of the list is searched for among the cached ones.
        const list = bindings.list$?.getValue();
        const workspace = bindings.workspace$?.getValue() ?? allWorkspaces$.getValue().find(({ id }) => id === list?.workspaceId);
        const everybody = {
          id: usernameToMentionAllUsers,
          username: usernameToMentionAllUsers,
          fullname: $translate.instant('ALL'),
          initials: 'All',
        };
        let candidates: Candidate[] = [everybody];

        // Turns a missing id or a failed request into an empty array. A rejection would make
        // `Promise.all` fail and lose the users of the other source as well.
        async function loadUsers(kind: string, id: number | undefined, load: (id: number) => PromiseLike<Candidate[]>) {
          try {
            return id ? await load(id) : [];
          } catch (error) {
            console.info(`${kind} users could not be loaded`, id, error);
            return [];
          }
        }
        // `once` returns the same promise to later callers, so focusing the element again sends no
        // further requests.
        const loadCandidates = once(async () => {
          // Users of the list come first, so `uniqBy` keeps their copy of a user who is in both.
          // Ids 1 and 2 from the list with 2 and 3 from the workspace give 1, 2 and 3.
          const users = await Promise.all([
            loadUsers('List', list?.id, (listId) => TavrinStore.listUsers({ listId }).load()),
            loadUsers('Workspace', workspace?.id, async (workspaceId) => {
              // Without this right the users of the workspace are not requested, and only those of
              // the list are suggested.
              const isAllowed = await hasRight(TavrinStore, { workspaceId }, 'getWorkspaceAccesses');
              return isAllowed ? TavrinStore.workspaceUsers({ workspaceId }).load() : [];
            }),
          ]);
          // invited users have no user name until they sign up
          candidates = [everybody, ...uniqBy(users.flat(), 'id').filter(({ username }) => username)];
          // the user may have typed the mention in the meantime
          if (document.activeElement === element[0] && /[@＠]/.test(element.text())) element.trigger('input');
        });
        // An element that has the focus already sends no `focusin`, so loading has to start here.
        if (document.activeElement === element[0]) void loadCandidates();
        element.on('focusin', () => void loadCandidates());

        function getSuggestions({ text, caretPosition }: AutocompleteState) {
          const mention = findMentionAtCaret(text, caretPosition);
          if (!mention) return [];
          return candidates
            .filter(({ fullname, username }) => utils.anyStringMatches([fullname ?? '', username], mention.query))
            .map((user) => ({
              key: user.id,
              characterIndexForPositioning: mention.start,
              user,
              title: user.fullname,
              subtitle: `@${user.username}`,
              onSelect() {
                utils.setTextSelection({ element, fromIndex: mention.start - 1, toIndex: mention.end });
                utils.insertTextAtCaretPosition(`@${user.username} `);
              },
            }));
        }
        // The configuration of the host is spread last, so its values win over the ones given
        // here.
        const autocomplete = TavrinUiAutocomplete({ element, getSuggestions, limit: 10, ...bindings.configuration });

        const row = element.closest('.tavrin-ui-list__row').addClass('tavrin-user-dnd-target');
        const appendMention = (_event: unknown, { username }: Candidate) => {
          const separator = /\S$/.test(element.text()) ? ' ' : '';
          // A text node keeps the name from being read as markup. Changes made by code send no
          // `input` event, so it is triggered for those who listen to the text.
          element.append(document.createTextNode(`${separator}@${username}`)).trigger('input');
          utils.placeCaretAtEndOfContentEditableElement(element);
        };
        row.on('tavrin-assign-user', appendMention);
        // The row lies outside this element and may outlive it, so its handler is taken off
        // explicitly.
        onScopeEnd(scope, autocomplete.destroy, () => void row.off('tavrin-assign-user', appendMention));
      },
    }),
  ),
);
