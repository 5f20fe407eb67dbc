import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { Activity, Enrichment, List, ListEntry, Workspace } from '../../shared/records';

/** The state of a comment input. */
export interface ChatInput {
  /** Where the comments belong. */
  list$: ReadOnlyObservableValue<List | null | undefined>;
  listEntry$: ReadOnlyObservableValue<ListEntry | null | undefined>;
  workspace$: ReadOnlyObservableValue<Workspace | null | undefined>;
  message$: ObservableValue<string>;
  /** Until the comments so far are there. */
  disabled$: ObservableValue<boolean>;
  create(): unknown;
  replyTo$: ObservableValue<Activity | null>;
  enrichments$: ObservableValue<Enrichment[]>;
  audioRecorder$: ObservableValue<any>;
  onCommentCreated(callback: (comment: Activity) => void): Unsubscribe;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ChatInputLogic: (parameters: {
      list$?: ReadOnlyObservableValue<List | null | undefined>;
      listEntry$?: ReadOnlyObservableValue<ListEntry | null | undefined>;
      workspace$?: ReadOnlyObservableValue<Workspace | null | undefined>;
    }) => ChatInput;
    SharedChatService: { getEnrichmentSummaryDisplayString(enrichments: readonly Enrichment[]): string };
  }
}
