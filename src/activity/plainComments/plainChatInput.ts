/*
 * Builds the state and the send action of a plain comment input. Whoever calls it may pass in the
 * observables for list, entry and workspace; those left out start as null, and without an entry
 * create does nothing.
 */
import type { ReadOnlyObservableValue } from '../../binding/contracts';
import { ObservableValue } from '../../binding/observableValue';
import type { Injector } from '../../framework/injectables';
import type { Activity, Enrichment, List, ListEntry, Workspace } from '../../shared/records';
import { ChangeCallbackMixin } from '../../shared/utils/changeCallback';
import type { ChatInput } from '../contracts';

type Observable<Value> = ReadOnlyObservableValue<Value | null | undefined>;
type Place = { list$?: Observable<List>; listEntry$?: Observable<ListEntry>; workspace$?: Observable<Workspace> };

/** Comments on entries that are texts and nothing else. */
export const makePlainChatInput =
  ($injector: Injector) =>
  ({
    list$ = ObservableValue<List | null>(null),
    listEntry$ = ObservableValue<ListEntry | null>(null),
    workspace$ = ObservableValue<Workspace | null>(null),
  }: Place = {}): ChatInput => {
    const message$ = ObservableValue('');
    const replyTo$ = ObservableValue<Activity | null>(null);
    // Starts disabled; the component that shows the comments enables the input after its first
    // load, whether that succeeded or not.
    const disabled$ = ObservableValue(true);
    const { onChange: onCommentCreated, triggerChange } = ChangeCallbackMixin<any>();

    return {
      list$,
      listEntry$,
      workspace$,
      message$,
      replyTo$,
      enrichments$: ObservableValue<Enrichment[]>([]),
      audioRecorder$: ObservableValue(null),
      disabled$,
      onCommentCreated,
      async create() {
        const entry = listEntry$.getValue();
        const message = message$.getValue().trim();
        // Text of nothing but spaces is empty after trimming and is not sent.
        if (disabled$.getValue() || !entry || !message) return;
        // Must be read before replyTo$ is reset below. Both fields are cleared before the dispatch
        // is awaited, so a second key press meanwhile finds no message and sends nothing twice.
        const parentUUID = replyTo$.getValue()?.uuid ?? null;
        message$.setValue('');
        replyTo$.setValue(null);
        const uuid = $injector.get('utils').createUUID();
        await $injector.get('TavrinStore').dispatch({
          action: 'CREATE_LIST_ENTRY_COMMENT',
          identifiers: { listId: entry.listId, listEntryUuid: entry.uuid, uuid },
          payload: { message, parentUUID, enrichments: [], created_at: new Date().toISOString() },
        });
        // Reached only once the dispatch has succeeded, with the uuid under which the comment was
        // created.
        triggerChange({ uuid, message });
      },
    };
  };
