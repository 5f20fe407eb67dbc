import type { ObservableValue, ReadOnlyObservableValue, Unsubscribe } from '../../binding/contracts';
import type { AudioRecorder } from '../../files/contracts';
import type { Activity, Enrichment, List, ListEntry, Workspace } from '../../shared/records';

/** An attachment that waits in the comment input. */
export interface PendingEnrichment extends Omit<Enrichment, 'file' | 'created_at'> {
  created_at?: string;
  /** What is to be uploaded. */
  file?: File;
  fileUUID?: string;
  /** For display only. */
  listEntry?: ListEntry;
}

/** Where comments belong: the most specific one that is set. */
export interface ChatPlace {
  list$: ReadOnlyObservableValue<List | null | undefined>;
  listEntry$: ReadOnlyObservableValue<ListEntry | null | undefined>;
  workspace$: ReadOnlyObservableValue<Workspace | null | undefined>;
}

/** The state that a feed or chat shares with its comment input. */
export interface ChatInput extends ChatPlace {
  /** One of `activityModes`, fixed at creation. */
  modus: string;
  message$: ObservableValue<string>;
  replyTo$: ObservableValue<Activity | null>;
  enrichments$: ObservableValue<PendingEnrichment[]>;
  audioRecorder$: ObservableValue<AudioRecorder | null>;
  /** Whether there is a field for comments: a feed may have none, and readers may write none. */
  isShown$: ObservableValue<boolean>;
  /** A storage key that is unique to the place. */
  getUniqueKey(postfix: string): string;
  /** Empties the input and sends what it held. Resolves with undefined when there was nothing to send. */
  create(): Promise<Activity | undefined>;
  onCommentCreated(callback: (comment: Activity) => void): Unsubscribe;
}

export interface SharedChatService {
  /** A colour for each user id; different on every page load. */
  userColors$: ReadOnlyObservableValue<Readonly<Record<number, string>>>;
  /** Null when the comment is empty or has no place. A comment that fails stays in the action queue with its error. */
  createComment(comment: {
    message: string;
    enrichments: readonly PendingEnrichment[];
    parentUUID?: string | null;
    listId?: number | null;
    listEntryUuid?: string | null;
    workspaceId?: number | null;
  }): angular.IPromise<Activity> | null;
  openChatForActivity(activity: Activity): angular.IPromise<unknown>;
  openChatForWorkspace(workspace: Workspace): angular.IPromise<unknown>;
  getEnrichmentSummaryDisplayString(enrichments: readonly Enrichment[]): string;
  /** One line of plain text. */
  getCommentDisplayString(activity?: Activity | null): string;
  getUserStringForActivity(activity?: Activity | null): string;
  parseUrlsFromText(text: unknown): string[];
  parseLinkEnrichmentsFromText(text: unknown): (PendingEnrichment & { data: { url: string } })[];
  parseEntryUrl(url: unknown): { listShortId: string; entryAllId: string } | null;
  isPrivateChatWorkspace(workspace?: Workspace | null): boolean;
}

export interface ChatScrollPositionCache {
  has(key: string): boolean;
  /** 0 when there is none. */
  get(key: string): number;
  set(key: string, position: number): void;
  unset(key: string): void;
}

declare module '../../framework/injectables' {
  interface Injectables {
    ChatScrollPositionCache: ChatScrollPositionCache;
    // of the lazy module "tavrin.dialogs"
    ChatInputLogic: (place?: Partial<ChatPlace>) => ChatInput;
    SharedChatService: SharedChatService;
  }
}
